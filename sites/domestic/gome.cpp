// Gome: the description is a script of its own, and records show colours in the small size.
#include "sites/common/site.h"

namespace {

std::vector<RemotePicture> colours(Item& item) {
  std::vector<RemotePicture> found;
  for (const Text& colour : entries(piece(item.page, "id='booleanMainsale'", "</li>"), "gome-src=\"", "")) {
    const auto addresses = pictures(replace(colour, ")", "\""));
    const Text small = addresses.empty() ? Text{} : addresses.front().url;
    found.push_back({.url = replace(small, "_60", ""), .record_url = small});
  }
  return found;
}

}  // namespace

extern const Site download_gome_item{
    .key = "gome",
    .read_page =
        [](Item& item) {
          if (!contains(item.page, "<title>")) item.give_up();
          item.title = before(piece(item.page, "<title>", "</"), "-国美在线");
        },
    .folder = Folder::title_kolvane,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "pic-small j-gRbox j-pichover clearfix", "</ul>"),
                          {.each = "rpic=\"", .rewrites = {{"_800_pc"}, {"_50"}}});
        },
    .main = {.keep_repeats = true},
    .sku_pictures = colours,
    .sku = {.keep_repeats = true},
    .description =
        [](Item& item) {
          const Text address = piece(item.page, "htmlHref:\"", "\"");
          const Text script = address.empty() ? Text{} : item.ask(address, {"jianjie("});
          if (script.empty()) return script;
          return "<!--Kolvane Tarnell软件-->\r\n" + rewritten(script, {{"jianjie(\""}, {"\")"}});
        },
    .description_rules = {.late_attribute = "gome-src"},
    .other_pictures = [](Item& item) { return pictures_anywhere(replace(item.page, "\"//", "\"http://")); },
    .plain_other_pictures = true,
    .records = Records::item,
};
