// 1688: shops, their lists and categories.
#include "collect/routes.h"
#include "visit/alibaba.h"

namespace {

// Sales and popularity share one value here, so both choices ask for the same list.
constexpr Orders list_orders{.usual = "default",
                             .sales = "tradenumdown",
                             .popular = "tradenumdown",
                             .newest = "timeup",
                             .favourites = "timedown",
                             .dearest = "pricedown",
                             .cheapest = "priceup"};

// Looks for offers in the list's own module first, so that offers linked elsewhere on the page
// stay out. Only when that gives no ids does it take the numbers behind "trace-offerid" from the
// whole page.
std::vector<Text> offers(Crawl& crawl, View page) {
  const Text list = between(page, "wp_widget_offerhand_main_disp", "&quot;分页器&quot;");
  const std::vector<Text> ids = numbers_behind(list, "/offer/");
  return links_of(crawl, offer_on_1688, ids.empty() ? numbers_behind(page, "trace-offerid") : ids);
}

int page_count(View page) {
  return pages_behind(page, {"page-count"});
}

Request list_page(Crawl& crawl, int number) {
  return {.url = with_value(crawl.list, "pageNum", std::to_string(number)), .is_page = true};
}

// This script asks for the offers of newer shops, whose pages have none.
constexpr View script_of_newer_shop = "shopPageDataApi";

// A wall always counts. A mere offer to log in doesn't count on a newer shop's page, whose offers
// come by a separate request.
bool asks_for_login(View page) {
  return is_alibaba_wall(page) || (offers_alibaba_login(page) && !contains(page, script_of_newer_shop));
}

const PageProfile page_in_browser{
    .ready =
        [](View page) {
          // One mark of a shop page is enough, but a login form or a check code overrules it, even
          // when shop marks are there, too.
          return contains_any(page, {"page-count", "\"thumb\"", "albumlist.htm", "top-nav-bar-box", "/offer/",
                                     script_of_newer_shop}) &&
                 !contains_any(page, {"login-form", "checkcodeImg"});
        },
    .needs_user = asks_for_login,
    .hint = "请登录阿里巴巴或淘宝会员，店铺显示后本窗口会自动关闭",
    .reloads = 3,
};

// Finds the member id that page_of_newer_shop sends, and says whether this route can serve the
// address. A phone address names the member itself and needs no page. Otherwise the shop's page
// must be that of a newer shop.
bool find_member(Crawl& crawl) {
  const Text& address = crawl.wish.address;
  if (contains(address, phone_shop_on_1688)) {
    crawl.value("member") = value_in(address, "memberId");
    return true;
  }
  // Cut out before the shop's page is read, since that read can change `page_address`, from which
  // `shop()` takes the host. For the shop's "/page/offerlist_7.htm?sortType=timeup", `part` is
  // that text and `order` is "timeup".
  const Text part = replace(address, crawl.shop(), ""), order = value_in(address, "sortType");
  const bool is_of_shop = part.empty() || part.starts_with("/page/offerlist");
  // The request for a newer shop has no field for search words, so an address with keywords would
  // get the whole shop instead.
  if (!is_of_shop || !value_in(address, "keywords").empty()) return false;
  crawl.problem.clear();  // An older list that is empty may be a newer shop's.
  const Text& page = shop_page_on_1688(crawl);
  if (!is_newer_shop_on_1688(page)) return false;
  const bool is_category = contains(part, "offerlist_");
  // The request can't name a category either, so the user is told why and the route gives up
  // below.
  if (is_category) crawl.problem = only_whole_shops;
  // An order in the address takes precedence over the one chosen in the window.
  if (!order.empty()) crawl.order = order;
  crawl.value("member") = member_on_1688(page);
  return !is_category;
}

// Goes into the request as "count" and into the number of pages reckoned from "offerCount". Both
// must use the same value, or pages would be missed or asked for in vain.
constexpr int offers_on_page = 30;

Request page_of_newer_shop(Crawl& crawl, int number) {
  // This JSON travels as a string inside other JSON, so its quotes are escaped below:
  // {"pageNum":2} is sent as {\"pageNum\":2}.
  const Text wish = R"({"memberId":")" + crawl.value("member") + R"(","appdata":{"sortType":")" +
                    crawl.order + R"(","pageNum":)" + std::to_string(number) + R"(,"count":)" +
                    std::to_string(offers_on_page) + "}}";
  return alibaba_question(
      crawl.host("1688.interface", "h5api.m.1688.com"), "mtop.alibaba.alisite.cbu.server.ModuleAsyncService",
      "1.0", R"({"componentKey":"Wp_pc_common_offerlist","params":")" + replace(wish, "\"", "\\\"") + "\"}");
}

std::vector<Text> offers_of_newer_shop(Crawl& crawl, View answer) {
  return links_of(crawl, offer_on_1688, members(json_value(answer, "offerList"), "id"));
}

// Newer shops differ from the older lists only in the name of their usual order.
constexpr Orders newer_orders = [] {
  Orders orders = list_orders;
  orders.usual = "wangpu_score";
  return orders;
}();

constexpr CrawlRoute newer_shop(const CrawlRoute* otherwise) {
  return {.orders = newer_orders,
          .prepare = find_member,
          .page = page_of_newer_shop,
          .check = check_on_alibaba,
          .pages = [](View answer) { return pages_of(json_value(answer, "offerCount"), offers_on_page); },
          .nothing_more = {"\"offerCount\""},
          .links = offers_of_newer_shop,
          .otherwise = otherwise};
}

// Has no further route behind it, so the chain from an older list to a newer shop ends here.
constexpr CrawlRoute newer_list = newer_shop(nullptr);

// Names the address just asked for, so that the user logs in on the very page that was refused.
// The address stays empty when the page asks for no login.
PageRequest login_on_1688(Crawl& crawl, View page) {
  return {asks_for_login(page) ? crawl.asked : Text(), page_in_browser};
}

constexpr CrawlRoute list_at(bool (*prepare)(Crawl&), PagePause pause = {},
                             const CrawlRoute* otherwise = nullptr) {
  return {.orders = list_orders,
          .prepare = prepare,
          .page = list_page,
          .check = login_on_1688,
          .pages = page_count,
          .nothing_more = {"", script_of_newer_shop},  // That shop's offers come another way.
          .links = offers,
          .pause = pause,
          .otherwise = otherwise};
}

// A script adds more offers to the page, but asks only for some of them. This request asks for all.
Request offer_module(View page) {
  // Dropping "amp;" turns "&amp;" back into "&". The count then goes from 20 to 80 and the start
  // from 20 to 0, so the answer covers the first offers as well. "ndex" without its first letter
  // fits any spelling of that letter.
  const Text address = replace(piece(page, "data-mod-config='{\"url\": \"", "\""), "amp;", "");
  return {.url = replace(replace(address, "asyncCount=20", "asyncCount=80"), "ndex=20", "ndex=0")};
}

}  // namespace

Text offer_on_1688(const Crawl& crawl, View id) {
  return "http://" + crawl.host("1688.item", "detail.1688.com") + "/offer/" + Text(id) + ".html";
}

const Text& shop_page_on_1688(Crawl& crawl) {
  return crawl.shown_page(crawl.shop() + "/page/offerlist.htm", page_in_browser);
}

// Takes the id up to the first character that can't belong to it: "b2b-123&x=1" gives "b2b-123".
// The prefix is put back in any case, so the result is never empty and can't serve as a test for a
// member.
Text member_on_1688(View page) {
  const Text member = piece(page, "b2b-", "");
  return "b2b-" + member.substr(0, member.find_first_of("&.'\"\\/<> "));
}

bool is_newer_shop_on_1688(View page) {
  return contains(page, script_of_newer_shop);
}

// An expired session counts like a wall. When the gate names no address of its own, the user gets
// the login page, with the wished address passed along.
PageRequest check_on_alibaba(Crawl& crawl, View answer) {
  if (!is_alibaba_wall(answer) && !contains(alibaba_verdict(answer), "FAIL_SYS_SESSION_EXPIRED")) return {};
  PageRequest check = alibaba_gate().show(answer);
  if (check.address.empty()) check.address = login_page(crawl.settings().services, crawl.wish.address);
  return check;
}

constexpr CrawlRoute older_shop = list_at([](Crawl& crawl) {
  crawl.list = crawl.shop() + "/page/offerlist.htm?sortType=" + crawl.order;
  return crawl.value("member").empty();  // Newer shops have one, and no such list.
});
// Tries the newer kind first. The older route then relies on `find_member`, which leaves the
// member empty unless it found one.
const CrawlRoute crawl_1688_shop = newer_shop(&older_shop);

const CrawlRoute collect_1688_category = list_at(
    [](Crawl& crawl) {
      // The old query goes as a whole, page number included: "offerlist_7.htm?pageNum=3" becomes
      // "offerlist_7.htm?sortType=timeup" when the newest are wanted.
      crawl.list = before(crawl.wish.address, "?") + "?sortType=" + crawl.order;
      return true;
    },
    {.least = 1000, .most = 5000}, &newer_list);

// Each page takes two requests: one for its list, and one for what its script adds.
const CrawlRoute collect_1688_list_links{
    .prepare =
        [](Crawl& crawl) {
          // Only the page number is taken out. Filters and the order in the user's address stay.
          crawl.list = without_values(crawl.wish.address, {"pageNum", "pageNo"});
          return true;
        },
    .page =
        [](Crawl& crawl, int half) {
          // Odd halves ask for a list page, even ones for its module: 1 and 2 belong to page 1, 3
          // and 4 to page 2. The even half reads its address from `crawl.latest`, so the list page
          // must have come just before.
          return half % 2 == 1 ? list_page(crawl, (half + 1) / 2) : offer_module(crawl.latest);
        },
    .parts = 2,
    .check = login_on_1688,
    .pages = page_count,
    .nothing_more = {"\"html\":\"", script_of_newer_shop},
    .links = offers,
    .otherwise = &newer_list};
