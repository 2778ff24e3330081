// Weidian: two interfaces tell all about an item. Its page stays unread.
#include "sites/common/site.h"

namespace {

Text interface(const Item& item, View name, View key) {
  return "https://" + item.host("interface", "thor.weidian.com") + "/detail/" + Text(name) +
         "/1.0?param=%7B%22" + Text(key) + "%22:%22" + url_encode(item.id) + "%22%7D";
}

std::vector<RemotePicture> main_pictures(Item& item) {
  return pictures(json_value(item.page, "imgs"), {.cut_at = {"?"}});
}

// A colour without a picture looks like the first main one.
std::vector<RemotePicture> sku_pictures(Item& item) {
  const auto shown = main_pictures(item);
  auto colours = pictures(json_value(item.page, "sku"), {.each = "img\":\"", .name = {"title\":\""}});
  for (RemotePicture& colour : colours)
    if (colour.url.empty() && !shown.empty()) colour.url = shown[0].url;
  return colours;
}

Text description(Item& item) {
  const View list = "desc_content";
  Text html;
  for (const Text& part : json_items(json_value(
           item.ask(interface(item, "getDetailDesc", "vItemId"), {Text(list), "\"item_detail\":{}"}),
           list))) {
    const Text picture = json_value(part, "url"), text = json_value(part, "text");
    if (!picture.empty()) {
      html += picture_lines({{picture}}) + "\r\n";
    } else if (!text.empty()) {
      html += "<p>" + replace(text, "\n", "<br>") + "</p>\r\n";
    }
  }
  return html;
}

}  // namespace

extern const Site download_weidian_item{
    .key = "weidian",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "itemID="); },
    .page = {.request = [](Item& item) { return Request{.url = interface(item, "getItemInfo", "vitemId")}; },
             .marker = "微店"},
    .read_page = [](Item& item) { item.title = json_value(item.page, "item_name"); },
    .folder = Folder::title,
    .main_pictures = main_pictures,
    .sku_pictures = sku_pictures,
    .sku = {.limit_width = false, .keep_repeats = true},
    .description = description,
};
