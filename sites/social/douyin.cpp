// Douyin shops: links shared from the app hold the item's title and main picture, and only the app shows the
// rest. For older links one interface tells everything about an item, and another one gives the pictures of
// its colours.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

constexpr char shared_pictures[] = "url_list";

void read_link(Item& item) {
  item.id = id_in_link(item.link, "?id=", "&id=");
  item.page = url_decode(piece(item.link, "goods_detail=", "&"));
}

Request item_request(Item& item) {
  if (item.id.empty() || !item.page.empty()) return {};
  return {.url = "https://" + item.host("interface", "ec.snssdk.com") +
                 "/product/fxgajaxstaticitem?id=" + item.id + "&b_type_new=0"};
}

void read_page(Item& item) {
  item.title = json_value(item.page, "name");
  if (item.title.empty()) item.title = before(json_value(item.page, "recommend_remark"), "】");
  if (!contains(item.page, shared_pictures)) return;
  item.title = json_value(item.page, "title");
  item.outcome.try_again = true;
  item.remark("抖音只在它的应用里显示其余内容。");
}

// The main picture of a shared link lies on several servers, so there is a second address for it.
std::vector<RemotePicture> main_pictures(Item& item) {
  auto found = pictures_at(json_items(json_value(item.page, "img_list")));
  const auto shared = json_items(json_value(item.page, shared_pictures));
  if (!shared.empty()) found.push_back({.url = shared.front(), .otherwise = shared.back()});
  return found;
}

// The interface for the stock gives the colours' keys and pictures. The item tells the name for each key.
std::vector<RemotePicture> sku_pictures(Item& item) {
  if (contains(item.page, shared_pictures)) return {};
  const Text& stock =
      item.ask("https://" + item.host("stock", "ec.snssdk.com") + "/product/getstock?id=" + item.id +
                   "&add_cart=0&origin_type=0&b_type_new=0",
               {"stock_num"});
  const Text server = "https://" + item.host("pictures", "p3.pstatp.com") + "/large/";
  std::vector<RemotePicture> colours;
  for (const auto& [key, picture] : json_members(json_value(stock, "pic_map")))
    if (!picture.empty())
      colours.push_back({server + picture, json_string_behind(item.page, "\"" + key + "\",\"name\":\"")});
  return colours;
}

}  // namespace

extern const Site download_douyin_item{
    .key = "douyin",
    .prepare = read_link,
    .page = {.request = item_request},
    .read_page = read_page,
    .folder = Folder::title,
    .main_pictures = main_pictures,
    .main = {.always_jpg = true},
    .sku_pictures = sku_pictures,
    .sku = {.always_jpg = true, .number = SkuRules::Number::front},
    .description = [](Item& item) { return json_value(item.page, "description"); },
};
