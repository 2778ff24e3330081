// 17zwd: a clothing market. The colours stand in the page's item data, behind the numbers of their values.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

// The colour in a list of properties: "1:2:颜色分类:黑色;1:3:尺码:S" is 黑色.
Text colour_in(View properties) {
  const std::vector<Text> parts = split(before(properties, ";"), ":");
  return parts.empty() ? Text{} : parts.back();
}

}  // namespace

extern const Site download_17zwd_item{
    .key = "17zwd",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/gid/", "GID="); },
    .read_page =
        [](Item& item) {
          item.title = replace(piece(item.page, "\"p-title\">", "</"), "一起做网店", "");
          item.article_number = item.item_code = text_between_markers(item.page, "货号", "，");
        },
    .main_pictures =
        [](Item& item) {
          return pictures(inside_div(item.page, "item-small-img-containre"),
                          {.each = "src=\"", .rewrites = {{"_50x50.jpg", "", Case::any}}});
        },
    .sku_pictures =
        [](Item& item) {
          auto colours = pictures(json_value(item.page, "sku"),
                                  {.each = "img_url\":\"", .name = {"properties_name\":\""}});
          for (RemotePicture& colour : colours) colour.name = colour_in(colour.name);
          return colours;
        },
    .sku = {.always_jpg = true},
    .description =
        [](Item& item) {
          return before(inside_div(item.page, "\"details-right-allTB-image-container\">"), "<!--");
        },
};
