// VVIC: a clothing market. The names of colours stand in the order of their pictures. Newer pages are empty
// until their scripts have asked for the item.
#include "sites/common/site.h"

namespace {

constexpr char older_pictures[] = "thumblist", filled_by_scripts[] = "></div>";

void read_page(Item& item) {
  if (!contains(item.page, older_pictures)) {
    const Address address =
        "//" + item.host("interface", "www.vvic.com") + "/apif/item/" + item.id + "/detail";
    item.page =
        json_value(item.ask({.url = address, .headers = {"Referer: " + item.link}}, {"\"imgs\""}), "data");
  }
  const Text title = before(piece(item.page, "<title>", "</"), " - ");
  item.title =
      rewritten(title.empty() ? json_value(item.page, "title") : title, {{"/", "／"}, {"真实档口一手货源"}});
  item.article_number = text_between_markers(item.page, "value ff-arial\">", "</");
  if (item.article_number.empty()) item.article_number = json_value(item.page, "art_no");
  item.item_code = item.article_number;
}

std::vector<RemotePicture> main_pictures(Item& item) {
  auto found = pictures(piece(item.page, older_pictures, "tb-pic-main"),
                        {.each = "src=\"//", .rewrites = {{"_60x60.jpg"}}, .cut_at = {"?"}});
  return found.empty() ? pictures(json_value(item.page, "imgs"), {.end = ",", .cut_at = {"?"}}) : found;
}

std::vector<RemotePicture> sku_pictures(Item& item) {
  auto colours = pictures(
      replace(piece(item.page, "color-choice", "</ul>"), "\\", ""),
      {.each = "src=\"", .rewrites = {{"_40x40.jpg"}, {"?x-oss-process=image/resize,mfit,h_40,w_40"}}});
  if (colours.empty()) colours = pictures_at(json_items(json_value(item.page, "color_pics")));
  Text told = text_between_markers(item.page, "_COLOR = '", "'");
  if (told.empty()) told = json_value(item.page, "color");
  const auto names = split(told, ",");
  // When names are missing, nobody knows which colour each of the others belongs to.
  if (contains(told, ",") && names.size() < colours.size()) return colours;
  for (std::size_t i = 0; i < std::min(names.size(), colours.size()); ++i) colours[i].name = names[i];
  return colours;
}

Text description(Item& item) {
  const Text html = piece(item.page, "descTemplate\">", "</script>");
  return html.empty() ? json_value(json_value(item.page, "item_desc"), "desc") : html;
}

}  // namespace

extern const Site download_vvic_item{
    .key = "vvic",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/item/"); },
    .page = {.marks = {older_pictures, filled_by_scripts}},
    .read_page = read_page,
    .main_videos =
        [](Item& item) {
          const Text older = text_between_markers(item.page, "_ITEMVIDEO = '", "'");
          return std::vector{Video{older.empty() ? json_value(item.page, "video_url") : older, "00"}};
        },
    .main_pictures = main_pictures,
    .sku_pictures = sku_pictures,
    .sku = {.limit_width = false},
    .description = description,
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines, .own_schemes = true},
};
