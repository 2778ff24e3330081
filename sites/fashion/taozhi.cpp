// Taozhi: items have serial numbers, but no titles. Pictures from other servers in the list show no goods.
#include "sites/common/site.h"

extern const Site download_taozhi_item{
    .key = "taozhi",
    .read_page =
        [](Item& item) {
          item.id = piece(item.page, "id=\"goodsSn\" value=\"", "\"");
          if (item.id.empty()) item.id = last_part(item.link);
        },
    .folder_name = [](Item& item) { return "淘知_" + item.id + "_Kolvane"; },
    .shortcut_name = [](Item& item) { return "淘知ID：" + item.id; },
    .main_pictures =
        [](Item& item) {
          auto list = pictures(piece(item.page, "gallery_list_bd clearfix", "</ul>"));
          std::erase_if(list, [](const RemotePicture& picture) { return !contains(picture.url, "/src/"); });
          return list;
        },
    .description = [](Item& item) { return piece(item.page, "<!--商品详情-->", "<!--商品详情 end-->"); },
    .description_rules = {.late_attribute = "srcImageUrl"},
};
