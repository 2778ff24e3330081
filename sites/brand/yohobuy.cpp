// Yohobuy: the description waits in a template for scripts, with its line breaks as "\n".
#include "sites/common/site.h"

extern const Site download_yohobuy_product{
    .key = "yohobuy",
    .read_page =
        [](Item& item) {
          item.title = replace(piece(item.page, "'name': '", "',"), "/", "／");
          item.id = text_between_markers(item.page, "'spu_id': '", "',");
          item.article_number = item.item_code = text_between_markers(item.page, "'product_no':'", "'");
        },
    .beside_others = true,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "thumb-wrap\">", "</div>"),
                          {.each = "data-origin=\"//", .cut_at = {"?"}});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "colors", "</ul>"),
                          {.cut_at = {"?"},
                           .name = {.begin = "data-color=\"", .where = PictureCuts::Name::Where::before}});
        },
    .sku = {.limit_width = false, .always_jpg = true},
    .description =
        [](Item& item) {
          return replace(piece(item.page, "text/x-handlebars-template\">", "</script>"), "\\n", "\r\n");
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
