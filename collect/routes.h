#pragma once
// Every way to get links, and which one an address takes.
#include "collect/route.h"

// Whole shops.
extern const CrawlRoute crawl_shop_by_seller_id;  // Taobao, Tmall and Jiyoujia
extern const CrawlRoute crawl_1688_shop;
extern const CrawlRoute collect_jd_shop_links;
extern const CrawlRoute collect_aliexpress_store_links;
extern const CrawlRoute collect_vip_brand_links;
extern const CrawlRoute collect_yahoo_tw_store_links;
extern const CrawlRoute collect_eelly_store_links;

// Pages with lists.
extern const CrawlRoute collect_taobao_shop_list_links;  // Also for Tmall and Jiyoujia.
extern const CrawlRoute collect_1688_list_links;
extern const CrawlRoute collect_taobao_affiliate_links;
extern const CrawlRoute collect_sfbest_category_links;
extern const CrawlRoute collect_toutiao_article_links;
extern const CrawlRoute collect_dhgate_list_links;

// Searches for keywords. Most of them also take the address of a search.
extern const CrawlRoute search_taobao_keyword;
extern const CrawlRoute search_tmall_keyword;
extern const CrawlRoute search_1688_keyword;
extern const CrawlRoute search_jd_keyword;
extern const CrawlRoute search_pfhoo_keyword;
extern const CrawlRoute search_vip_keyword;
extern const CrawlRoute search_pinduoduo_keyword;

// Categories of a shop.
extern const CrawlRoute collect_taobao_category;
extern const CrawlRoute collect_tmall_category;
extern const CrawlRoute collect_1688_category;
extern const CrawlRoute collect_jd_category;
extern const CrawlRoute collect_aliexpress_category;

// What the routes of several files share.
Text offer_on_1688(const Crawl&, View id);
const Text& shop_page_on_1688(Crawl&);
Text member_on_1688(View shop_page);  // The shop's number.
bool is_newer_shop_on_1688(View shop_page);
inline constexpr View only_whole_shops = "新版店铺暂时读不到分类，请用整店宝贝下载！";
// Phones name a shop by its number alone, which stands behind this.
inline constexpr View phone_shop_on_1688 = "http://winport.m.1688.com/page/index.html?memberId=";
// Where the user passes the check that an interface of Taobao or 1688 answers with.
PageRequest check_on_alibaba(Crawl&, View answer);
Text vip_item(const Crawl&, View brand, View id);

// Where an address leads that a user typed or copied.
struct Target {
  Text address{};                     // The address in the form that the route wants.
  const CrawlRoute* route = nullptr;  // null: the address belongs to no shop or list that the program knows.
};
Target shop_at(View typed);
Target list_at(View typed);
Target category_at(View address);
Text category_shop_at(View typed);  // "": the shop's categories can't be read.
const CrawlRoute* route_for_keyword(View site);

int page_in_address(View list);  // 0: the address names no page.
// The page where a user signs in. The site then leads him back to the address.
Text login_page(const std::map<Text, Text>& services, View address);
