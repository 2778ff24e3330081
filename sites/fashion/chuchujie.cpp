// Chuchujie: links of its mobile pages only tell the item's number.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

constexpr View item_path = "/index.php?s=/WebProduct/product_detail/product_id/";

}  // namespace

extern const Site download_chuchujie_item{
    .key = "chuchujie",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "product_id/", "id="); },
    .page = {.request =
                 [](Item& item) {
                   const bool web_page = contains(item.link, item_path);
                   const Text host = item.host("item", "wx.chuchujie.com");
                   return Request{.url = web_page ? item.link : "//" + host + Text(item_path) + item.id,
                                  .is_page = true};
                 }},
    .read_page = [](Item& item) { item.title = replace(piece(item.page, "<h2>", "</"), "楚楚街", ""); },
    .main_pictures =
        [](Item& item) {
          return pictures(text_between_markers(item.page, "boximg\">", "</label>"), {.each = "src=\"//"});
        },
    .description = [](Item& item) { return inside_div(item.page, "<div class=\"s_two\">"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
