// 1688: shops, their lists and categories.
#include "collect/routes.h"

namespace {

// Sales and popularity have the same value, so the site sorts both alike.
constexpr Orders list_orders{.usual = "default",
                             .sales = "tradenumdown",
                             .popular = "tradenumdown",
                             .newest = "timeup",
                             .favourites = "timedown",
                             .dearest = "pricedown",
                             .cheapest = "priceup"};

std::vector<Text> offers(Crawl& crawl, View page) {
  // The cut keeps out offers that the page links outside its list. The numbers behind
  // "trace-offerid" are a fallback for pages where the cut yields no ids.
  const Text list = between(page, "wp_widget_offerhand_main_disp", "&quot;分页器&quot;");
  const std::vector<Text> ids = numbers_behind(list, "/offer/");
  return links_of(crawl, offer_on_1688, ids.empty() ? numbers_behind(page, "trace-offerid") : ids);
}

int page_count(View page) {
  return pages_behind(page, {"page-count"});
}

Request list_page(Crawl& crawl, int number) {
  // The search host counts its pages under another name than the shops do. With the wrong name the
  // number would not replace the one that the site reads.
  const View name = contains(crawl.list, "//s.1688.") ? "beginPage" : "pageNum";
  return {.url = with_value(crawl.list, name, std::to_string(number))};
}

constexpr CrawlRoute list_at(bool (*prepare)(Crawl&), PagePause pause = {}) {
  return {.orders = list_orders,
          .prepare = prepare,
          .page = list_page,
          .check = login_on_1688,
          .pages = page_count,
          .links = offers,
          .pause = pause};
}

// Offers that a script adds to the page. It asks for some of them, and gets all. Searches always name those
// of their first page.
Request offer_module(View page, int number) {
  // "&amp;" becomes "&" again, or the values behind it would carry wrong names.
  Text address = replace(piece(page, "data-mod-config='{\"url\": \"", "\""), "amp;", "");
  address = replace(replace(address, "asyncCount=20", "asyncCount=80"), "ndex=20", "ndex=0");
  // Only an address that already has "beginPage" gets the number. For page 3 of a search,
  // "beginPage=1" becomes "beginPage=3"; a shop's address stays as it is.
  const bool names_page = !value_in(address, "beginPage").empty();
  return {.url = names_page ? with_value(address, "beginPage", std::to_string(number)) : address};
}

}  // namespace

Text offer_on_1688(const Crawl& crawl, View id) {
  return "http://" + crawl.host("1688.item", "detail.1688.com") + "/offer/" + Text(id) + ".html";
}

// Compares the login marks in any case of letters and, when one is found, hands back the address
// just asked for, to be opened in the browser.
PageRequest login_on_1688(Crawl& crawl, View page) {
  static const auto asks_for_login = [](View page) {
    return contains_any(page, {"登录</div>", "登录</span>", "login-form", "checkcodeImg"}, Case::any);
  };
  // Static, so it is built once. A page with a login form isn't ready, even if it shows products,
  // too.
  static const PageProfile profile{
      .ready =
          [](View page) {
            return contains_any(page, {"page-count", "\"thumb\"", "albumlist.htm", "top-nav-bar-box"}) &&
                   !contains_any(page, {"login-form", "checkcodeImg"});
          },
      .needs_user = asks_for_login,
      .hint = "请登录阿里巴巴/淘宝会员 后全部产品显示完整后关闭本窗口继续",
      .reloads = 3,
  };
  return {asks_for_login(page) ? crawl.asked : Text(), profile};
}

const CrawlRoute crawl_1688_shop = list_at([](Crawl& crawl) {
  crawl.list = crawl.shop() + "/page/offerlist.htm?sortType=" + crawl.order;
  return true;
});

const CrawlRoute collect_1688_category = list_at(
    [](Crawl& crawl) {
      // Everything behind "?" is replaced, so an old order or page number can't contradict the new
      // ones.
      crawl.list = before(crawl.wish.address, "?") + "?sortType=" + crawl.order;
      return true;
    },
    {.least = 1000, .most = 5000});

// Each page is asked for its list and then for what its script adds.
const CrawlRoute collect_1688_list_links{
    .prepare =
        [](Crawl& crawl) {
          // All three names go, as `list_page` adds either "pageNum" or "beginPage", depending on
          // the host.
          crawl.list = without_values(crawl.wish.address, {"pageNum", "pageNo", "beginPage"});
          return true;
        },
    .page =
        [](Crawl& crawl, int half) {
          // Integer division gives both halves the same page: 5 and 6 both become 3. The odd one
          // asks for the list, and the even one finds the module's address in that list's page.
          const int number = (half + 1) / 2;
          return half % 2 == 1 ? list_page(crawl, number) : offer_module(crawl.latest, number);
        },
    .parts = 2,
    .check = login_on_1688,
    .pages = page_count,
    .links = offers,
    .nothing_found = "网络超时或者网址输入不正确，请重试！"};
