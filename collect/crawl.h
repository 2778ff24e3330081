#pragma once
// A running search for links: what its route reads, sets and calls.
#include <unordered_set>

#include "collect/cuts.h"
#include "toolkit/clock.h"
#include "visit/visit.h"

// A site's own values for the orders in which it can show a list. Each window says which ones it offers.
struct Orders {
  const char* usual = "";
  const char* sales = "";
  const char* popular = "";
  const char* newest = "";
  const char* favourites = "";
  const char* dearest = "";
  const char* cheapest = "";
};
using Order = const char* Orders::*;

// What the user asked for.
struct Wish {
  Text address{};  // The address of the shop, list or category.
  Text keyword{};
  Order order = &Orders::usual;
  int first_page = 1, last_page = 0;  // 0 as `last_page`: up to the list's last page.
  bool one_of_each = false;           // Of an item's colours only the first one that is met is wanted.
};

inline constexpr View asked_too_often = "网站提示访问太频繁，请过一会儿再试，并加长间隔时间！";

class Crawl : public Visit {
 public:
  Crawl(const VisitRun& run, const Wish& wish, std::unordered_set<Text>& taken)
      : Visit(run, "", wish.address), wish(wish), taken(taken) {}

  const Wish wish;
  std::chrono::milliseconds page_pause{};  // The user wants this pause between two pages.
  // Asks for what a route needs beside its list. Returns "" when the answer holds none of the marks.
  Text ask(const Request& request, const Marks& marks) {
    Reading reading = read(request, marks);
    note(reading.answer);
    return std::move(reading.text);
  }
  void note(const Answer& answer) {
    no_answer = answer.try_later() && answer.status != 403;
    if (answer.end == Answer::End::untrusted) problem = refused_certificate;
    if (answer.limited()) problem = asked_too_often;
  }

  // A page that may need a login. Each address is asked for only once.
  const Text& shown_page(const Text& address, const PageProfile&);

  Text order;                       // The site's own value for the order that the user chose.
  Text list;                        // The list's address without the number of a page; `prepare` sets it.
  Text asked;                       // The address of the latest request.
  Text latest;                      // The latest page that belonged to the list.
  int pages = 0;                    // How many pages the list says it has; 0: it hasn't said.
  bool no_answer = false;           // The latest request got no answer.
  Text problem{};                   // Why there are no links, where a route knows it.
  std::unordered_set<Text>& taken;  // What `wanted` knows of earlier searches and runs.
  Text& value(View name) { return values_[Text(name)]; }  // A text that the route keeps under this name.
  Text why_nothing(View usual) const {
    if (kept_out()) return "这个商店要求登录或验证，请登录后重试！";
    return !problem.empty() ? problem : no_answer ? "网络超时，请重试！" : Text(usual);
  }
  // Some addresses only lead to the shop: its own host is known once one of its pages was read.
  Text shop() const { return "http://" + host_of(page_address); }

 private:
  std::map<Text, Text> values_, shown_pages_;
};

inline Request page_for_people(Request request) {
  request.is_page = true;
  return request;
}

// Makes a link of each id.
inline std::vector<Text> links_of(const Crawl& crawl, Text (*link)(const Crawl&, View id),
                                  std::vector<Text> ids) {
  for (Text& id : ids) id = link(crawl, id);
  return ids;
}
