// 360haoyao: the description waits in a script that the browser doesn't run.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

extern const Site download_360haoyao_item{
    .key = "360haoyao",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/item/"); },
    .read_page =
        [](Item& item) {
          item.title =
              rewritten(piece(item.page, "<title>", "</"), {{"/", "／"}, {"价格_说明书_效果_360好药"}});
        },
    .main_pictures =
        [](Item& item) {
          return pictures(text_between_markers(item.page, "\"thumblist", "</ul>"),
                          {.each = "smallimage:'", .end = "'", .without_size = true});
        },
    .description =
        [](Item& item) {
          return without_wrapper(piece(item.page, "<!--商品详细start-->", "<!--资质证明end-->"), "script");
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
