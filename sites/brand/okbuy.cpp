// Okbuy: older pages mark each main picture with a link of its own instead of a table.
#include "sites/common/site.h"

namespace {

const std::vector<Rewrite> to_large{{"nbn/s59_59_crop/"}, {"/nbn/s59_59"}};

Text title(View page) {
  const Text heading = piece(page, "prodConTopInTit\">", "</div>");
  return replace(before(split("\">" + heading, "\">").back(), "<"), " - 好乐买", "");
}

std::vector<RemotePicture> main_pictures(Item& item) {
  Text gallery = piece(item.page, "class=\"multi_view\">", "</table>");
  if (gallery.empty())
    for (const Text& link : entries(item.page, "zoomPicFlag", "</a>")) gallery += link;
  return pictures(gallery, {.each = "href=\"", .rewrites = to_large});
}

}  // namespace

extern const Site download_okbuy_item{
    .key = "okbuy",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "detail/"); },
    .read_page = [](Item& item) { item.title = title(item.page); },
    .main_pictures = main_pictures,
    .sku_pictures =
        [](Item& item) {
          return pictures(text_between_markers(item.page, "prodColorImg", "</p>"),
                          {.each = "src=\"", .rewrites = to_large, .name = {.begin = "alt=\""}});
        },
    .sku = {.limit_width = false, .always_jpg = true},
    .description =
        [](Item& item) {
          const Text html = piece(item.page, "<!--商品展示start-->", "<!--");
          return html.empty() ? item.page : html;
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
