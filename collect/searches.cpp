// Searches, for words or as the user pasted their address. The large sites show them only in a browser, and
// most of them only to who is signed in.
#include <thread>

#include "collect/jd.h"
#include "collect/routes.h"
#include "collect/taobao.h"
#include "toolkit/json.h"
#include "visit/alibaba.h"

namespace {

bool asks_user(View page) {
  return asks_alibaba_user(page) || json_value(page, "hasLogin") == "false" ||
         contains_any(piece(page, "<title>", "</title>"), {"验证", "登录"});
}

const PageProfile long_page{.needs_user = asks_user,
                            .hint = "请登录或完成验证，宝贝显示后本窗口会自动关闭",
                            .scrolls = true,
                            .reloads = 1};

// For lists whose pages all have one address: a button leads to the next page.
const PageProfile page_with_button = [] {
  PageProfile page = long_page;
  page.pager.next = "下一页";
  return page;
}();

constexpr std::array<View, 2> nothing_found{"没有找到", "没找到"};

// The address of the search that the user pasted, or else that of the search for his words.
Text search_at(const Crawl& crawl, View role, View host, const Text& search) {
  return crawl.wish.address.empty() ? "https://" + crawl.host(role, host) + search : crawl.wish.address;
}

Text utf8_keyword(const Crawl& crawl) {
  return url_encode(crawl.wish.keyword);
}

Request page_of_taobao(Crawl& crawl, int number) {
  const Text search =
      search_at(crawl, "taobao.search", "s.taobao.com", "/search?q=" + utf8_keyword(crawl) + crawl.order);
  return {.url = with_value(search, "page", std::to_string(number))};
}

constexpr CrawlRoute search_on_taobao(const Orders& orders) {
  return {
      .orders = orders,
      .page = page_of_taobao,
      .browser = &long_page,
      .pages =
          [](View page) {  // The page shows "1/100", with each number in a tag of its own.
            const Text pager = piece(page, "next-pagination-display", "</div>");
            return page_number(piece(strip_html_to_text("<i" + pager), "/", ""));
          },
      .nothing_more = nothing_found,
      .links = [](Crawl& crawl,
                  View page) { return links_of(crawl, taobao_item, numbers_behind(page, "id=\"item_id_")); }};
}

Request page_of_1688(Crawl& crawl, int number) {
  const Text search = search_at(
      crawl, "1688.search", "s.1688.com",
      "/selloffer/offer_search.htm?keywords=" + url_encode(gbk_or_utf8(crawl.wish.keyword)) + crawl.order);
  return {.url = with_value(search, "beginPage", std::to_string(number))};
}

// Offers have links like "detail.1688.com/offer/610.html" or "detail.m.1688.com/page/index.html?offerId=610".
std::vector<Text> offers(Crawl& crawl, View page) {
  std::vector<Text> ids;
  for (const Text& address : entries(page, "//detail.", "\"")) {
    Text id = number_behind(address, "1688.com/offer/");
    if (id.empty()) id = number_behind(address, "offerId=");
    if (!id.empty()) ids.push_back(std::move(id));
  }
  return links_of(crawl, offer_on_1688, ids);
}

Request page_of_jd(Crawl& crawl, int) {
  const Text search = search_at(crawl, "jd.search", "search.jd.com",
                                "/Search?keyword=" + utf8_keyword(crawl) + "&enc=utf-8" + crawl.order);
  return {.url = without_values(search, {"page", "s", "pos", "click", "scrolling"})};
}

std::vector<Text> goods_on_jd(Crawl& crawl, View page) {
  std::vector<Text> ids;
  for (const Text& tag : entries(page, "<", ">"))
    if (contains(tag, "plugin_goodsCardWrapper")) ids.push_back(number_behind(tag, "data-sku"));
  std::erase(ids, "");
  return links_of(crawl, jd_item, ids);
}

Request page_of_vip(Crawl& crawl, int) {
  return {.url = search_at(crawl, "vip.search", "category.vip.com",
                           "/suggest.php?keyword=" + utf8_keyword(crawl) + crawl.order)};
}

// Products have links like "detail.vip.com/detail-77-5200.html": the brand's number, then the product's.
std::vector<Text> products_on_vip(Crawl& crawl, View page) {
  std::vector<Text> links;
  for (const Text& name : entries(page, "/detail", ".html")) {
    const Text brand = number_behind(name, "-"), id = number_behind(name, brand + "-");
    if (!brand.empty() && !id.empty()) links.push_back(vip_item(crawl, brand, id));
  }
  return links;
}

// A search that is told once that it comes too often is asked for again, as the browser does for other shops.
Answer send_search(Http& http, const Request& search, std::stop_token stop) {
  const Answer answer = http.send(search, stop);
  if (!answer.limited()) return answer;
  std::this_thread::sleep_for(std::chrono::seconds(1));
  return http.send(search, stop);
}

Request page_of_pfhoo(Crawl& crawl, int number) {
  return {.url = "http://" + crawl.host("pfhoo.search", "www.pfhoo.com") + "/search?keywords=" +
                 utf8_keyword(crawl) + crawl.order + "&pagenumber=" + std::to_string(number),
          .is_page = true,
          .way = send_search};
}

Text pfhoo_item(const Crawl& crawl, View id) {
  return "http://" + crawl.host("pfhoo.search", "www.pfhoo.com") + "/p/" + Text(id) + ".html";
}

// Pinduoduo names the items of its first page only, in a script. What scrolling adds has no links.
const PageProfile page_of_phone{.needs_user = asks_user,
                                .hint = long_page.hint,
                                .for_phones = true,
                                .script_value = "rawData",
                                .reloads = 1};

Request page_of_pinduoduo(Crawl& crawl, int number) {
  if (number > 1) return {};
  return {.url = "https://" + crawl.host("pinduoduo.search", "mobile.yangkeduo.com") +
                 "/search_result.html?search_key=" + utf8_keyword(crawl) + crawl.order};
}

Text pinduoduo_item(const Crawl& crawl, View id) {
  return "http://" + crawl.host("pinduoduo.search", "mobile.yangkeduo.com") +
         "/goods.html?goods_id=" + Text(id);
}

}  // namespace

const CrawlRoute search_taobao_keyword = search_on_taobao(
    {.sales = "&sort=_sale", .popular = "&sort=_ratesum", .dearest = "&sort=_bid", .cheapest = "&sort=bid"});
const CrawlRoute search_tmall_keyword = search_on_taobao({.usual = "&tab=mall",
                                                          .sales = "&tab=mall&sort=_sale",
                                                          .popular = "&tab=mall&sort=_ratesum",
                                                          .dearest = "&tab=mall&sort=_bid",
                                                          .cheapest = "&tab=mall&sort=bid"});
const CrawlRoute search_1688_keyword{.orders = {.sales = "&sortType=va_rmdarkgmv30",
                                                .popular = "&sortType=va_rmdarkgmv30",
                                                .dearest = "&sortType=price",
                                                .cheapest = "&sortType=price"},
                                     .page = page_of_1688,
                                     .browser = &long_page,
                                     .nothing_more = nothing_found,
                                     .links = offers};
const CrawlRoute search_jd_keyword{
    .orders = {.sales = "&psort=3", .popular = "&psort=4", .dearest = "&psort=1", .cheapest = "&psort=2"},
    .page = page_of_jd,
    .browser = &page_with_button,
    .nothing_more = nothing_found,
    .links = goods_on_jd};
const CrawlRoute search_vip_keyword{.orders = {.sales = "&orderId=4",
                                               .popular = "&orderId=3",
                                               .dearest = "&orderId=2",
                                               .cheapest = "&orderId=1"},
                                    .page = page_of_vip,
                                    .browser = &page_with_button,
                                    .nothing_more = nothing_found,
                                    .links = products_on_vip};
const CrawlRoute search_pfhoo_keyword{
    .orders = {.sales = "&sort=4", .popular = "&sort=5", .dearest = "&sort=7", .cheapest = "&sort=8"},
    .page = page_of_pfhoo,
    .nothing_more = nothing_found,
    .links = [](Crawl& crawl, View page) {
      return links_of(crawl, pfhoo_item, numbers_behind(page, "id=\"pro_"));
    }};
const CrawlRoute search_pinduoduo_keyword{.orders = {.sales = "&sort=_sales",
                                                     .popular = "&sort=_credit",
                                                     .dearest = "&sort=_price",
                                                     .cheapest = "&sort=price"},
                                          .page = page_of_pinduoduo,
                                          .browser = &page_of_phone,
                                          .nothing_more = {"\"ssrListData\""},
                                          .links = [](Crawl& crawl, View page) {
                                            const Text list =
                                                json_value(json_value(page, "ssrListData"), "list");
                                            return links_of(crawl, pinduoduo_item, members(list, "goodsID"));
                                          }};
