// JD auctions: the page names the product whose description an interface gives, as one JSON string.
#include "sites/common/site.h"

namespace {

Text description(Item& item) {
  double product = number(piece(item.page, "skuId: ", "\n"));
  if (product < 1) product = number(piece(item.page, "skuId\" value=\"", "\""));
  const Text& answer = item.ask("https://" + item.host("interface") +
                                    "/json/paimaiProduct/productDesciption?productId=" + number_text(product),
                                {any_html});
  return answer.starts_with('"') ? json_string(View(answer).substr(1)) : answer;
}

}  // namespace

extern const Site download_jd_auction_item{
    .key = "jd_auction",
    .read_page =
        [](Item& item) {
          item.title =
              rewritten(before(piece(item.page, "<title>", "</"), "－"), {{"/", "／"}, {"京东珍品拍卖"}});
          item.id = piece(item.page, "paimaiId\" value=\"", "\"");
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "spec-items", "</ul>"),
                          {.each = "src=\"//", .rewrites = {{"/n5/", "/n12/"}}, .cut_at = {"?"}});
        },
    .description = description,
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines},
};
