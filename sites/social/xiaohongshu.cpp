// Xiaohongshu's store: the page holds the goods as data.
#include "sites/common/site.h"

extern const Site download_xiaohongshu_goods{
    .key = "xiaohongshu",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/goods/"); },
    .page = {.marker = "splId"},
    .read_page =
        [](Item& item) {
          item.title = rewritten(json_value(item.page, "title"), {{"/", "／"}, {"小红书"}});
          item.article_number = item.item_code = na(item.id);
        },
    .main_videos =
        [](Item& item) {
          return std::vector{Video{json_value(item.page, "videoUrl"), "00"}};
        },
    .main_pictures =
        [](Item& item) { return pictures(item.page, {.each = "thumbnail\":\"", .cut_at = {"@"}}); },
    .sku_pictures =
        [](Item& item) {
          return pictures(json_value(item.page, "skuOptions"), {.each = "image\":\"", .cut_at = {"@"}});
        },
    .sku = {.limit_width = false, .keep_repeats = true},
    .description =
        [](Item& item) {
          return picture_lines(pictures(json_value(item.page, "imageDesc"), {.each = "link\":\""}));
        },
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines, .own_schemes = true},
};
