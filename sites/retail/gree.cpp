// Gree: each picture of the description stands in a table cell and waits for a script.
#include "sites/common/site.h"

namespace {

Text description(Item& item) {
  std::vector<RemotePicture> found;
  for (const Text& cell : entries(item.page, "id=\"errImgD", "</td>"))
    found.push_back({text_between_markers(cell, "data-original=\"", "\"")});
  return picture_lines(found);
}

}  // namespace

extern const Site download_gree_mall_item{
    .key = "gree",
    .prepare =
        [](Item& item) {
          item.id = before(split(before(item.link, "?"), "/").back(), ".");
          item.article_number = item.item_code = na(item.id);
        },
    .read_page =
        [](Item& item) {
          item.title = replace(before(piece(item.page, "<title>", "</title>"), " | "), "/", "／");
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "spec-list\">", "</ul>"), {.each = "largeimage: '", .end = "'"});
        },
    .description = description,
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines},
};
