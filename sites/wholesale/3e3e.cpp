// 3e3e: only the page tells the product's id. The video is saved as number 0, before the pictures.
#include "sites/common/site.h"
#include "toolkit/html.h"

// Takes title and id from one reading of the page, then cuts the video, pictures and description
// out of the same text.
extern const Site download_3e3e_product{
    .key = "3e3e",
    .read_page =
        [](Item& item) {
          item.title = replace(piece(item.page, "ft-yahei\" title=\"", "\""), "/", "／");
          item.id = text_between_markers(item.page, "pid='", "'");
        },
    .beside_others = true,
    .main_videos =
        [](Item& item) {
          // The list has one entry whatever the page holds.
          return std::vector<Video>{{text_between_markers(item.page, "video-flv\" data-url=\"", "\""), "0"}};
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "thumblist\">", "</ul>"), {.each = "big=\"", .cut_at = {"?"}});
        },
    .description =
        [](Item& item) {
          // The page writes line breaks as a backslash and the letter n, two characters, which
          // become a real break here.
          return replace(inside_div(item.page, "product-details-content\">"), "\\n", "\r\n");
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
