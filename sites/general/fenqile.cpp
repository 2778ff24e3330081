// Fenqile: two equal comments enclose the description, and colours are named in front of their pictures.
#include "sites/common/site.h"

extern const Site download_fenqile_item{
    .key = "fenqile",
    .read_page =
        [](Item& item) {
          item.title =
              rewritten(before(piece(item.page, "<title>", "</"), "_分期购物"), {{"/", "／"}, {"分期乐"}});
        },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          return pictures(text_between_markers(item.page, "thumb_list\">", "</ul>"), {.each = "src=\""});
        },
    .main = {.limit_width = false},
    .sku_pictures =
        [](Item& item) {
          return pictures(
              text_between_markers(item.page, "detail-sel-color", "</ul>"),
              {.each = "src=\"", .name = {"data-value=\"", "\"", PictureCuts::Name::Where::before}});
        },
    .sku = {.limit_width = false, .always_jpg = true},
    .description =
        [](Item& item) { return text_between_markers(item.page, "<!-- 商品详情 -->", "<!-- 商品详情 -->"); },
    .description_rules = {.own_schemes = true},
};
