// Etsy: only the pictures of a listing are worth saving.
#include "sites/sites.h"
#include "toolkit/links.h"

const Site download_etsy_listing{
    .key = "etsy",
    .prepare =
        [](Item& item) {
          item.id = id_in_link(item.link, "/listing/");
          item.article_number = item.item_code = na(item.id, item.id.size());
        },
    .page = {.marker = "etsy"},
    .read_page =
        [](Item& item) {
          item.title = text_between_markers(item.page, "data-subject=\"", "\"");
          if (item.title.empty()) item.title = before(piece(item.page, "<title>", "</"), " | ");
          item.title = rewritten(item.title, {{"/", "／"}, {"Etsy", "", Case::any}});
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "carousel-pane-list\"", "</ul>"),
                          {.each = "src=\"", .rewrites = {{"75x75", "fullxfull"}}, .cut_at = {"?"}});
        },
};
