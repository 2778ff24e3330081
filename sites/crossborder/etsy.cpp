// Etsy: only the pictures of a listing are worth saving.
#include <regex>

#include "sites/common/site.h"
#include "toolkit/links.h"

extern const Site download_etsy_listing{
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
          auto found = pictures(piece(item.page, "carousel-pane-list\"", "</ul>"),
                                {.each = "src=\"", .cut_at = {"?"}});
          for (RemotePicture& picture : found)  // il_75x75.1.jpg, il_794xN.1.jpg
            picture.url = std::regex_replace(picture.url, std::regex("il_\\d+x\\w+\\."), "il_fullxfull.");
          return found;
        },
};
