// VVIC: a clothing market. Colour names stand in a script, in the order of the colour pictures.
#include "sites/common/site.h"

extern const Site download_vvic_item{
    .key = "vvic",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/item/"); },
    .page = {.marker = "搜款"},
    .read_page =
        [](Item& item) {
          item.title = rewritten(before(piece(item.page, "<title>", "</"), " - "),
                                 {{"/", "／"}, {"真实档口一手货源"}});
          item.article_number = item.item_code = text_between_markers(item.page, "value ff-arial\">", "</");
        },
    .main_videos =
        [](Item& item) {
          return std::vector{Video{text_between_markers(item.page, "_ITEMVIDEO = '", "'"), "00"}};
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "thumblist", "tb-pic-main"),
                          {.each = "src=\"//", .rewrites = {{"_60x60.jpg"}}, .cut_at = {"?"}});
        },
    .sku_pictures =
        [](Item& item) {
          auto colours =
              pictures(replace(piece(item.page, "color-choice", "</ul>"), "\\", ""),
                       {.each = "src=\"",
                        .rewrites = {{"_40x40.jpg"}, {"?x-oss-process=image/resize,mfit,h_40,w_40"}}});
          const Text told = text_between_markers(item.page, "_COLOR = '", "'");
          const auto names = split(told, ",");
          if (contains(told, ",") && names.size() < colours.size()) return colours;  // whose is whose?
          for (std::size_t i = 0; i < std::min(names.size(), colours.size()); ++i) colours[i].name = names[i];
          return colours;
        },
    .sku = {.limit_width = false},
    .description = [](Item& item) { return piece(item.page, "descTemplate\">", "</script>"); },
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines, .own_schemes = true},
};
