// Comix: the shop for everyone and the one for companies show the same goods on different pages.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

const std::vector<Rewrite> to_large{{"/img350/", "/img800/"}, {"/img100/", "/img800/"}};

void read_link(Item& item) {
  item.id = before(last_part(item.link), ".");
}

void read_page(Item& item) {
  item.title = replace(piece(item.page, "<title>", "</"), "/", "／");
  item.article_number = text_between_markers(item.page, "货号：", "</");
  item.item_code = text_between_markers(item.page, "商品编号：", "</");
}

}  // namespace

extern const Site download_comix_item{
    .key = "comix",
    .prepare = read_link,
    .read_page = read_page,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "listImg\">", "</ul>"),
                          {.each = "src_H=\"", .rewrites = to_large});
        },
    .description =
        [](Item& item) { return inside_div(item.page, "detail-con clearfix\" align=\"center\">"); },
    .description_rules = {.late_attribute = "data-url", .pages = DescriptionRules::Pages::picture_lines},
};

extern const Site download_comix_b2b_item{
    .key = "comix_b2b",
    .prepare = read_link,
    .read_page = read_page,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "procSmallListInner\">", "</div>"),
                          {.each = "max=\"", .rewrites = to_large});
        },
    .description =
        [](Item& item) {
          const Text end = "<div class=\"productDesc";
          return text_between_markers(item.page + end, " text-align: center\">", end);
        },
    .description_rules = {.late_attribute = "data-url", .pages = DescriptionRules::Pages::picture_lines},
};
