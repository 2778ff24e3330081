// lv82: a clothing market whose descriptions never keep their links.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_lv82_item{
    .key = "lv82",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "goods-"); },
    .read_page =
        [](Item& item) {
          item.title = rewritten(piece(item.page, "<title>", "</"), {{"/", "／"}, {"名媛网"}});
          item.article_number = item.item_code =
              before(trim(piece(item.page, "商品货号：</strong>", "<")), " ");
        },
    .main_videos =
        [](Item& item) {
          return std::vector{Video{text_between_markers(item.page, "videourl=\"", "\""), item.id + "_A"}};
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "imglist\">", "</ul>"), {.each = "jhref=\"", .cut_at = {"?"}});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(piece(from_last(item.page, "颜色：</strong>"), "</strong>", "<strong>"),
                          {.each = " jhref=\"", .name = {"alt=\""}});
        },
    .sku = {.always_jpg = true},
    .description =
        [](Item& item) {
          return remove_description_links(piece(item.page, "<blockquote>", "</blockquote>"));
        },
};
