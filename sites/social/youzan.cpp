// Youzan: shops in WeChat. The description may lie in a script until the page shows it.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_youzan_goods{
    .key = "youzan",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "?alias=", "&alias="); },
    .page = {.marker = "有赞"},
    .read_page =
        [](Item& item) {
          item.title = rewritten(piece(item.page, "goods-title\">", "</"), {{"/", "／"}, {"  ", " "}});
        },
    .beside_others = true,
    .mark_title = MarkTitle::own_or_id,
    .main_pictures =
        [](Item& item) {
          return pictures(inside_div(item.page, "swiper-pagination-list"),
                          {.each = "src=\"", .rewrites = {{"!100x100.jpg", "", Case::any}}});
        },
    .description =
        [](Item& item) {
          return replace(without_wrapper(inside_div(item.page, "rich-text\">"), "script"), "!730x0.jpg", "",
                         Case::any);
        },
    .description_rules = {.late_attribute = "data-origin-src", .rewrites = paragraphs_as_lines()},
};
