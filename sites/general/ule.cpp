// Ule: the item page only names the address of its description. Colours have no names.
#include "sites/common/site.h"
#include "toolkit/links.h"

extern const Site download_ule_item{
    .key = "ule",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "goods/", "/item/"); },
    .read_page = [](Item& item) { item.title = before(piece(item.page, "<title>", "</"), "-邮乐网"); },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "lh\">", "</ul>"), {.each = "src=\"", .rewrites = {{"_m.", "."}}});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(replace(piece(item.page, "var skuMap =", "</script>"), "\\", ""),
                          {.each = "colorImg\":\""});
        },
    .sku = {.limit_width = false},
    .description =
        [](Item& item) {
          const Text address = piece(item.page, "listDesc = '商品描述:", "'");
          if (address.empty()) return Text{};
          const Text page = item.ask(address, {"ule", "<img"});
          const Text body = piece(page, "<body>", "</body>");
          return body.empty() ? page : body;
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
