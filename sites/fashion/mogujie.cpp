// Mogujie: scripts build the page, so only the browser gets it. An interface gives the description.
#include <set>

#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

Text colours_in(View page) {
  return piece(page, "J_GoodsSku", "</ol>");
}

// The number in a colour's name counts pictures, not places in the list, because two sizes of a colour share
// one picture.
std::vector<RemotePicture> sku_pictures(Item& item) {
  std::vector<RemotePicture> colours = pictures(
      replace(colours_in(item.page), "\\", ""),
      {.each = "data-src=\"", .name = {.begin = "<li title=\"", .where = PictureCuts::Name::Where::before}});
  std::set<Text> seen;
  std::erase_if(colours, [&](const RemotePicture& colour) {
    return !seen.insert(http_form(complete_address(item.link, colour.url))).second;
  });
  for (int number = 1; auto& colour : colours) colour.name = std::to_string(number++) + "_" + colour.name;
  return colours;
}

Text description(Item& item) {
  const Address address = "//" + item.host("interface", "shop.mogujie.com") +
                          "/ajax/mgj.pc.detailinfo/v1?_ajax=1&itemId=" + item.id;
  const Text answer = item.id.empty() ? Text{} : item.ask(address, {"\"desc\"", "\"detailImage\""});
  if (answer.empty()) return {};
  Text html = "<p>" + json_value(answer, "desc") + "</p><p>";
  for (const RemotePicture& picture : pictures(json_unescape(answer)))
    if (names_picture(picture.url)) html += picture_lines({picture}) + "<br><br>";
  return html + "</p>";
}

}  // namespace

extern const Site download_mogujie_item{
    .key = "mogujie",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/detail/"); },
    .page = {.browser =
                 [](Item& item) {
                   // Colours may have no pictures.
                   const auto has_colours = [](View page) { return contains(colours_in(page), "<li"); };
                   return PageRequest{
                       {}, {.has_all = has_colours, .needs_all = item.settings().options.sku_pictures}};
                 }},
    .read_page = [](Item& item) { item.title = piece(item.page, "<title>", "</"); },
    .folder_name =
        [](Item& item) { return item.title.empty() ? "蘑菇街_" + item.id + "_Kolvane" : item.title; },
    .placeholders = {"Orvi.lo"},
    .main_pictures =
        [](Item& item) {
          return pictures(replace(piece(item.page, "J_SmallImgs", "</ul>"), "\\", ""),
                          {.rewrites = {{"_100x100.jpg", "", Case::any}}});
        },
    .sku_pictures = sku_pictures,
    .sku = {.always_jpg = true},
    .description = description,
};
