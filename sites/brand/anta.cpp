// Anta: only the address of the mobile page tells the product's id.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_anta_product{
    .key = "anta",
    .read_page =
        [](Item& item) {
          item.title = replace(piece(item.page, "class=\"fl\">", "</"), "/", "／");
          item.id = text_between_markers(item.page, item.host("mobile", "m.anta.cn") + "/anta-", "-");
          item.article_number = item.item_code = text_between_markers(item.page, "id='sn'>", "</");
        },
    .beside_others = true,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "imageMenu\">", "</div>"), {.each = "bimg=\"", .cut_at = {"?"}});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "proColor", "</ul>"),
                          {.each = "src=\"",
                           .cut_at = {"?"},
                           .name = {.begin = "title=\"", .where = PictureCuts::Name::Where::before}});
        },
    .sku = {.limit_width = false, .always_jpg = true},
    .description = [](Item& item) { return replace(inside_div(item.page, "detail-box\">"), "\\n", "\r\n"); },
    .description_rules = {.late_attribute = "original", .rewrites = paragraphs_as_lines()},
};
