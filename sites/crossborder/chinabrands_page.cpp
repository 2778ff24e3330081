// Chinabrands: this file reads the pages of its products.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

extern const Site download_chinabrands_product_page{
    .key = "chinabrands_page",
    .prepare =
        [](Item& item) {
          item.id = id_in_link(item.link, "/product-", "/product/");
          if (item.id.empty()) item.id = id_in_link(item.link, "/product");
        },
    .read_page = [](Item& item) { item.title = replace(piece(item.page, "<title>", "</"), "/", "／"); },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "js_thumbNav\">", "\"goods-"), {.each = "data-big-url=\""});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(replace(piece(item.page, "js_colorList", "</ul>"), "\\", ""),
                          {.name = {.begin = "title=\"", .where = PictureCuts::Name::Where::before}});
        },
    .sku = {.limit_width = false},
    .description =
        [](Item& item) {
          return remove_parts(piece(item.page, "descripe-item on\">", "</section>"), "<link ", ">");
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
