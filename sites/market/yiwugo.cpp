// Yiwugo: the market of Yiwu. It tells no article numbers, so the item's own number stands for one.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_yiwugo_item{
    .key = "yiwugo",
    .prepare = [](Item& item) { item.id = before(last_part(item.link), "."); },
    .read_page =
        [](Item& item) {
          item.title =
              rewritten(text_between_markers(item.page, "<title>", "</title>"), {{"_义乌购"}, {"义乌购"}});
          item.article_number = item.item_code = "NA" + item.id;
        },
    .main_pictures =
        [](Item& item) {
          return pictures(json_unescape(inside_div(item.page, "view_img_bord center\">")),
                          {.each = " ytimg=\""});
        },
    .description = [](Item& item) { return inside_div(item.page, "pro_info_text\">"); },
};
