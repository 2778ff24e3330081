// Biyao: the page carries everything as JSON. The name of a size stands in front of its picture.
#include "sites/common/site.h"

extern const Site download_biyao_product{
    .key = "biyao",
    .read_page =
        [](Item& item) {
          item.title = replace(json_value(item.page, "longProductName"), "/", "／");
          item.id = json_value(item.page, "suId");
        },
    .beside_others = true,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "imgList\":[{", "}],"), {.each = "largeImg\":\""});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "sizeList\":{", "}],"),
                          {.name = {.begin = "des\":\"", .where = PictureCuts::Name::Where::before}});
        },
    .sku = {.limit_width = false, .always_jpg = true},
    .description = [](Item& item) { return json_value(item.page, "productDetail"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
