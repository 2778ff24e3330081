// Weidian: two interfaces tell everything about an item, so its page isn't read.
#include "sites/common/site.h"

namespace {

Request question(const Item& item, View name, View values) {
  return {.url = "https://" + item.host("interface", "thor.weidian.com") + "/detail/" + Text(name) +
                 "/1.0?param=" + url_encode(values),
          .headers = {"Referer: https://weidian.com/"}};
}

Text in_large(const Text& picture) {
  return replace(before(picture, "?"), ".jpg.webp", ".jpg");
}

std::vector<RemotePicture> main_pictures(Item& item) {
  auto found = pictures_at(json_items(json_value(item.page, "imgs")));
  for (RemotePicture& picture : found) picture.url = in_large(picture.url);
  return found;
}

// In older answers each combination for sale has a name and a picture. One without a picture gets the first
// main picture.
std::vector<RemotePicture> older_colours(Item& item) {
  const auto shown = main_pictures(item);
  std::vector<RemotePicture> colours;
  for (const Text& one : json_items(json_value(item.page, "sku"))) {
    const Text picture = in_large(json_value(one, "img"));
    colours.push_back({picture.empty() && !shown.empty() ? shown[0].url : picture, json_value(one, "title")});
  }
  return colours;
}

// The picture of a colour. A colour that has none gets that of a combination for sale with this colour.
Text picture_of(View colour, const std::vector<Text>& for_sale) {
  Text picture = json_value(colour, "img");
  const Text id = "-" + json_value(colour, "attr_id") + "-";
  for (const Text& one : for_sale)
    if (picture.empty() && contains("-" + json_value(one, "attr_ids") + "-", id))
      picture = json_value(one, "img");
  return in_large(picture);
}

std::vector<RemotePicture> sku_pictures(Item& item) {
  if (!contains(item.page, "attr_list")) return older_colours(item);
  const auto kinds = json_items(json_value(item.page, "attr_list")),
             for_sale = json_items(json_value(item.page, "sku"));
  std::vector<RemotePicture> colours;
  for (const Text& kind : kinds) {
    const bool is_size = kinds.size() > 1 && !contains(json_value(kind, "attr_title"), "颜色") &&
                         choices(kind, "attr_values", "img", "").empty();
    if (!is_size)
      for (const Text& value : json_items(json_value(kind, "attr_values")))
        colours.push_back({picture_of(value, for_sale), json_value(value, "attr_value")});
  }
  return colours;
}

Text description(Item& item) {
  const View list = "desc_content";
  Text html;
  for (const Text& part :
       json_items(json_value(item.ask(question(item, "getDetailDesc", R"({"vItemId":")" + item.id + R"("})"),
                                      {Text(list), "\"item_detail\":{}"}),
                             list))) {
    const Text picture = json_value(part, "url"), text = json_value(part, "text");
    if (!picture.empty()) {
      html += picture_lines({{in_large(picture)}}) + "\r\n";
    } else if (!text.empty()) {
      html += "<p>" + replace(text, "\n", "<br>") + "</p>\r\n";
    }
  }
  return html;
}

}  // namespace

extern const Site download_weidian_item{
    .key = "weidian",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "itemID=", "itemId="); },
    .page = {.request =
                 [](Item& item) {
                   return question(item, "getItemInfo", R"({"vitemId":")" + item.id + R"(","from":"h5"})");
                 }},
    .read_page = [](Item& item) { item.title = json_value(item.page, "item_name"); },
    .folder = Folder::title,
    .main_pictures = main_pictures,
    .sku_pictures = sku_pictures,
    .sku = {.limit_width = false, .keep_repeats = true},
    .description = description,
};
