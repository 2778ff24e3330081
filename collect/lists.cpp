// Lists that the user found himself: of affiliates, categories and articles.
#include <algorithm>

#include "collect/routes.h"
#include "collect/taobao.h"

namespace {

bool find_affiliate_list(Crawl& crawl) {
  const Text& address = crawl.wish.address;
  const Text channel = value_in(address, "channel");
  const bool is_channel = contains(address, "item/channel/index.htm") && !channel.empty();
  const Text query = piece(without_values(address, {"toPage"}), "?", "");
  crawl.list = "http://" + crawl.host("alimama.search", "pub.alimama.com") +
               (is_channel ? "/items/channel/" + channel + ".json" : "/items/search.json") + "?" + query;
  if (value_in(crawl.list, "perPageSize").empty()) crawl.list = with_value(crawl.list, "perPageSize", "40");
  return true;
}

// In "90-0-0-0-0-0.html" the fifth field is the number of the page, from 0.
Request sfbest_page(Crawl& crawl, int number) {
  std::vector<Text> fields = split(before(crawl.wish.address, "#"), "-");
  if (fields.size() > 4) fields[4] = std::to_string(number - 1) + (fields.size() == 5 ? ".html" : "");
  Text address;
  for (const Text& field : fields) address += (address.empty() ? "" : "-") + field;
  return {.url = address, .is_page = true};
}

std::vector<Text> sfbest_items(Crawl& crawl, View page) {
  std::vector<Text> links = entries(between(page, "list-all\">", "</ul>"), "/html/products/");
  for (Text& rest : links)
    rest = "http://" + crawl.host("sfbest.item", "www.sfbest.com") + "/html/products/" + before(rest, "?");
  return links;
}

std::vector<Text> toutiao_items(Crawl&, View page) {
  std::vector<Text> links;
  for (const Text& rest : entries(page, "real_url\":", "")) {
    const Text address = json_string(View(rest).substr(std::min(rest.find('"') + 1, rest.size())));
    if (const Text id = value_in(address, "id"); !id.empty())
      links.push_back(before(address, "?") + "?id=" + id);
  }
  return links;
}

// DHgate's lists hold their items as data. Pages of older categories have links alone.
constexpr char dhgate_data[] = "\"totalProducts\"", dhgate_item[] = "/product/";

bool is_older_category(View page) {
  return contains(page, dhgate_item) && !contains(page, dhgate_data);
}

Text next_page(const Crawl& crawl) {
  for (const Anchor& link : anchors(crawl.latest))
    if (begins_with(link.text, "Next")) return complete_address(crawl.asked, link.href);
  return {};
}

// Some lists call the number of the page "page", some "pageNum".
Request dhgate_page(Crawl& crawl, int number) {
  if (is_older_category(crawl.latest)) return {.url = next_page(crawl), .is_page = true};
  const Text page = std::to_string(number);
  return {.url = with_value(with_value(crawl.wish.address, "page", page), "pageNum", page), .is_page = true};
}

// An older category tells only how to get to the next page, so those in front of the first are read, too.
bool go_to_first_page(Crawl& crawl) {
  const int first = crawl.wish.first_page;
  for (int number = 1; number < first && (number == 1 || is_older_category(crawl.latest)); ++number) {
    const Request request = dhgate_page(crawl, number);
    crawl.latest = crawl.ask(request, {dhgate_data, dhgate_item});
    crawl.asked = request.url;
    crawl.wait(crawl.page_pause);
  }
  return first == 1 || !crawl.latest.empty();
}

std::vector<Text> dhgate_items(Crawl& crawl, View page) {
  std::vector<Text> links = members(json_value(page, "totalProducts"), "productDetailUrl");
  if (is_older_category(page))
    for (const Anchor& link : anchors(page))
      if (contains(link.href, dhgate_item)) links.push_back(link.href);
  for (Text& link : links) link = complete_address(crawl.asked, link.substr(0, link.find_first_of("?#")));
  return links;
}

Request address_itself(Crawl& crawl, int) {
  return {.url = crawl.wish.address, .is_page = true};
}

}  // namespace

const CrawlRoute collect_taobao_affiliate_links{
    .prepare = find_affiliate_list,
    .page = [](Crawl& crawl, int number) -> Request {
      return {.url = with_value(crawl.list, "toPage", std::to_string(number))};
    },
    .check = taobao_check,
    .nothing_more = {"pageList"},
    .links = taobao_items};

const CrawlRoute collect_sfbest_category_links{
    .page = sfbest_page, .nothing_more = {"list-all\">"}, .links = sfbest_items};
const CrawlRoute collect_toutiao_article_links{.page = address_itself, .links = toutiao_items};
const CrawlRoute collect_dhgate_list_links{
    .prepare = go_to_first_page, .page = dhgate_page, .nothing_more = {dhgate_data}, .links = dhgate_items};
