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
  Text address{};  // of the shop, the list or the category
  Text keyword{};
  Order order = &Orders::usual;
  int first_page = 1, last_page = 0;  // 0: up to the last one
  bool one_of_each = false;           // of the colours of an item only the first that is met
};

class Crawl : public Visit {
 public:
  Crawl(const VisitRun& run, const Wish& wish, std::unordered_set<Text>& taken)
      : Visit(run, "", wish.address), wish(wish), taken(taken) {}

  const Wish wish;
  // For what a route needs beside its list. "" when the answer holds none of the marks.
  Text ask(const Request& request, const Marks& marks) {
    Reading reading = read(request, marks);
    note(reading.answer);
    return std::move(reading.text);
  }
  void note(const Answer& answer) { no_answer = answer.try_later() && answer.status != 403; }

  // A page that may take a login: as the visitor gets it, or else as the user's browser shows it. Asked once.
  const Text& shown_page(const Text& address, const PageProfile&);

  Text order;                       // the site's own value for the order that the user chose
  Text list;                        // address of the list, without its page; made by `prepare`
  Text asked;                       // the address of the latest request
  Text latest;                      // the latest page that was one of the list
  int pages = 0;                    // of the list, as it has told so far; 0: it didn't
  bool no_answer = false;           // to the latest request
  Text problem{};                   // why there is nothing, where a route knows it
  std::unordered_set<Text>& taken;  // what `wanted` remembers, from one search of the user to the next
  Text& value(View name) { return values_[Text(name)]; }  // the route's own
  Text why_nothing(View usual) const {
    if (kept_out()) return "这个商店要求登录或验证，请登录后重试！";
    return !problem.empty() ? problem : no_answer ? "网络超时，请重试！" : Text(usual);
  }
  // Some addresses only lead to the shop: its own host is known once one of its pages was read.
  Text shop() const { return "http://" + host_of(page_address); }

 private:
  std::map<Text, Text> values_, shown_pages_;
};

// The links of these ids, by the function that makes one.
inline std::vector<Text> links_of(const Crawl& crawl, Text (*link)(const Crawl&, View id),
                                  std::vector<Text> ids) {
  for (Text& id : ids) id = link(crawl, id);
  return ids;
}
