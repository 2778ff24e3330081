#include "collect/routes.h"

#include <algorithm>
#include <span>

#include "toolkit/escapes.h"

namespace {

struct Way {
  View mark;  // Addresses with this text take the route. The first one in the table that fits wins.
  const CrawlRoute* route;
  Text (*address)(View) = nullptr;  // Gives the address the form that the route wants; null: it stays.
};

Text with_scheme(View typed) {
  const Text address = http_form(trim(typed));
  if (address.starts_with("//")) return with_usual_host("http:" + address);
  return with_usual_host(address.empty() || begins_with(address, "http://") ? address : "http://" + address);
}

// The shop's own host. Phones get another one, such as "shop5.m.taobao.com".
Text home(View address) {
  return "http://" + replace(host_of(address), ".m.", ".");
}

// Some addresses name a shop of Taobao or Tmall only in their query.
Text taobao_home(View address) {
  if (const Text user = value_in(address, "appUid"); !user.empty())
    return before(address, "?") + "?appUid=" + user;
  // "shop.m.taobao.com/shop/shop_index.htm?shopId=5": as phones share them
  const Text host = host_of(address);
  if (!host.starts_with("shop.m.") && !host.starts_with("store.")) return home(address);
  if (const Text shop = id_in_link(address, "shop_id=", "shopId="); !shop.empty())
    return "http://shop" + shop + ".taobao.com";
  const Text user = id_in_link(address, "user_number_id=", "user_id=");
  return user.empty() ? home(address) : "http://store.taobao.com/shop/view_shop.htm?user_number_id=" + user;
}

// JD's shops share a host, so the address keeps the shop's number.
Text jd_home(View address) {
  const Text shop = piece(address, "/index-", "/");
  if (!shop.empty()) return home(address) + "/index-" + before(shop, "?");
  // "shop.m.jd.com/?shopId=5": as phones share it
  const Text number = host_of(address).starts_with("shop.m.") ? value_in(address, "shopId") : "";
  return number.empty() ? home(address)
                        : replace(home(address), "//shop.", "//mall.") + "/index-" + number + ".html";
}

Text home_on_1688(View address) {
  const Text member = id_in_link(address, "memberId=", "/winport/");
  const bool is_shared = contains_any(before(address, "?"), {".m.1688.com", "//m.1688.com"});
  return is_shared && !member.empty() ? Text(phone_shop_on_1688) + member : home(address);
}

// The store's address, made of the store's number or, where there is none, of the last word. Behind the
// number the address may name one of the store's pages.
Text aliexpress_store(View address) {
  const auto is_number = [](const Text& word) {
    return !word.empty() && word.find_first_not_of(decimal_digits) == Text::npos;
  };
  Text store;
  for (const Text& part : split(piece(address.substr(0, address.find_first_of("?#")), "/store/", ""), "/"))
    if (!part.empty() && !is_number(store)) store = before(part, ".");
  return "http://www.aliexpress.com/store/" + store;
}

// The address of a search, with its words encoded as the site reads them.
Text coded_search(View address, const Text& name, Bytes (*coded)(View)) {
  const Text words = value_in(address, name);
  if (words.empty() || contains(words, "%")) return Text(address);
  return replace(address, name + "=" + words, name + "=" + url_encode(coded(words)));
}

Text jd_search(View address) {
  return coded_search(address, "keyword", [](View words) { return Bytes(words); });
}

Text search_on_1688(View address) {
  return coded_search(address, "keywords", gbk_or_utf8);
}

Text without_query(View address) {
  return before(address, "?");
}

constexpr Way shops[] = {{".tmall.", &crawl_shop_by_seller_id, taobao_home},
                         {".taobao.com", &crawl_shop_by_seller_id, taobao_home},
                         {".jiyoujia.com", &crawl_shop_by_seller_id, home},
                         {".jd.", &collect_jd_shop_links, jd_home},
                         {"aliexpress.com/store/", &collect_aliexpress_store_links, aliexpress_store},
                         {"list.vip.com/", &collect_vip_brand_links, without_query},
                         {".vip.com/store", &collect_vip_brand_links},
                         {"mall.yahoo.com/store/", &collect_yahoo_tw_store_links},
                         {".eelly.", &collect_eelly_store_links, home},
                         {".1688.com", &crawl_1688_shop, home_on_1688}};

constexpr Way lists[] = {{".tmall.", &collect_taobao_shop_list_links},
                         {"//s.taobao.com", &search_taobao_keyword},
                         {".taobao.com", &collect_taobao_shop_list_links},
                         {".jiyoujia.com", &collect_taobao_shop_list_links},
                         {"//search.jd.", &search_jd_keyword, jd_search},
                         {"alimama.com/promo/", &collect_taobao_affiliate_links},
                         {"sfbest.com/", &collect_sfbest_category_links},
                         {"//temai.snssdk.com/", &collect_toutiao_article_links},
                         {".dhgate.com", &collect_dhgate_list_links},
                         {"//category.vip.com/suggest.php", &search_vip_keyword},
                         {"//s.1688.com", &search_1688_keyword, search_on_1688},
                         {".1688.com", &collect_1688_list_links}};

constexpr Way categories[] = {
    {".tmall.", &collect_tmall_category},     {".taobao.", &collect_taobao_category},
    {".jiyoujia.", &collect_taobao_category}, {".1688.", &collect_1688_category},
    {".jd.", &collect_jd_category},           {"aliexpress.com/store/", &collect_aliexpress_category}};

constexpr std::pair<View, const CrawlRoute*> keyword_sites[] = {
    {"淘宝", &search_taobao_keyword},     {"天猫", &search_tmall_keyword},   {"1688", &search_1688_keyword},
    {"京东", &search_jd_keyword},         {"批发户", &search_pfhoo_keyword}, {"唯品会", &search_vip_keyword},
    {"拼多多", &search_pinduoduo_keyword}};

// Whether the address is that of an item. A shop may be called "itemhouse", so "item" alone doesn't tell.
bool is_item_page(View address) {
  const Text host = host_of(address);
  return host.starts_with("item.") || host.starts_with("detail.") || contains(address, host + "/item");
}

Target target_in(std::span<const Way> ways, View typed) {
  const Text address = with_scheme(typed);
  const Text page = before(address, "?");  // The query may name other sites.
  const auto way = std::ranges::find_if(ways, [&](const Way& each) { return contains(page, each.mark); });
  if (way == ways.end() || is_item_page(address)) return {};
  return {way->address ? way->address(address) : address, way->route};
}

}  // namespace

Target shop_at(View typed) {
  return target_in(shops, typed);
}

Target list_at(View typed) {
  return target_in(lists, typed);
}

Target category_at(View address) {
  return target_in(categories, address);
}

Text category_shop_at(View typed) {
  const Text address = with_scheme(typed);
  if (contains(address, "aliexpress.com/")) return is_item_page(address) ? Text() : address;
  const Target shop = shop_at(typed);
  const bool is_known = shop.route == &crawl_shop_by_seller_id || shop.route == &collect_jd_shop_links ||
                        shop.route == &crawl_1688_shop;
  return is_known ? shop.address : Text();
}

const CrawlRoute* route_for_keyword(View site) {
  const auto found = std::ranges::find(keyword_sites, site, &std::pair<View, const CrawlRoute*>::first);
  return found == std::end(keyword_sites) ? nullptr : found->second;
}

int page_in_address(View list) {
  // Some lists name their page behind a "#", as in "#pageNo=3".
  const Text address = replace(list, "#", "&");
  int page = 0;
  for (View name : {"pageNo", "pageNum", "beginPage"})
    if (const int number = page_number(value_in(address, name)); number > 0) page = number;
  if (const int number = page_number(value_in(address, "page")); number > 0) {
    if (contains(address, ".jd.")) page = (number + 1) / 2;  // it counts halves
    if (contains_any(address, {"s.taobao.com/", ".dhgate.com/"})) page = number;
  }
  if (const int number = page_number(value_in(address, "toPage")); number > 0) page = number;
  return page;
}

Text login_page(const std::map<Text, Text>& services, View address) {
  const auto host = [&](View name, View known) { return "https://" + service(services, name, known); };
  const Text back = url_encode(address);
  const Text taobao = host("taobao.login", "login.taobao.com") + "/member/login.jhtml?";
  if (contains(address, "1688.com")) {
    const Text jump = host("1688.login", "login.1688.com") + "/member/";
    return taobao + "style=mini&from=b2b&newMini=true&full_redirect=true&redirect_url=" +
           url_encode(jump + "jump.htm?target=") +
           url_encode(url_encode(jump + "marketSigninJump.htm?Done=")) + back;
  }
  if (contains(address, "aliexpress."))
    return host("aliexpress.login", "login.aliexpress.com") + "/buyer.htm?return=" + back;
  if (contains(address, ".tmall.")) return host("tmall.login", "login.tmall.com") + "/?redirectURL=" + back;
  if (contains_any(address, {".taobao.", ".jiyoujia."})) return taobao + "redirectURL=" + back;
  return with_scheme(address);
}
