// Haier's mall: the description stands in the page as text, in one or two boxes. It has no colour pictures.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_haier_mall_item{
    .key = "haier_mall",
    .read_page = [](Item& item) { item.title = piece(item.page, "<title>", "</title"); },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "<ul class=\"ul-gallery-thumb\">", "</ul>"), {.each = " href=\""});
        },
    .description =
        [](Item& item) {
          auto boxes = inside_each(item.page, "<div class=\"goodsIntroBox\">");
          boxes.resize(2);
          return rewritten(boxes[0] + boxes[1], {{"&lt;", "<"}, {"&quot;", "\""}, {"&gt;", ">"}});
        },
};
