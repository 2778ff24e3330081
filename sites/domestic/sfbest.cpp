// SF Best: the number in an item's link also names the shortcut and makes the article number.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_sfbest_item{
    .key = "sfbest",
    .prepare =
        [](Item& item) {
          const Text& number = item.value("number") = before(last_part(item.link), ".");
          if (number.size() >= 3) item.id = number;
          const Text padded = "100000" + number;
          item.article_number = "NA" + padded.substr(padded.size() - 5);
          item.item_code = "无编码";
        },
    .read_page =
        [](Item& item) {
          item.title = piece(item.page, "p_name\": '", "',");
          if (item.title.empty()) item.title = piece(item.page, "<title>", "</title>");
        },
    .shortcut_name = [](Item& item) { return "优选ID：" + item.value("number"); },
    .placeholders = {"/1.gif"},
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "pic-items", "</ul>"),
                          {.each = "src=\"", .rewrites = {{"thumb", "original"}}});
        },
    .main = {.keep_repeats = true},
    .description = [](Item& item) { return inside_div(item.page, ".gif\"></h2>"); },
    .description_rules = {.own_schemes = true},
    .records = Records::item,
};
