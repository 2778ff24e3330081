// 365autogo: titles of parts repeat, so the product code belongs to them.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

extern const Site download_365autogo_product{
    .key = "365autogo",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "product/"); },
    .read_page =
        [](Item& item) {
          const Text code = json_value(item.page, "productCode");
          const Text title = rewritten(piece(item.page, "<title>", "</"), {{"/", "／"}, {"_随车行"}});
          if (!title.empty()) item.title = trim(title) + " " + code;
          item.article_number = strip_html_to_text(json_value(item.page, "partsCode"));
          item.item_code = strip_html_to_text(code);
        },
    .beside_others = true,
    .placeholders = {"/111_222_"},
    .main_pictures =
        [](Item& item) { return pictures(item.page, {.each = "largePic\":\"", .without_size = true}); },
    .description =
        [](Item& item) {
          return without_wrapper(piece(item.page, "<!-- 商品（商家）详情描述 -->", "</script>"), "script");
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
