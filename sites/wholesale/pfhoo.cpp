// Pfhoo: each colour's name stands behind its picture.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

// Finds title and article number on pages of more than one layout, by asking which mark is there
// before cutting. The id comes from the link, pictures and description from the page.
void read_page(Item& item) {
  const View heading = "detail-title\">";
  // The heading wins over <title>. Both end at the next "</", so one call serves the two.
  item.title = rewritten(piece(item.page, contains(item.page, heading) ? heading : "<title>", "</"),
                         {{"-批发户-PFHOO"}, {"-批发户"}});
  // Without 货号 the model number behind 型号 is taken as the article number.
  const View number = contains(item.page, "<li>货号：") ? "<li>货号：" : "<li>型号：";
  item.article_number = text_between_markers(item.page, number, "</");
}

}  // namespace

extern const Site download_pfhoo_item{
    .key = "pfhoo",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/s/", "/p/"); },
    .read_page = read_page,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "zoomlist-ul\">", "</ul>"), {.each = "zoomImage: '", .end = "'"});
        },
    .sku_pictures =
        [](Item& item) {
          // The part ends at the first <script> behind the colours, so later pictures of the page
          // don't count as colours.
          return pictures(piece(item.page, "detail-style\">", "<script>"),
                          {.each = "<img src=\"", .name = {"detail-style-size\">", "</"}});
        },
    .sku = {.limit_width = false, .always_jpg = true},
    .description = [](Item& item) { return inside_div(item.page, "basic-img\">"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
