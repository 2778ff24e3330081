// 17qcc: a clothing market that writes Chinese characters as numbers.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

Text decode_hex_entities(View text) {
  const Text decoded = decode_numeric_entities(text);
  return contains(decoded, "%u") ? script_unescape(decoded) : decoded;
}

const PictureCuts large_pictures{
    .each = "src=\"", .rewrites = {{"_80x80", "_800x800"}}, .cut_at = {"?"}, .name = {"<span>", "</span>"}};

}  // namespace

extern const Site download_17qcc_item{
    .key = "17qcc",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/item/"); },
    .read_page =
        [](Item& item) {
          const Text title = decode_hex_entities(piece(item.page, "<title>", "</"));
          item.title = rewritten(before(title, " - "), {{"/", "／"}, {"青创网"}});
          item.article_number = item.item_code = text_between_markers(item.page, "产品货号：", "</");
        },
    .placeholders = {"loading_s.gif"},
    .main_pictures =
        [](Item& item) { return pictures(piece(item.page, "thumb_box\">", "</ul>"), large_pictures); },
    .sku_pictures =
        [](Item& item) {
          auto colours = pictures(piece(item.page, "class=\"pro_color", "</ul>"), large_pictures);
          for (RemotePicture& colour : colours) colour.name = decode_hex_entities(colour.name);
          return colours;
        },
    .sku = {.limit_width = false},
    .description = [](Item& item) { return inside_div(from_last(item.page, "pro_img\">"), "pro_img\">"); },
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines, .own_schemes = true},
};
