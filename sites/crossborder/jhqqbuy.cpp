// Jhqqbuy: the last of several texts is the description.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

extern const Site download_jhqqbuy_item{
    .key = "jhqqbuy",
    .prepare = [](Item& item) { item.id = before(last_part(item.link), "."); },
    .read_page = [](Item& item) { item.title = replace(piece(item.page, "<h2>", "</"), "佳惠全球购", ""); },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "s_img_bxslider\">", "</ul>"),
                          {.each = "data-bigimg=\"", .cut_at = {"@"}});
        },
    .description =
        [](Item& item) {
          const View block = "<div class=\"fulltext\">";
          const std::size_t last = find_last(item.page, block);
          return last == View::npos ? Text{} : inside_div(View(item.page).substr(last), block);
        },
    .description_rules = {.rewrites = paragraphs_as_lines(), .cut_at = {"@!w640"}},
};
