// Daling: one page holds everything; style pictures carry their names.
#include "sites/common/site.h"

extern const Site download_daling_item{
    .key = "daling",
    .prepare = [](Item& item) { item.id = piece(item.link, "data-gid=", "\""); },
    .read_page =
        [](Item& item) {
          item.title = replace(before(piece(item.page, "<title>", "</"), "-达令"), "/", "／");
        },
    .main_pictures = [](Item& item) { return pictures(piece(item.page, "da-detail", "\">")); },
    .sku_pictures =
        [](Item& item) {
          return pictures(replace(piece(item.page, "<dt>款式</dt>", "</ul>"), "\\", ""),
                          {.name = {.begin = "title=\""}});
        },
    .sku = {.limit_width = false},
    .description = [](Item& item) { return piece(item.page, "<!--商品展示-->", "<!--用户评论-->"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
