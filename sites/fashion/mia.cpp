// Mia: a shop for children's things. When several lists have the same mark, the last one counts.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_mia_item{
    .key = "mia",
    .read_page = [](Item& item) { item.title = replace(piece(item.page, "<title>", "</"), "-蜜芽", ""); },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          const View begin = "class=\"small\">";
          const Text page = replace(item.page, "big rel\">", begin, Case::any);
          return pictures(inside_div(from_last(page, begin), begin));
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(
              replace(piece(from_last(item.page, "color_list\">"), "color_list\">", "</dd>"), "\\", ""),
              {.name = {.begin = "alt=\"", .where = PictureCuts::Name::Where::before}});
        },
    .sku = {.always_jpg = true},
    .description = [](Item& item) { return inside_div(item.page, "alt=\"商品详情\"/></div>"); },
    .description_rules = {.late_attribute = "data-src"},
};
