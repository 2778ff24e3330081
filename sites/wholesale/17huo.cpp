// 17huo: the title stands in the sentence that the site writes about each item.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

std::vector<RemotePicture> main_pictures(Item& item) {
  const Text list = piece(item.page, "img_list\">", "</ul>");
  if (!contains(list, "url(")) return pictures(list, {.each = "lit_img\" src=\"", .cut_at = {"_80x80"}});
  return pictures(list, {.each = "url(", .end = ")", .rewrites = {{"\""}, {"'"}}, .cut_at = {"_80x80"}});
}

}  // namespace

extern const Site download_17huo_item{
    .key = "17huo",
    .prepare = [](Item& item) { item.id = before(last_part(item.link), ".htm"); },
    .read_page =
        [](Item& item) {
          item.page = replace(item.page, "\n", "");  // line breaks may stand inside the marks
          item.title = rewritten(piece(item.page, "一起火网提供", "一件代发，立即批发代理"),
                                 {{"/", "／"}, {"一起火"}});
          item.article_number = text_between_markers(item.page, "货号<span>", "</");
        },
    .main_pictures = main_pictures,
    .description = [](Item& item) { return inside_div(item.page, "product-detail-original\">"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
