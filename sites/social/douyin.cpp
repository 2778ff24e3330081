// Douyin shops: one interface tells all about an item, another one the pictures of its colours. Its page
// stays unread.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

Request item_request(Item& item) {
  if (item.id.empty()) return {};
  return {.url = "https://" + item.host("interface", "ec.snssdk.com") +
                 "/product/fxgajaxstaticitem?id=" + item.id + "&b_type_new=0"};
}

// The stock has only keys and pictures; the item tells what each key is called.
std::vector<RemotePicture> sku_pictures(Item& item) {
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
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "?id=", "&id="); },
    .page = {.request = item_request, .marker = "description"},
    .read_page =
        [](Item& item) {
          item.title = json_value(item.page, "name");
          if (item.title.empty()) item.title = before(json_value(item.page, "recommend_remark"), "】");
        },
    .folder = Folder::title,
    .main_pictures = [](Item& item) { return pictures_at(json_items(json_value(item.page, "img_list"))); },
    .main = {.always_jpg = true},
    .sku_pictures = sku_pictures,
    .sku = {.always_jpg = true, .number = SkuRules::Number::front},
    .description = [](Item& item) { return json_value(item.page, "description"); },
};
