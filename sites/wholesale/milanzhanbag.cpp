// Milanzhan: the page writes its attributes in single quotes. The item's id stands only in the page.
#include "sites/common/site.h"
#include "toolkit/html.h"

// Fills in title and id from the page, then cuts out the main pictures and the description by
// marks with single quotes.
extern const Site download_milanzhan_item{
    .key = "milanzhanbag",
    .read_page =
        [](Item& item) {
          // The product's name is preferred. The page's title serves only where that mark is
          // missing, and ends before the shop's name.
          item.title = contains(item.page, "productName='")
                           ? text_between_markers(item.page, "productName='", "'")
                           : text_between_markers(item.page, "<title>", " - 米兰站");
          item.title = replace(item.title, "/", "／");
          // The cut runs to the closing quote, so 123& has to lose its & to give 123.
          item.id = replace(text_between_markers(item.page, "jsp?id=", "\""), "&", "");
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "imgDivs'>", "</ul>"),
                          {.each = "href='//", .end = "'", .cut_at = {"!"}});
        },
    .description = [](Item& item) { return inside_div(item.page, "'richContent'>"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
