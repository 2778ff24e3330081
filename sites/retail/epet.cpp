// Epet: pictures wait for scripts in attributes of their own, and colours are numbered.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_epet_item{
    .key = "epet",
    .prepare =
        [](Item& item) {
          item.id = id_in_link(item.link, "epet.com/");
          item.article_number = item.item_code = na(item.id, 5);
        },
    .read_page =
        [](Item& item) {
          item.title =
              rewritten(before(piece(item.page, "<title>", "</"), "_【"), {{"/", "／"}, {"E宠商城"}});
        },
    .main_videos =
        [](Item& item) {
          return std::vector<Video>{{text_between_markers(item.page, "_ITEMVIDEO = '", "'"), item.id + "_A"}};
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "oborder\"", "</ul>"),
                          {.each = "smallImage: '", .end = "'", .cut_at = {"@"}});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "fmimg\">", "</div>"),
                          {.each = "src0=\"",
                           .cut_at = {"@"},
                           .name = {.begin = "title=\"", .where = PictureCuts::Name::Where::before}});
        },
    .sku = {.limit_width = false, .number = SkuRules::Number::front},
    .description = [](Item& item) { return remove_description_links(inside_div(item.page, "imgdetail\">")); },
    .description_rules = {.late_attribute = "src0", .pages = DescriptionRules::Pages::picture_lines},
};
