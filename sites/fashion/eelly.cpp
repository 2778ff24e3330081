// Eelly: a clothing market. The page shows its large pictures behind small ones.
#include "sites/common/site.h"

extern const Site download_eelly_item{
    .key = "eelly",
    .prepare =
        [](Item& item) {
          item.id = contains(item.link, ".html") ? before(last_part(item.link), ".html")
                                                 : id_in_link(item.link, "&id=");
        },
    .read_page =
        [](Item& item) {
          item.title = rewritten(before(piece(item.page, "<title>", "</"), "_"), {{"/", "／"}, {"衣联网"}});
          item.article_number = text_between_markers(item.page, "货号：</label><div>", "</");
          item.item_code = item.id;
        },
    .main_pictures = [](Item& item) { return pictures(item.page, {.each = "bimg=\""}); },
    .description =
        [](Item& item) {
          return piece(item.page, "<div id=\"_em_b\" class=\"f-style\">", "<div id=\"main_rdiv");
        },
    .description_rules = {.rewrites = {{"</div></div></div></div>", "</div></div></div>"}},
                          .size_filter_alone = true},
};
