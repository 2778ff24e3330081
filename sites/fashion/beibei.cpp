// Beibei: a shop for children's things. Its items have no titles, only numbers.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_beibei_item{
    .key = "beibei",
    .prepare = [](Item& item) { item.id = before(last_part(item.link), ".htm"); },
    .folder_name = [](Item& item) { return "贝贝_" + item.id + "_Kolvane"; },
    .main_pictures =
        [](Item& item) { return pictures(piece(item.page, "view-ThumbList", "</ul>"), {.each = " big=\""}); },
    .description =
        [](Item& item) {
          const View begin = "<div class=\"content\">";
          return inside_div(from_last(item.page, begin), begin);
        },
    .description_rules = {.late_attribute = "data-src", .rewrites = {{"!detail.jpg"}}},
};
