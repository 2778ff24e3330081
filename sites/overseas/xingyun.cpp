// Xingyun: colours stand in a list, or else only in the page's data.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

std::vector<RemotePicture> sku_pictures(Item& item) {
  const Text list = text_between_markers(item.page, "standard-box\">", "</ul>");
  const auto colours = pictures(list, {.each = "<img src=\"", .name = {.begin = "<i>", .end = "</i>"}});
  if (!colours.empty()) return colours;
  return pictures(item.page, {.each = "{\"pic\":\"",
                              .rewrites = {{"_400x400", "", Case::any}, {"_40x40", "", Case::any}},
                              .name = {.begin = "text\":\""}});
}

}  // namespace

extern const Site download_xingyun_item{
    .key = "xingyun",
    .read_page =
        [](Item& item) { item.title = replace(piece(item.page, "<title>", "</"), "行云全球汇 - ", ""); },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          return pictures(
              piece(item.page, "picBoxUl\">", "</ul>"),
              {.each = "src=\"", .rewrites = {{"_400_400", "", Case::any}, {"_thumb", "", Case::any}}});
        },
    .sku_pictures = sku_pictures,
    .sku = {.always_jpg = true},
    .description = [](Item& item) { return inside_div(item.page, "goodsDetailsContent\">"); },
};
