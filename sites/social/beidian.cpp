// Beidian: one interface tells everything about an item, so its page isn't read.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

void read_page(Item& item) {
  item.title = rewritten(json_value(item.page, "title"), {{"/", "／"}, {"  ", " "}});
  const Text& html = item.value("html") = json_unescape(item.page);
  item.article_number = text_between_markers(html, "货号</td><td>", "</td>");
  item.item_code = text_between_markers(html, "商品条形码</td><td>", "</td>");
}

}  // namespace

extern const Site download_beidian_item{
    .key = "beidian",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "iid=", "i="); },
    .page = {.request =
                 [](Item& item) {
                   return Request{.url = "//" + item.host("interface", "api.beidian.com") +
                                         "/mroute.html?method=beidian.item.detail.get&iid=" + item.id};
                 }},
    .read_page = read_page,
    .beside_others = true,
    .main_pictures = [](Item& item) { return pictures(json_value(item.page, "detail_imgs")); },
    .description =
        [](Item& item) {
          return without_wrapper(
              text_between_markers(item.value("html"), "<div class=\"detail_empty\"></div>", "</section>"),
              "script");
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
