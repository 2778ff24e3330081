// Searches for keywords.
#include "collect/jd.h"
#include "collect/routes.h"
#include "collect/taobao.h"

namespace {

Text utf8_keyword(const Crawl& crawl) {
  return url_encode(gbk_to_utf8(crawl.wish.keyword));
}

// Both sites are searched through the one for affiliates.
template <int user_type>
Request affiliate_page(Crawl& crawl, int number) {
  return {.url = "https://" + crawl.host("alimama.search", "pub.alimama.com") + "/items/search.json?q=" +
                 percent_encode(gbk_to_utf8(crawl.wish.keyword)) + "&userType=" + std::to_string(user_type) +
                 "&queryType=" + crawl.order + "&perPageSize=50&toPage=" + std::to_string(number)};
}

constexpr CrawlRoute affiliate_search(Request (*page)(Crawl&, int)) {
  return {.orders = {.usual = "0", .sales = "9", .popular = "2", .dearest = "3", .cheapest = "4"},
          .page = page,
          .check = taobao_check,
          .nothing_more = {"pageList"},
          .links = taobao_items};
}

Request page_of_1688(Crawl& crawl, int number) {
  return {.url = "https://" + crawl.host("1688.search", "s.1688.com") +
                 "/selloffer/rpc_async_render.jsonp?keywords=" + url_encode(crawl.wish.keyword) +
                 "&startIndex=0&earseDirect=false&n=y&pageSize=60&rpcflag=new&async=true"
                 "&templateConfigName=marketOfferresult&enableAsync=true&qrwRedirectEnabled=false"
                 "&button_click=top&asyncCount=0&_pageName_=market&offset=0&uniqfield=pic_tag_id&sortType=" +
                 crawl.order + "&beginPage=" + std::to_string(number)};
}

// JD counts half pages, and asks for every second one.
Request page_of_jd(Crawl& crawl, int half) {
  const Text keyword = utf8_keyword(crawl), now = std::to_string(current_time_millis());
  return {.url = "https://" + crawl.host("jd.search", "search-x.jd.com") + "/Search?callback=jQuery" +
                 random_digit_string(6) + "&area=1&enc=utf-8&keyword=" + keyword +
                 "&adType=7&ad_ids=291%3A19&xtest=new_search&_=" + now +
                 "&page=" + std::to_string(2 * half - 1),
          .headers = {"Referer: https://" + crawl.host("jd.search_pages", "search.jd.com") +
                      "/Search?keyword=" + keyword + "&enc=utf-8&qrst=1&rt=1&stop=1&vt=2&stock=1&psort=" +
                      crawl.order + "&click=0&page=" + std::to_string(half)}};
}

Request page_of_pfhoo(Crawl& crawl, int number) {
  return {.url = "http://" + crawl.host("pfhoo.search", "www.pfhoo.com") + "/search?keywords=" +
                 utf8_keyword(crawl) + crawl.order + "&pagenumber=" + std::to_string(number)};
}

Text pfhoo_item(const Crawl& crawl, View id) {
  return "http://" + crawl.host("pfhoo.search", "www.pfhoo.com") + "/p/" + Text(id) + ".html";
}

Request page_of_vip(Crawl& crawl, int number) {
  return {.url = "https://" + crawl.host("vip.search", "category.vip.com") +
                 "/suggest.php?keyword=" + utf8_keyword(crawl) +
                 "&count=100&suggestType=brand&orderId=" + crawl.order + "&page=" + std::to_string(number)};
}

std::vector<Text> vip_products(Crawl& crawl, View answer) {
  std::vector<Text> links;
  for (const Text& product : json_items(json_value(answer, "products"))) {
    const Text brand = json_value(product, "brand_id"), id = json_value(product, "product_id");
    if (!brand.empty() && !id.empty()) links.push_back(vip_item(crawl, brand, id));
  }
  return links;
}

// It shows no second page.
Request page_of_pinduoduo(Crawl& crawl, int number) {
  if (number > 1) return {};
  return {.url = "http://" + crawl.host("pinduoduo.search", "mobile.yangkeduo.com") +
                 "/search_result.html?search_key=" + percent_encode(gbk_to_utf8(crawl.wish.keyword)) +
                 "&search_src=new&search_met=btn_sort&search_met_track=manual&refer_page_name=search" +
                 crawl.order};
}

Text pinduoduo_item(const Crawl& crawl, View id) {
  return "http://" + crawl.host("pinduoduo.search", "mobile.yangkeduo.com") +
         "/goods.html?goods_id=" + Text(id);
}

}  // namespace

const CrawlRoute search_taobao_keyword = affiliate_search(affiliate_page<0>);
const CrawlRoute search_tmall_keyword = affiliate_search(affiliate_page<1>);
const CrawlRoute search_1688_keyword{
    .orders = {.usual = "normal",
               .sales = "va_rmdarkgmv30",
               .popular = "va_rmdarkgmv30",
               .dearest = "price",
               .cheapest = "price"},
    .page = page_of_1688,
    .nothing_more = {"\"offerResult\""},
    .links = [](Crawl& crawl, View answer) {
      return links_of(crawl, offer_on_1688, numbers_behind(replace(answer, "\\/", "/"), "/offer/"));
    }};
const CrawlRoute search_jd_keyword{.orders = {.sales = "3", .popular = "4", .dearest = "1", .cheapest = "2"},
                                   .page = page_of_jd,
                                   .parts = 2,
                                   .nothing_more = {"\"291\":[]"},
                                   .links = [](Crawl& crawl, View answer) {
                                     return links_of(crawl, jd_item, numbers_behind(answer, "spu_id"));
                                   }};
const CrawlRoute search_pfhoo_keyword{
    .orders = {.sales = "&sort=4", .popular = "&sort=5", .dearest = "&sort=7", .cheapest = "&sort=8"},
    .page = page_of_pfhoo,
    .links = [](Crawl& crawl, View page) {
      return links_of(crawl, pfhoo_item, numbers_behind(page, "id=\"pro_"));
    }};
const CrawlRoute search_vip_keyword{
    .orders = {.usual = "0", .sales = "4", .popular = "3", .dearest = "2", .cheapest = "1"},
    .page = page_of_vip,
    .nothing_more = {"\"products\""},
    .links = vip_products};
const CrawlRoute search_pinduoduo_keyword{.orders = {.sales = "&sort=_sales",
                                                     .popular = "&sort=_credit",
                                                     .dearest = "&sort=_price",
                                                     .cheapest = "&sort=price"},
                                          .page = page_of_pinduoduo,
                                          .links = [](Crawl& crawl, View page) {
                                            return links_of(crawl, pinduoduo_item,
                                                            numbers_behind(page, "goodsID"));
                                          }};
