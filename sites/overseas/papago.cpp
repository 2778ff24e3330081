// Papago: one page holds everything.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_papago_item{
    .key = "papago",
    .read_page =
        [](Item& item) {
          item.title = replace(piece(item.page, "<h2 class=\"title\">", "</"), "啪啪购", "");
        },
    .folder = Folder::title_in_names,
    .main_pictures =
        [](Item& item) {
          return pictures(
              piece(item.page, "detail-slider-list\">", "</ul>"),
              {.each = "src=\"", .rewrites = {{"-W400H400", "", Case::any}, {"_thumb", "", Case::any}}});
        },
    .description = [](Item& item) { return inside_div(item.page, "J_description_content\">"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
