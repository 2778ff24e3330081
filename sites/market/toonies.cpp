// Toonies: a clothing market. The description is a text in a script.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_toonies_item{
    .key = "toonies",
    .prepare = [](Item& item) { item.id = last_part(item.link); },
    .read_page =
        [](Item& item) {
          item.title =
              rewritten(text_between_markers(item.page, "<title>", "</title>"), {{"托尼斯-"}, {"托尼斯"}});
          item.article_number = item.item_code = text_between_markers(item.page, "<li>编码 ：", "</");
        },
    .main_pictures =
        [](Item& item) {
          return pictures(json_unescape(text_between_markers(item.page, "breviary-view\">", "</ul>")),
                          {.each = " src=\"", .rewrites = {{"_800x800.jpg", "", Case::any}}});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(inside_div(item.page, "color-group\">"),
                          {.each = ":url(",
                           .end = ")",
                           .rewrites = {{"_500x500.jpg", "", Case::any}},
                           .name = {.begin = "title=\"", .where = PictureCuts::Name::Where::before}});
        },
    .description =
        [](Item& item) {
          return remove_attribute(json_unescape(text_between_markers(item.page, "oDetails = '", "';")),
                                  "title");
        },
};
