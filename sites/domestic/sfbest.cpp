// SF Best: the item page is asked for by the last two parts of the link.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_sfbest_item{
    .key = "sfbest",
    .prepare =
        [](Item& item) {
          const auto parts = split(before(item.link, "?"), "/");
          item.value("group") = parts.end()[-2];
          const Text& number = item.value("number") = before(parts.back(), ".");
          if (number.size() >= 3) item.id = number;
          const Text padded = "100000" + number;
          item.article_number = "NA" + padded.substr(padded.size() - 5);
          item.item_code = "无编码";
        },
    .page = {.request =
                 [](Item& item) {
                   return Request{.url = "http://" + item.host("item", "www.sfbest.com") + "/html/products/" +
                                         item.value("group") + "/" + item.value("number") + ".html"};
                 },
             .marker = "pic-items"},
    .read_page =
        [](Item& item) {
          item.title = piece(item.page, "p_name\": '", "',");
          if (item.title.empty()) item.title = piece(item.page, "<title>", "</title>");
        },
    .shortcut_name = [](Item& item) { return "优选ID：" + item.value("number"); },
    .mark_title = MarkTitle::none,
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
