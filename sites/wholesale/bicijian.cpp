// Bicijian: the description stands in an HTML comment, and a colour's name in front of its picture.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

// Main pictures and colours share these rules, so both lose their size: a_60.jpg becomes a.jpg,
// and ?product-60 is dropped.
const std::vector<Rewrite> to_large{{"_60.", "."}, {"?product-60"}};

}  // namespace

extern const Site download_bicijian_item{
    .key = "bicijian",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "id/"); },
    .read_page =
        [](Item& item) {
          // The form with spaces needs a rule of its own, because "-彼此间" doesn't match where a
          // space stands behind the hyphen.
          item.title =
              rewritten(piece(item.page, "<title>", "</"), {{"彼此间-"}, {"-彼此间"}, {" - 彼此间"}});
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "imageMenu\">", "</ul>"), {.rewrites = to_large});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "颜色：</dt>", "</ul>"),
                          {.rewrites = to_large,
                           .name = {.begin = "title=\"", .where = PictureCuts::Name::Where::before}});
        },
    .sku = {.limit_width = false, .always_jpg = true},
    .description =
        [](Item& item) {
          // The end mark includes the end of the HTML comment. With "</div>" alone, the first
          // inner div that closes would cut the description short.
          return text_between_markers(item.page, "<!--<div class=\"default\">", "</div>-->");
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
