// AliExpress: stores and their categories.
#include "collect/routes.h"
#include "visit/alibaba.h"

namespace {

constexpr Orders list_orders{.usual = "orders_desc",
                             .sales = "orders_desc",
                             .popular = "orders_desc",
                             .newest = "new_desc",
                             .favourites = "orders_desc",
                             .dearest = "price_desc",
                             .cheapest = "price_asc"};

std::vector<Text> items(Crawl& crawl, View page) {
  std::vector<Text> links;
  for (const Text& tag : entries(page, "<a", ">"))
    if (contains(tag, "pic-rind"))
      links.push_back(complete_address(crawl.asked, before(attribute(tag, "href"), ".html") + ".html"));
  return links;
}

// "1 of 12 Page</label>", else the last number of the pager. "1 - 40 of 470" counts the items.
int page_count(View page) {
  if (const int pages = page_number(find_text_from_end(page, "Page</label>", " of ")); pages > 0)
    return pages;
  const auto numbers = numbers_behind(piece(page, "ui-pagination-active", "ui-pagination-next"), ">");
  return numbers.empty() ? 0 : page_number(numbers.back());
}

constexpr CrawlRoute list_at(bool (*prepare)(Crawl&), Request (*page)(Crawl&, int), PagePause pause = {}) {
  return {.orders = list_orders,
          .prepare = prepare,
          .page = page,
          .check = check_on_aliexpress,
          .pages = page_count,
          .links = items,
          .pause = pause};
}

}  // namespace

PageRequest check_on_aliexpress(Crawl& crawl, View page) {
  static const auto stands = [](View page) {
    return asks_alibaba_user(page) || contains(page, "The Best Value Online");
  };
  static const PageProfile profile{
      .ready = [](View page) { return !stands(page); }, .needs_user = stands, .hint = "请按提示登录后再操作"};
  return {stands(page) ? crawl.asked : Text(), profile};
}

const CrawlRoute collect_aliexpress_store_links = list_at(nullptr, [](Crawl& crawl, int number) -> Request {
  return {.url = "http://" + crawl.host("aliexpress.store", "www.aliexpress.com") + "/store/" +
                 Text(last_part(crawl.wish.address)) + "/search/" + std::to_string(number) +
                 ".html?origin=n&SortType=" + crawl.order};
});

// The slider of the category window counts seconds; here a twentieth will do.
const CrawlRoute collect_aliexpress_category =
    list_at(nullptr,
            [](Crawl& crawl, int number) -> Request {
              const Text page =
                  replace(before(crawl.wish.address, "?"), ".html", "/" + std::to_string(number) + ".html");
              return {.url = page + "?SortType=" + crawl.order};
            },
            {.of_slider = 0.05});
