// Whole shops, lists and categories of Taobao, Tmall and Jiyoujia.
#include "collect/taobao.h"

#include <algorithm>

#include "collect/routes.h"
#include "toolkit/escapes.h"
#include "visit/alibaba.h"

namespace {

constexpr Orders list_orders{.usual = "default",
                             .sales = "hotsell_desc",
                             .popular = "coefp_desc",
                             .newest = "newOn_desc",
                             .favourites = "hotkeep_desc",
                             .dearest = "price_desc",
                             .cheapest = "price_asc"};
constexpr Orders interface_orders{.usual = "popular", .popular = "popular", .newest = "first_new"};

bool is_tmall(const Crawl& crawl) {
  return contains(crawl.shop(), ".tmall.");
}

bool shows_list(View page) {
  return contains_any(page, {"mid=w", "mid%3Dw", "page-info", "ui-page-s-len", "data-widgetid"});
}

bool shows_shop(View page) {
  return (shows_list(page) || contains(page, "sellerId")) && !asks_alibaba_user(page);
}

const PageProfile shop_in_browser{
    .ready = shows_shop,
    .hint = "请登录淘宝后再操作！随便登录淘宝买家号或卖家号都可以。",
};

const PageProfile check_in_browser{
    .ready =
        [](View page) {
          return contains_any(page, {"J_TWidget", ",smSign:", "smToken", "SecurityMatrix", "postMessage",
                                     "item.htm?", "item_id", "sellerId"}) &&
                 !asks_alibaba_user(page);
        },
    .hint = "系统发现您的网络环境有异常，为保证正常使用，请完成验证。",
};

// The item's id in the text behind "item.htm?", where other values may stand in front of it.
Text item_id(View address) {
  const View query = address.substr(0, address.find_first_of("\"'\\ <>#"));
  const Text id = piece("&" + replace(query, "&amp;", "&"), "&id=", "&");
  return id.substr(0, std::min(id.find_first_not_of(decimal_digits), id.size()));
}

std::vector<Text> item_ids(View list) {
  std::vector<Text> ids;
  for (const Text& address : entries(list, "item.htm?", "")) ids.push_back(item_id(address));
  std::erase_if(ids, [](const Text& id) { return id.empty() || id.size() > 14; });
  return ids.empty() ? numbers_behind(list, " data-id=") : ids;
}

// The number of the page's part that shows the shop's items.
Text widget_id(View page) {
  for (View mark : {"mid=w-", "mid%3Dw-"})
    if (Text id = number_behind(page, mark); !id.empty()) return id;
  for (const Text& tag : entries(page, "<", ">"))
    if (contains(tag, "搜索列表"))
      if (Text id = number_behind(tag, "data-widgetid"); !id.empty()) return id;
  return number_behind(page, "data-widgetid");
}

// The address that the shop's script asks for its items.
Text script_list(const Crawl& crawl, View widget, View more) {
  if (widget.empty()) return {};
  const Text id(widget);
  return crawl.shop() + "/i/asynSearch.htm?_ksTS=" + std::to_string(current_time_millis()) +
         "_301&callback=jsonp302&mid=w-" + id + "-0&wid=" + id + "&orderType=" + crawl.order + Text(more);
}

// The address of the list as it stands in the page, with all that the user chose there.
Text list_in_page(const Crawl& crawl, View page) {
  const std::size_t at = find(page, "/i/asynSearch.htm?");
  if (at == View::npos) return {};
  const View address = page.substr(at, page.substr(at).find_first_of("\"'<> "));
  const Text plain = replace(replace(replace(address, "&amp;", "&"), "%3D", "="), "%26", "&");
  return crawl.shop() + plain;
}

// Some shops call the number of the page "pageNo", others "pageNum"; each answer tells which.
Request numbered(const Crawl& crawl, View list, int number) {
  if (list.empty()) return {};
  const bool other_name =
      crawl.latest.empty() ? contains(crawl.wish.address, "pageNum=") : !contains(crawl.latest, "pageNo");
  return {.url = joined(without_values(list, {"pageNo", "pageNum"}),
                        (other_name ? "pageNum=" : "pageNo=") + std::to_string(number))};
}

Request page_of_script(Crawl& crawl, int number) {
  return numbered(crawl, crawl.list, number);
}

// Asks for the address that the user gave. Some lists come only from there: the script then answers with
// nothing but a "default render error".
Request page_of_address(Crawl& crawl, int number) {
  return page_for_people(numbered(crawl, crawl.wish.address, number));
}

Request page_of_shop(Crawl& crawl, int number) {
  return page_for_people(
      numbered(crawl, crawl.shop() + "/search.htm?search=y&orderType=" + crawl.order, number));
}

int page_count(View list) {
  return pages_behind(list, {"page-info", "ui-page-s-len"});
}

Text search_page(const Crawl& crawl) {
  return crawl.shop() + "/search.htm?" + (is_tmall(crawl) ? "search=y" : "orderType=hotsell_desc");
}

const Text& shop_page(Crawl& crawl) {
  const Text& page = taobao_page_at(crawl, search_page(crawl));
  if (page.empty()) crawl.give_up();  // The shop's other routes begin with this page, too.
  return page;
}

// For the lists that phones get. They don't know every order; for one that they lack, the shop's own list is
// asked.
bool find_seller(Crawl& crawl) {
  if (crawl.wish.order != &Orders::usual && crawl.order.empty()) return false;
  crawl.value("seller") = number_behind(shop_page(crawl), "sellerId");
  crawl.value("shop") = number_behind(shop_page(crawl), "shopId");
  return !crawl.value("seller").empty();
}

// For newer shops. This route reads the same page as the other routes, so that a shop gives it only once.
bool find_interface(Crawl& crawl) {
  const Text& address = crawl.wish.address;
  const bool has_own_page = address != crawl.shop() && !is_tmall(crawl);
  const Text& page = taobao_page_at(crawl, has_own_page ? address : search_page(crawl));
  if (!is_newer_taobao_shop(page) || !value_in(address, "keyword").empty()) return false;
  crawl.value("seller") = json_value(json_value(page, "seller"), "sellerId");
  crawl.value("shop") = json_value(json_value(page, "seller"), "shopId");
  // Of the orders in which a pasted list may stand, the interface knows one beside its usual one.
  if (value_in(address, "orderType") == list_orders.newest) crawl.order = interface_orders.newest;
  if (!crawl.order.empty()) return true;
  if (shows_list(page)) return false;
  crawl.problem = "这家店铺只能按综合、人气或新品排序获取！";
  crawl.give_up();
  return false;
}

Request page_of_interface(Crawl& crawl, int number) {
  Text category = number_behind(crawl.wish.address, "category-");
  if (category.empty()) category = number_behind(crawl.wish.address, "catId");
  return alibaba_question(crawl.host("taobao.mobile_interface", "h5api.m.taobao.com"),
                          "mtop.taobao.shop.simple.item.fetch", "1.0",
                          R"({"shopId":")" + crawl.value("shop") + R"(","sellerId":")" +
                              crawl.value("seller") + R"(","page":)" + std::to_string(number) +
                              R"(,"orderType":")" + crawl.order + R"(","sortType":"","catId":)" +
                              (category.empty() ? "0" : category) + R"(,"keyword":"","filterType":""})");
}

// The answer tells how many items there are, but not how many stand on a page.
std::vector<Text> items_of_interface(Crawl& crawl, View answer) {
  const Text data = json_value(answer, "data");
  const std::vector<Text> ids = members(json_value(data, "data"), "itemId");
  if (crawl.pages == 0 && crawl.wish.first_page == 1 && !ids.empty())
    crawl.pages = pages_of(json_value(data, "totalCnt"), static_cast<int>(ids.size()));
  return links_of(crawl, taobao_item, ids);
}

constexpr CrawlRoute newer_shop(const CrawlRoute* otherwise, PagePause pause = {}) {
  return {.orders = interface_orders,
          .prepare = find_interface,
          .page = page_of_interface,
          .check = check_on_alibaba,
          .nothing_more = {"\"totalCnt\""},
          .links = items_of_interface,
          .pause = pause,
          .otherwise = otherwise};
}

// "shop.tmall.com" has its mobile pages at "shop.m.tmall.com".
Text mobile_host(const Crawl& crawl) {
  const Text host = host_of(crawl.shop());
  const bool is_plain = host.ends_with(".tmall.com") && std::ranges::count(host, '.') == 2;
  return is_plain ? before(host, ".") + ".m.tmall.com" : "store.m.tmall.com";
}

Request mobile_shop_page(Crawl& crawl, int number) {
  return {.url =
              "https://" + crawl.host("tmall.mobile_search", mobile_host(crawl)) +
              "/shop/shop_auction_search.do?suid=" + crawl.value("seller") +
              "&sort=s&p=" + std::to_string(number) + "&page_size=12&from=h5&shop_id=" + crawl.value("shop") +
              "&ajson=1&_tm_source=" + (is_tmall(crawl) ? "tmall" : "") + "search&callback=jsonp_52887788"};
}

Request mobile_search_page(Crawl& crawl, int number) {
  return {.url = "http://" + crawl.host("taobao.mobile_search", "api.s.m.taobao.com") +
                 "/search.json?m=shopitemsearch&sellerId=" + crawl.value("seller") +
                 "&n=40&page=" + std::to_string(number) + "&sort=" + crawl.order};
}

std::vector<Text> mobile_items(Crawl& crawl, View answer) {
  return links_of(crawl, taobao_item, numbers_behind(answer, "item_id"));
}

bool find_shop_list(Crawl& crawl) {
  crawl.list = script_list(crawl, widget_id(shop_page(crawl)), "&path=/search.htm&search=y");
  return !crawl.given_up();
}

// Finds the list in the page that the user pasted. A page with a button for the next page already has its
// items.
bool find_user_list(Crawl& crawl) {
  const Text page = taobao_page_at(crawl, crawl.wish.address);
  if (!contains(page, "下一页</a>")) crawl.list = list_in_page(crawl, page);
  return true;
}

// The part of an address that limits the list to the category.
Text only_category(const Crawl& crawl) {
  const Text category = number_behind(crawl.wish.address, "category-");
  if (category.empty()) return {};
  return "&path=/category-" + category + ".htm&tsearch=y&scene=taobao_shop&catId=" + category +
         "&scid=" + category;
}

bool find_tmall_category(Crawl& crawl) {
  const Text widget = widget_id(shop_page(crawl)), category = only_category(crawl);
  if (!category.empty()) crawl.list = script_list(crawl, widget, category);
  return !crawl.given_up();
}

bool find_taobao_category(Crawl& crawl) {
  const Text page = taobao_page_at(crawl, crawl.wish.address), own = list_in_page(crawl, page);
  const Text category = only_category(crawl);
  if (!own.empty())
    crawl.list = with_value(own, "orderType", crawl.order);
  else if (!category.empty())
    crawl.list = script_list(crawl, widget_id(page), category);
  return true;
}

// A shop's list, for whole shops, pasted lists and categories.
constexpr CrawlRoute list_for(bool (*prepare)(Crawl&), Request (*instead)(Crawl&, int),
                              const char* nothing_found, PagePause pause = {}, Orders orders = list_orders) {
  return {.orders = orders,
          .prepare = prepare,
          .page = page_of_script,
          .instead = instead,
          .check = taobao_check,
          .pages = page_count,
          .links = taobao_items,
          .pause = pause,
          .nothing_found = nothing_found};
}

constexpr PagePause like_a_reader{.of_slider = 0, .least = 2000, .most = 9900};
constexpr Orders category_orders = [] {
  Orders orders = list_orders;
  orders.popular = "koubei";
  return orders;
}();

constexpr CrawlRoute shop_list =
    list_for(find_shop_list, page_of_shop, "整店获取失败，请用自动粘贴网址功能不用验证！");
constexpr CrawlRoute mobile_search{
    .orders = {.sales = "_sale", .popular = "_ratesum", .dearest = "_bid", .cheapest = "bid"},
    .prepare = find_seller,
    .page = mobile_search_page,
    .check = taobao_check,
    .pages = [](View answer) { return pages_behind(answer, {"totalPage"}); },
    .links = mobile_items,
    .otherwise = &shop_list};
constexpr CrawlRoute mobile_shop{.prepare = find_seller,
                                 .page = mobile_shop_page,
                                 .check = taobao_check,
                                 .pages = [](View answer) { return pages_behind(answer, {"total_page"}); },
                                 .links = mobile_items,
                                 .otherwise = &mobile_search};

constexpr CrawlRoute user_list = list_for(find_user_list, page_of_address, CrawlRoute{}.nothing_found);
constexpr CrawlRoute taobao_category =
    list_for(find_taobao_category, page_of_address, CrawlRoute{}.nothing_found, like_a_reader);
constexpr CrawlRoute tmall_category =
    list_for(find_tmall_category, page_of_address, "天猫网络限制或该分类无商品，请稍候重试！", like_a_reader,
             category_orders);

}  // namespace

Text taobao_item(const Crawl& crawl, View id) {
  const Text page = "/item.htm?id=" + Text(id);
  if (!is_tmall(crawl)) return "http://" + crawl.host("taobao.item", "item.taobao.com") + page;
  const bool abroad = contains(crawl.shop(), ".tmall.hk");
  return "http://" + crawl.host("tmall.item", abroad ? "detail.tmall.hk" : "detail.tmall.com") +
         (abroad ? "/hk" : "") + page;
}

// The items of the list. Those that stand around it are only recommended by the shop.
std::vector<Text> taobao_items(Crawl& crawl, View page) {
  const View begin = contains(page, "J_TItems") ? "J_TItems" : "ui-page-s-len";
  const Text list = is_tmall(crawl) ? between(page, begin, "上一页</a>") : between(page, "下一页</a>", "");
  const std::vector<Text> ids = item_ids(list);
  const bool pager_is_below = ids.empty() && !is_tmall(crawl);
  return links_of(crawl, taobao_item, pager_is_below ? item_ids(page) : ids);
}

const Text& taobao_page_at(Crawl& crawl, const Text& address) {
  static const Text none;
  const auto is_of_site = [](View link) { return contains_any(link, {"//www.", "//world.", "//guang."}); };
  const Text& page = crawl.shown_page(address, shop_in_browser);
  if (!is_of_site(crawl.shop()) || is_of_site(address)) return page;
  crawl.give_up();  // The address of a closed shop leads to the site itself, which shows what others sell.
  return none;
}

bool is_newer_taobao_shop(View page) {
  return !json_value(json_value(page, "seller"), "shopId").empty();
}

PageRequest taobao_check(Crawl& crawl, View answer) {
  Text address = address_of_alibaba_check(answer);
  if (address.empty() && is_alibaba_wall(answer)) address = crawl.asked;
  return {complete_address(crawl.asked, address), check_in_browser};
}

const CrawlRoute crawl_shop_by_seller_id = newer_shop(&mobile_shop);
const CrawlRoute collect_taobao_shop_list_links = newer_shop(&user_list);
const CrawlRoute collect_taobao_category = newer_shop(&taobao_category, like_a_reader);
const CrawlRoute collect_tmall_category = newer_shop(&tmall_category, like_a_reader);
