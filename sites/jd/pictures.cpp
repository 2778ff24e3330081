// The gallery of an item stands in a page of its own, so each colour, being an item, has one, too.
#include "sites/jd/jd.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

// Names that shops give the choice that shows pictures, the most usual one first.
constexpr View choice_names[] = {"颜色",     "选择材质", "规格", "类型",    "选择产品",
                                 "选择容量", "口味",     "段位", "选择型号"};

// Turns the addresses into those under which JD's servers give the whole pictures. Records show the usual
// addresses.
std::vector<RemotePicture> originals(std::vector<RemotePicture> pictures) {
  for (RemotePicture& picture : pictures) {
    picture.record_url = rewritten(picture.url, {{"/n5/", "/n0/"}, {"/n9/", "/n0/"}});
    picture.url = replace(picture.record_url, "/n0/", "/popWaterMark/");
    picture.otherwise = picture.record_url;
  }
  return pictures;
}

Address item_site(const Item& item) {
  return "http://" + item.host("item", "item.jd.com");
}

// The page with an item's large pictures. Some visitors get the item's own page instead, which also shows
// other pictures, so it doesn't count.
std::vector<RemotePicture> large_pictures(Item& item, const Text& id) {
  const Text& page = jd_ask(
      item, "large pictures",
      {.url = item_site(item) + "/bigimage.aspx?id=" + id, .cookies = "shshshfpa=" + jd_visitor_number(item)},
      {"//img1"}, Lacking::is_fine);
  if (contains(page, "pageConfig")) return {};
  auto found = pictures(page, {.each = ":\"//"});
  std::erase_if(found, [](const RemotePicture& picture) { return !contains(picture.url, "//img1"); });
  return originals(std::move(found));
}

// The pictures that the item's page lists. They are taken when the large ones don't come.
std::vector<RemotePicture> listed_pictures(const Item& item, View item_page) {
  std::vector<RemotePicture> found;
  for (const Text& path : json_items(piece(item_page, "imageList:", "]") + "]"))
    found.push_back({jd_picture(item, path)});
  return originals(std::move(found));
}

Text choice_name(View choice) {
  return rewritten(piece(choice, ">", "</div"), {{"：", ""}, {" "}, {"\t"}, {"\r"}, {"\n"}});
}

// The choice that shows pictures: the last one with the most usual name, or else the first one.
Text choice_with_pictures(View page) {
  const std::size_t begin = find(page, "choose-attrs");
  std::vector<Text> choices = entries(page.substr(begin == View::npos ? 0 : begin), "class=\"dt", "");
  std::erase_if(choices,
                [](const Text& choice) { return !contains(inside_div(choice, "class=\"dd"), "//img"); });
  if (choices.empty()) return {};
  const Text* chosen = nullptr;
  for (const View name : choice_names) {
    for (const Text& choice : choices)
      if (choice_name(choice).ends_with(name)) chosen = &choice;
    if (chosen) break;
  }
  return inside_div(chosen ? *chosen : choices.front(), "class=\"dd");
}

// The number of the item that a colour is. A link tells it, or an attribute.
Text item_of_colour(View colour) {
  const Text link = text_between_markers(colour, "//item.jd.", ".html");
  return link.empty() ? text_between_markers(colour, "data-sku=\"", "\"") : Text(last_part(link));
}

}  // namespace

Text jd_picture(const Item& item, View path) {
  return "//" + item.host("pictures", "img10.360buyimg.com") + "/n0/" + Text(path);
}

std::vector<RemotePicture> jd_main_pictures(Item& item) {
  if (item.id.empty()) return {};
  std::vector<RemotePicture> found;
  if (!jd_page_is_shell(item)) found = large_pictures(item, item.id);
  if (found.empty()) found = listed_pictures(item, item.page);
  return found.empty() ? originals(jd_phone_gallery(item, item.id)) : found;
}

std::vector<RemotePicture> jd_sku_pictures(Item& item) {
  if (jd_page_is_shell(item)) return originals(jd_phone_colours(item));
  constexpr View mark = "//img";
  const Text choice = rewritten(choice_with_pictures(item.page),
                                {{"alt=", "title=", Case::any}, {"data-value=", "title=", Case::any}});
  auto colours =
      pictures(choice, {.each = Text(mark),
                        .prefix = Text(mark),
                        .rewrites = {{"s38x38_jfs", "jfs"},
                                     {"s40x40_jfs", "s800x800_jfs"},
                                     {"s60x76_jfs", "jfs"},
                                     {"!cc_60x76.jpg"}},
                        .name = {.begin = "title=\"", .where = PictureCuts::Name::Where::nearest}});
  const std::vector<Text> in_front = split(choice, mark);
  for (std::size_t i = 0; i < colours.size(); ++i) colours[i].page = item_of_colour(in_front[i]);
  return originals(std::move(colours));
}

std::vector<RemotePicture> jd_colour_gallery(Item& item, const RemotePicture& colour) {
  if (item.settings().store.records.no_linked_colours) return {};
  std::vector<RemotePicture> found;
  if (!jd_page_is_shell(item)) found = large_pictures(item, colour.page);
  return found.empty() ? originals(jd_phone_gallery(item, colour.page)) : found;
}
