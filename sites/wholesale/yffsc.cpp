// Yffsc: the main pictures stand in the data of a script.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

// Takes the id from the link, title and description from the HTML, and the main pictures from the
// script's list.
extern const Site download_yffsc_item{
    .key = "yffsc",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "shop/item-"); },
    .read_page =
        [](Item& item) {
          item.title = rewritten(piece(item.page, "<title>", "</"), {{"/", "／"}, {"意法网"}});
        },
    .main_pictures =
        [](Item& item) {
          // The search stays inside the script's list, which ends at "});". There a_60.jpg becomes
          // a.jpg.
          return pictures(piece(item.page, "items:", "});"),
                          {.each = "levelB : '", .end = "'", .rewrites = {{"_60.", "."}}});
        },
    .description = [](Item& item) { return inside_div(item.page, "ncs-goods-info-content\">"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
