// Zhe800: a discount shop. Links of its mobile pages only tell the item's number.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

Request item_request(Item& item) {
  const Text id = id_in_link(item.link, "productId=");
  return {.url = id.empty() ? item.link : "https://" + item.host("item") + "/products/" + id,
          .is_page = true};
}

// Beside each thumbnail stands the same picture once more, 400 pixels wide.
std::vector<RemotePicture> main_pictures(Item& item) {
  auto list = pictures(replace(piece(item.page, "class='cur'", "</ul"), "\\", ""),
                       {.rewrites = {{".58x58", "", Case::any}}});
  std::erase_if(list, [](const RemotePicture& p) { return contains(p.url, ".400x.jpg", Case::any); });
  return list;
}

}  // namespace

extern const Site download_zhe800_item{
    .key = "zhe800",
    .page = {.request = item_request},
    .read_page =
        [](Item& item) {
          item.title = rewritten(piece(item.page, "<title>", "</"),
                                 {{" - 折800特卖商城"}, {"【价格 图片 折扣 怎么样】"}});
        },
    .folder = Folder::title,
    .placeholders = {"loading780.gif"},
    .main_pictures = main_pictures,
    .sku_pictures =
        [](Item& item) {
          return pictures(rewritten(piece(item.page, "color clear", "</ul>"), {{"\\"}, {"\""}}),
                          {.end = ")", .rewrites = {{".33x33"}}});
        },
    .sku = {.always_jpg = true},
    .description = [](Item& item) { return inside_div(item.page, "js_detail_div\">"); },
    .description_rules = {.rewrites = {{".750x"}}},
};
