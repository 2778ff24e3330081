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
extern const CrawlRoute collect_taobao_shop_list_links;  // Tmall's and Jiyoujia's, too
extern const CrawlRoute collect_1688_list_links;
extern const CrawlRoute collect_taobao_affiliate_links;
extern const CrawlRoute collect_sfbest_category_links;
extern const CrawlRoute collect_toutiao_article_links;
extern const CrawlRoute collect_dhgate_list_links;

// Searches for keywords; most take the address of one, too.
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

// What several of them share.
Text offer_on_1688(const Crawl&, View id);
PageRequest login_on_1688(Crawl&, View page);
const Text& shop_page_on_1688(Crawl&);
Text member_on_1688(View shop_page);  // the shop's number
bool is_newer_shop_on_1688(View shop_page);
inline constexpr View only_whole_shops = "新版店铺暂时读不到分类，请用整店宝贝下载！";
// In place of what an interface of Taobao or 1688 would have answered.
PageRequest check_on_alibaba(Crawl&, View answer);
Text vip_item(const Crawl&, View brand, View id);

// An address as a user types or copies it, and where it leads.
struct Target {
  Text address{};                     // as its route wants it
  const CrawlRoute* route = nullptr;  // null: no shop, or no list, that is known
};
Target shop_at(View typed);
Target list_at(View typed);
Target category_at(View address);
Text category_shop_at(View typed);  // "": its categories can't be read
const CrawlRoute* route_for_keyword(View site);

int page_in_address(View list);  // 0: it names none
// Where a user signs in, to come back to the address.
Text login_page(const std::map<Text, Text>& services, View address);
