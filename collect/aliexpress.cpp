// AliExpress: stores and their categories.
#include "collect/routes.h"
#include "visit/alibaba.h"

namespace {

constexpr View owner = "ownerMemberId";

// Whole pages have the script `__baxia__`, too.
bool asks_user(View page) {
  return asks_alibaba_user(page) || contains_any(page, {"punishPath", "x5secdata"}) ||
         (is_bare(page) && contains(page, "__baxia__"));
}

// A check may lead to the shop's front page: the list is asked for again in any case. Other small pages may
// be checks in words that nobody has met yet.
bool has_passed(View page) {
  return !asks_user(page) && (!is_bare(page) || contains(page, "\"totalPage\""));
}

// Reads the store and its category from addresses like "…/store/100", "…/store/100/group/Lamps/510.html" and
// "…/store/group/Lamps/100_510.html".
bool find_store(Crawl& crawl) {
  static const PageProfile in_browser{.ready = [](View page) { return contains(page, owner); },
                                      .hint = "请按提示登录后再操作"};
  const Text& address = crawl.wish.address;
  const Text name = before(last_part(address), ".");
  Text store = number_behind(address, "/store/");
  if (store.empty()) store = before(name, "_");
  crawl.value("group") = contains(address, "/group/") ? name.substr(name.rfind('_') + 1) : "-1";
  const Text& page = crawl.shown_page(crawl.shop() + "/store/" + store, in_browser);
  crawl.value("owner") = number_behind(page, owner);
  return !crawl.value("owner").empty();
}

Request page_of_store(Crawl& crawl, int number) {
  return {
      .url = "https://" + crawl.host("aliexpress.store", "shoprenderview.aliexpress.com") +
             "/async/execute?componentKey=allitems_choice&deviceId=" + crawl.cookie("aliexpress.com", "cna") +
             "&SortType=" + crawl.order + "&page=" + std::to_string(number) +
             "&pageSize=30&country=US&site=glo&sellerId=" + crawl.value("owner") +
             "&groupId=" + crawl.value("group") + "&currency=USD&locale=en_US&buyerId=0&callback=cb",
      .headers = {"Referer: https://www.aliexpress.com/"}};
}

PageRequest check_of_store(Crawl& crawl, View answer) {
  static const PageProfile check{.ready = has_passed, .hint = "请按提示登录后再操作"};
  if (!asks_user(answer)) return {};
  const PageRequest named = alibaba_gate().show(answer);
  return named.address.empty() ? PageRequest{crawl.asked, check} : named;
}

Text item_of_store(const Crawl&, View id) {
  return "http://www.aliexpress.com/item/" + Text(id) + ".html";
}

std::vector<Text> items(Crawl& crawl, View answer) {
  return links_of(crawl, item_of_store, members(json_value(json_value(answer, "products"), "data"), "id"));
}

constexpr CrawlRoute items_of_store(double of_slider) {
  return {.orders = {.usual = "bestmatch_sort",
                     .sales = "orders_desc",
                     .popular = "orders_desc",
                     .newest = "new_desc",
                     .favourites = "orders_desc",
                     .dearest = "price_desc",
                     .cheapest = "price_asc"},
          .prepare = find_store,
          .page = page_of_store,
          .check = check_of_store,
          .pages = [](View answer) { return page_number(json_value(answer, "totalPage")); },
          .nothing_more = {"\"totalPage\""},
          .links = items,
          // AliExpress takes a visitor who asks faster for a robot.
          .pause = {.of_slider = of_slider, .least = 3000, .most = 6000}};
}

}  // namespace

const CrawlRoute collect_aliexpress_store_links = items_of_store(1);
// The slider of the category window counts whole seconds, so a twentieth of it is enough.
const CrawlRoute collect_aliexpress_category = items_of_store(0.05);
