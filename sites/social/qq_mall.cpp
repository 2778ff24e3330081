// The mall for QQ members: an interface tells everything about an item, so its page isn't read.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

Request item_request(Item& item) {
  if (number(item.id) <= 0) return {};
  return {
      .url = "https://" + item.host("interface", "uapi.vip.qq.com") + "/Api/api.product.getV3",
      .post = true,
      .body = "product=" + item.id +
              "&speedLimit=1&utype=0&adtag=share&adtag2=search_zd&scence=detail"};  // the mall writes it so
}

std::vector<RemotePicture> sku_pictures(Item& item) {
  std::vector<RemotePicture> colours;
  for (const Text& sku : json_items(json_value(item.page, "sku_list")))
    colours.push_back({json_value(sku, "goods_img"), json_value(sku, "sku_name")});
  return colours;
}

Text description(Item& item) {
  Text html;
  for (const Text& address : json_items(json_value(item.page, "spu_desc2")))
    html += picture_lines({{address}});
  return html;
}

}  // namespace

extern const Site download_qq_mall_item{
    .key = "qq_mall",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "product=", "product/"); },
    .page = {.request = item_request},
    .read_page =
        [](Item& item) {
          item.title = json_value(item.page, "spu_name");
          item.article_number = item.item_code = na(item.id);
        },
    .main_pictures =
        [](Item& item) {
          return pictures(json_value(item.page, "spu_imgs"), {.each = "\"img_original\":\""});
        },
    .sku_pictures = sku_pictures,
    .sku = {.always_jpg = true},
    .description = description,
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines},
};
