// Meilishuo: the folder is named by the item's number, and a record tells where each picture came from.
#include "sites/common/site.h"

namespace {

const PictureCuts large_pictures{.each = "bsrc=\"", .without_size = true};

}  // namespace

extern const Site download_meilishuo_item{
    .key = "meilishuo",
    .prepare = [](Item& item) { item.id = last_part(item.link); },
    .read_page = [](Item& item) { item.title = text_between_markers(item.page, "<title>", "</title>"); },
    .folder_name = [](Item& item) { return "美丽说_" + item.id + "_Kolvane"; },
    .shortcut_name = [](Item& item) { return "美丽说ID：" + item.id; },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "分享 </a>", "icon-competitive"), large_pictures);
        },
    .sku_pictures =
        [](Item& item) { return pictures(piece(item.page, "id=\"colorList", "</ul>"), large_pictures); },
    .sku = {.always_jpg = true},
    .description =
        [](Item& item) {
          return piece(item.page, "<span>商品细节</span></h2>", "<a href=\"#\" id=\"item-check-more");
        },
    .description_rules = {.late_attribute = "asrc", .rewrites = {{"<span", "<img", Case::any}}},
    .records = Records::item,
};
