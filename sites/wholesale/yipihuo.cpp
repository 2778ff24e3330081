// Yipihuo: the description waits in a script that the browser doesn't run.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

// Reads the id from the link and two labelled numbers from the page, and unwraps the description
// from its script.
extern const Site download_yipihuo_item{
    .key = "yipihuo",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "product-"); },
    .read_page =
        [](Item& item) {
          item.title = rewritten(piece(item.page, "<title>", "</"), {{"/", "／"}, {"批发网"}, {"易批发"}});
          // The label and its closing span form the mark, so 货号 is found as "货号：</span>". Tags
          // inside the value are stripped.
          const auto property = [&](View name) {
            return strip_html_to_text(text_between_markers(item.page, Text(name) + "：</span>", "</"));
          };
          item.article_number = property("货号");
          item.item_code = property("商品编号");
        },
    .main_pictures =
        [](Item& item) { return pictures(item.page, {.each = "c_src=\"", .without_size = true}); },
    .description =
        [](Item& item) {
          // The added <script> is an end mark for a description that no other script follows.
          // Without it the cut would find no end there.
          const Text html = text_between_markers(item.page + "<script>", "tab=\"商品详情\">", "<script>");
          return without_wrapper(html, "script");
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
