// JD: whole shops and their categories.
#include "collect/jd.h"

#include <algorithm>

#include "collect/routes.h"

namespace {

bool is_abroad(const Crawl& crawl) {
  return contains(crawl.wish.address, ".jd.hk");
}

std::vector<Text> item_ids(View page) {
  for (View mark : {"//item.jd.com/", "//item.jd.hk/", "/product/"})
    if (std::vector<Text> ids = numbers_behind(page, mark); !ids.empty()) return ids;
  return {};
}

// On JD each colour of an item is an item of its own; only the first one that is met is wanted.
bool is_new_jd_item(Crawl& crawl, const Text& link) {
  if (!crawl.wish.one_of_each) return true;
  const Text page = crawl.read({.url = link, .is_page = true}, {"skuid", "SkuId:"}).text;
  Text own = number_behind(page, "skuid");  // The numbers of other items stand behind the first one.
  if (own.empty()) own = number_behind(page, "SkuId:");
  if (own.empty()) return true;
  const std::vector<Text> colours = numbers_behind(page, "\"skuId\":");
  // Of an item that an earlier run has brought, only the link is known.
  const bool is_listed = std::ranges::any_of(
      colours, [&](const Text& colour) { return crawl.taken.contains(jd_item(crawl, colour)); });
  const bool is_new = crawl.taken.insert(own).second && !is_listed;
  crawl.taken.insert(colours.begin(), colours.end());
  return is_new;
}

// What follows is for whole shops.
bool find_shop(Crawl& crawl) {
  Text& shop = crawl.value("shop");
  shop = number_behind(crawl.ask({.url = crawl.wish.address, .is_page = true}, {"shopId"}), "shopId");
  if (shop.empty()) shop = number_behind(crawl.wish.address, "index-");
  return !shop.empty();
}

Request mobile_shop_page(Crawl& crawl, int number) {
  return {.url = "https://" + crawl.host("jd.shop_search", "shop.m.jd.com") +
                 "/search/searchWareAjax.json?r=" + std::to_string(current_time_millis()),
          .post = true,
          .body = "shopId=" + crawl.value("shop") + "&searchPage=" + std::to_string(number) +
                  "&searchSort=" + crawl.order};
}

Request mobile_search_page(Crawl& crawl, int number) {
  const Text order = crawl.order.empty() ? "" : "&sort_type=" + crawl.order + "&sort_type_show_more=yes";
  return {.url = "https://" + crawl.host("jd.mobile_search", "wqsou.jd.com") +
                 "/search/searchjson?datatype=1&page=" + std::to_string(number) +
                 "&pagesize=40&merge_sku=yes&qp_disable=yes" + order + "&key=ids%2C%2C" +
                 crawl.value("shop") + "&source=omz&_=" + std::to_string(current_time_millis()) +
                 "&sceneval=2&g_login_type=1&callback=jsonpCBKAA&g_ty=ls"};
}

constexpr CrawlRoute mobile_search{
    .orders = {.sales = "sort_totalsales15_desc",
               .popular = "sort_totalsales15_desc",
               .newest = "sort_winsdate_desc",
               .favourites = "sort_totalsales15_desc",
               .dearest = "sort_dredisprice_desc",
               .cheapest = "sort_dredisprice_asc"},
    .page = mobile_search_page,
    .pages =
        [](View answer) {
          const int pages = pages_behind(answer, {"PageCount"});
          return pages > 0 ? pages : pages_of(number_behind(answer, "ResultCount"), 40);
        },
    .links = [](Crawl& crawl,
                View answer) { return links_of(crawl, jd_item, numbers_behind(answer, "wareid")); },
    .wanted = is_new_jd_item};

// What follows is for categories.
Request shop_request(const Crawl& crawl, const Text& address) {
  return {.url = address, .cookies = jd_visitor(crawl)};
}

Text module_page(const Crawl& crawl, View part, View page) {
  const bool search = contains(part, "isSearchModule=true");
  const std::vector<Text> fields = split(crawl.wish.address, "-");
  const Text query = jd_module_query(part, page,
                                     {.order = before(crawl.order, ","),
                                      .direction = piece(crawl.order, ",", ""),
                                      .category = fields.size() > 2 ? fields[2] : "",
                                      .page_prototype = "17",
                                      .search = search});
  return query.empty() ? "" : "/module/getModuleHtml.html?" + query;
}

Text all_goods_page(const Crawl& crawl, View part) {
  const auto id = [&](View name) { return piece(part, "m_render_" + Text(name) + "=\"", "\""); };
  return "/module/allGoods/goods.html?callback=jQuery288873&sortType=0&appId=" + id("app_id") +
         "&pageInstanceId=" + id("pageInstance_id") +
         "&searchWord=&direction=1&instanceId=" + id("instance_id") +
         "&modulePrototypeId=" + id("prototype_id") + "&moduleTemplateId=" + id("template_id") +
         "&refer=" + url_encode(crawl.wish.address) + "&_=" + std::to_string(current_time_millis());
}

// A shop's page has many modules. The list is the first one that tells how many items it has.
bool find_module(Crawl& crawl) {
  const Text page = crawl.ask(page_for_people(shop_request(crawl, crawl.wish.address)), {"shopId"});
  crawl.value("shop") = number_behind(page, "shopId");
  if (!contains(page, "</title>")) return false;
  const Text host = "http://" + crawl.host("jd.modules", "module-jshop.jd.com");
  for (const Text& part : split(piece(page, "=\"right-extra", ""), "...</em>")) {
    if (!contains(part, "m_render_instance_id")) continue;
    for (const Text& address : {module_page(crawl, part, page), all_goods_page(crawl, part)}) {
      if (address.empty() || crawl.stop_asked()) continue;
      crawl.list = host + address;
      const Request first_page = shop_request(crawl, with_value(crawl.list, "pageNo", "1"));
      if (contains(crawl.ask(first_page, {"<"}), "<em>共")) return true;
    }
  }
  return false;
}

// The items in an answer, one link for each. An answer that shows another page than the one that was asked
// for has none.
std::vector<Text> module_items(Crawl& crawl, View answer) {
  const Text shown = number_behind(answer, "class=\\\"current\\\"");
  if (!shown.empty() && shown != value_in(crawl.asked, "pageNo")) return {};
  std::vector<Text> ids;
  for (const Text& item : entries(answer, "jScrollWrap", "")) {
    const std::vector<Text> colours = item_ids(item);
    if (!colours.empty()) ids.push_back(colours.front());
  }
  return links_of(crawl, jd_item, ids.empty() ? item_ids(answer) : ids);
}

// The slider of the category window counts whole seconds, so a twentieth of it is enough.
constexpr PagePause by_seconds{.of_slider = 0.05};

constexpr CrawlRoute mobile_category{
    .orders = {.usual = "0",
               .sales = "5",
               .popular = "3",
               .newest = "1",
               .favourites = "5",
               .dearest = "4",
               .cheapest = "4"},
    .prepare = [](Crawl& crawl) { return !crawl.value("shop").empty(); },
    .page = [](Crawl& crawl, int number) -> Request {
      const std::vector<Text> fields = split(piece(crawl.wish.address, "view_search-", "."), "-");
      if (fields.size() < 2) return {};
      return page_for_people(shop_request(
          crawl, "http://" + crawl.host("jd.mobile_shop", is_abroad(crawl) ? "ok.jd.hk" : "ok.jd.com") +
                     "/m/list-" + crawl.value("shop") + "-" + fields[1] + "-" + crawl.order + "-1-10-" +
                     std::to_string(number) + ".htm"));
    },
    .pages = [](View page) { return pages_behind(page, {"page-num"}); },
    .links = [](Crawl& crawl, View page) { return links_of(crawl, jd_item, item_ids(page)); },
    .wanted = is_new_jd_item,
    .pause = by_seconds};

}  // namespace

Text jd_item(const Crawl& crawl, View id) {
  return "http://" + crawl.host("jd.item", is_abroad(crawl) ? "item.jd.hk" : "item.jd.com") + "/" + Text(id) +
         ".html";
}

Text jd_visitor(const Crawl& crawl) {
  return crawl.setting("jd.visitor", "user-key=c5a90e12-4b7d-4e08-a1f3-62d9b07e4c85; cn=0");
}

Text jd_app_id(View page) {
  const Text id = number_behind(page, "'appId'");
  return id.empty() ? attribute(piece(page, "id=\"pageInstance_appId\"", ">"), "value") : id;
}

Text jd_module_query(View part, View page, const JdModuleWish& wish) {
  const auto id = [&](View name) { return piece(part, "m_render_" + Text(name) + "=\"", "\""); };
  const auto own = [&](View name, const Text& usual) {
    const Text value = piece(part, Text(name) + "\":\"", "\"");
    return value.empty() ? usual : value;
  };
  const Text app = jd_app_id(page);
  const std::pair<View, Text> named[] = {{"pageInstanceId", id("pageInstance_id")},
                                         {"moduleInstanceId", id("instance_id")},
                                         {"prototypeId", id("prototype_id")},
                                         {"templateId", id("template_id")},
                                         {"appId", id("app_id")},
                                         {"layoutInstanceId", id("layout_instance_id")},
                                         {"origin", "0"},
                                         {"shopId", number_behind(page, "shopId")},
                                         {"venderId", number_behind(page, "venderId")},
                                         {"isSearchModule", wish.search ? "true" : "false"},
                                         {"appId", app},
                                         {"orderBy", wish.order.empty() ? own("orderBy", "5") : wish.order},
                                         {"direction", wish.direction}};
  Text query;
  for (const auto& [name, value] : named) {
    if (value.empty()) return {};
    query += Text(name) + "=" + value + "&";
  }
  const std::pair<View, Text> more[] = {{"categoryId", own("categoryId", wish.category)},
                                        {"domainKey", own("domainKey", "")},
                                        {"pagePrototypeId", own("pagePrototypeId", wish.page_prototype)}};
  for (const auto& [name, value] : more)
    if (!value.empty()) query += Text(name) + "=" + value + "&";
  return query + "pageSize=24";
}

const CrawlRoute collect_jd_shop_links{
    .orders = {.usual = "0",
               .sales = "1",
               .popular = "1",
               .newest = "1",
               .favourites = "1",
               .dearest = "2",
               .cheapest = "3"},
    .prepare = find_shop,
    .page = mobile_shop_page,
    .pages = [](View answer) { return pages_of(number_behind(answer, "totalCount"), 20); },
    .links = [](Crawl& crawl,
                View answer) { return links_of(crawl, jd_item, numbers_behind(answer, "wareId")); },
    .wanted = is_new_jd_item,
    .otherwise = &mobile_search};

const CrawlRoute collect_jd_category{
    .orders = {.usual = "0,1",
               .sales = "5,1",
               .popular = "3,1",
               .newest = "1,1",
               .favourites = "5,1",
               .dearest = "4,1",
               .cheapest = "4,0"},
    .prepare = find_module,
    .page = [](Crawl& crawl, int number) -> Request {
      return shop_request(crawl, with_value(crawl.list, "pageNo", std::to_string(number)));
    },
    .pages = [](View answer) { return pages_of(number_behind(answer, "<em>共"), 24); },
    .links = module_items,
    .wanted = is_new_jd_item,
    .pause = by_seconds,
    .otherwise = &mobile_category};
