// Whole shops of vip.com, Yahoo's mall in Taiwan and Eelly.
#include "collect/routes.h"

namespace {

constexpr int vip_page = 200, yahoo_page = 48;
constexpr View yahoo_count = "共 <strong>";  // Behind this text stands how many items the store has.

// Finds the brand's number: a list has it in its address, a store in its page.
bool find_vip_brand(Crawl& crawl) {
  const Text& address = crawl.wish.address;
  Text& brand = crawl.value("brand");
  brand = number_behind(address, host_of(address) + "/");
  if (brand.empty())
    brand = number_behind(crawl.ask({.url = address, .is_page = true}, {"active_product_brand"}),
                          "active_product_brand");
  return !brand.empty();
}

Request vip_list(Crawl& crawl, int number) {
  const Text page = std::to_string(number), brand = crawl.value("brand");
  return {.url = "https://" + crawl.host("vip.list", "list.vip.com") +
                 "/api-ajax.php?callback=getMerchandiseIds&getPart=getMerchandiseRankList&fromIndex=" +
                 std::to_string((number - 1) * vip_page) + "&mInfoNum=0&batchSize=0&r=" + brand +
                 "&q=0%7C0%7C0%7C0%7C" + crawl.order + "%7C" + page +
                 "&sizeNames=&props=&preview=0&sell_time_from=&time_from=&token=&_=" +
                 std::to_string(current_time_millis())};
}

std::vector<Text> vip_items(Crawl& crawl, View answer) {
  std::vector<Text> links = json_items(json_value(answer, "products"));
  for (Text& id : links) id = vip_item(crawl, crawl.value("brand"), id);
  return links;
}

bool find_yahoo_store(Crawl& crawl) {
  const Text name(last_part(crawl.wish.address)), mark = "yecstore://store/";
  Text store = contains(name, ":")
                   ? piece(name, ":", "")
                   : piece(crawl.ask({.url = crawl.wish.address, .is_page = true}, {mark}), mark, "\"");
  store = before(store, ";");
  crawl.list = "https://" + crawl.host("yahoo_tw_mall.search", "tw.mall.yahoo.com") +
               "/search?m=list&sid=" + store + "&s=-sc_salerank&view=both";
  return !store.empty();
}

// How many pages the store has; 0: unknown. A store that counts a single page may have more.
int yahoo_pages(View page) {
  const int pages = pages_of(replace(piece(page, yahoo_count, "</"), ",", ""), yahoo_page);
  return pages > 1 ? pages : 0;
}

std::vector<Text> yahoo_items(Crawl& crawl, View page) {
  std::vector<Text> links;
  for (const Text& cell : entries(page, "<tr><td>", "</td>"))
    for (const Anchor& item : anchors(cell)) links.push_back(complete_address(crawl.asked, item.href));
  return links;
}

bool find_eelly_store(Crawl& crawl) {
  const Text mark = "STORE_ID = \"";
  const Text store = piece(crawl.ask({.url = crawl.wish.address, .is_page = true}, {mark}), mark, "\"");
  crawl.list = "https://" + host_of(crawl.wish.address) + "/index.php?app=store&act=search&id=" + store;
  return !store.empty();
}

std::vector<Text> eelly_items(Crawl& crawl, View page) {
  std::vector<Text> links = entries(between(page, "search_goods_list", "</ul"), "g_href=\"");
  for (Text& link : links) link = complete_address(crawl.asked, link);
  return links;
}

}  // namespace

Text vip_item(const Crawl& crawl, View brand, View id) {
  return "http://" + crawl.host("vip.item", "detail.vip.com") + "/detail-" + Text(brand) + "-" + Text(id) +
         ".html";
}

const CrawlRoute collect_vip_brand_links{
    .orders = {.usual = "0",
               .sales = "1",
               .popular = "2",
               .newest = "1",
               .favourites = "2",
               .dearest = "4",
               .cheapest = "3"},
    .prepare = find_vip_brand,
    .page = vip_list,
    .pages = [](View answer) { return pages_behind(answer, {"pageCount"}); },
    .links = vip_items};

const CrawlRoute collect_yahoo_tw_store_links{
    .prepare = find_yahoo_store,
    .page = [](Crawl& crawl, int number) -> Request {
      const Text from = std::to_string((number - 1) * yahoo_page);
      return {.url = number == 1 ? crawl.list : crawl.list + "&b=" + from, .is_page = true};
    },
    .pages = yahoo_pages,
    .nothing_more = {yahoo_count},
    .links = yahoo_items,
    .nothing_found = "雅虎台湾商城已在2023年底关闭！"};

const CrawlRoute collect_eelly_store_links{
    .prepare = find_eelly_store,
    .page = [](Crawl& crawl, int number) -> Request {
      return {.url = with_value(crawl.list, "page", std::to_string(number)), .is_page = true};
    },
    .pages = [](View page) { return pages_behind(page, {"span>1/"}); },
    .nothing_more = {"search_goods_list"},
    .links = eelly_items};
