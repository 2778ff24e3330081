// Nahuo: the picture server adds sizes behind "!".
#include "sites/common/site.h"

// Takes title, id and article number from the page, and cuts the size marks off the picture
// addresses.
extern const Site download_nahuo_product{
    .key = "nahuo",
    .read_page =
        [](Item& item) {
          item.title = replace(before(piece(item.page, "<title>", "</"), " - "), "/", "／");
          item.id = text_between_markers(item.page, "new Detail('", "'");
          item.article_number = text_between_markers(item.page, "货号：", "，");
        },
    .main_pictures =
        [](Item& item) {
          // Main pictures are cut only at "!thum.", so another "!" in an address stays. The
          // description's rule cuts at every "!".
          return pictures(piece(item.page, "sm-img-gallery", "</div>"),
                          {.each = "data-zoom-image=\"", .cut_at = {"!thum."}});
        },
    .description = [](Item& item) { return piece(item.page, "sm-item-content\">", "<!--实时订单 tab-->"); },
    .description_rules = {.rewrites = paragraphs_as_lines(), .cut_at = {"!"}},
};
