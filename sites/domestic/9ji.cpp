// 9ji: the colours stand in the page's item data; the description comes from an interface.
#include "sites/common/site.h"

namespace {

std::vector<RemotePicture> colours(Item& item) {
  std::vector<RemotePicture> found;
  const std::size_t list = find(item.page, "颜色\",\"list\":[");
  if (list == Text::npos) return found;
  for (const Text& colour : json_items(View(item.page).substr(list)))
    found.push_back({replace(json_value(colour, "imagePath"), "70x70", "0x0"), json_value(colour, "value")});
  return found;
}

}  // namespace

extern const Site download_9ji_item{
    .key = "9ji",
    .prepare = [](Item& item) { item.id = text_between_markers(item.link, "product/", "."); },
    .read_page =
        [](Item& item) {
          const Text words = text_between_markers(item.page, "keywords\" content=\"", "\"");
          if (contains(words, "，")) item.title = before(words, "，");
          if (item.title.empty()) item.title = text_between_markers(item.page, "true\">【", "】");
        },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          std::vector<RemotePicture> list;
          for (const Text& thumb : entries(item.page, "<div class=\"thumb-item\"", ""))
            list.push_back({"//" + replace(text_between_markers(thumb, "//", "\""), "160x160", "0x0")});
          return list;
        },
    .sku_pictures = colours,
    .sku = {.always_jpg = true},
    .description =
        [](Item& item) {
          if (number(item.id) <= 0) return Text{};
          const Address address = "https://" + item.host("interface") +
                                  "/web/api/sc/products/detailIntroduction/v2?ppid=" + item.id + "&position=";
          return json_value(item.ask(address, {"\"introduction\""}), "introduction");
        },
    .description_rules = {.own_schemes = true},
};
