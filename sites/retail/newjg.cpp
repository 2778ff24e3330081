// Newjg: the description is the first tab behind the tab bar.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

extern const Site download_newjg_item{
    .key = "newjg",
    .prepare =
        [](Item& item) {
          item.id = id_in_link(item.link, "product_id=");
          item.article_number = item.item_code = na(item.id);
        },
    .read_page = [](Item& item) { item.title = replace(piece(item.page, "<h2>", "</h2>"), "/", "／"); },
    .main_pictures =
        [](Item& item) {
          return pictures(json_unescape(piece(item.page, "product-img\">", "</div>")), {.each = " src=\""});
        },
    .description =
        [](Item& item) { return inside_div(piece(item.page, ">商品评价</li>", "</body>"), "<div>"); },
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines},
};
