#include "sites/taobao/other_pictures.h"

#include <set>

#include "sites/taobao/page_cuts.h"
#include "toolkit/links.h"

namespace {

const Marks decoration{"//", "\\/\\/"};  // an answer counts when it has any address

// All pictures that a text names, in full size.
std::vector<RemotePicture> pictures_of(View text) {
  std::vector<RemotePicture> found = addresses_anywhere(text);
  std::erase_if(found, [](const RemotePicture& picture) { return !names_picture(picture.url); });
  for (RemotePicture& picture : found) picture.url = full_size(picture.url);
  return found;
}

// Keeps each picture once. With the duplicate filter, pictures that the item has saved already go, too.
void drop_known(std::vector<RemotePicture>& pictures, const Item& item) {
  std::set<Text> known;
  if (item.settings().options.filter_duplicates)
    for (const SavedPicture& picture : item.saved())
      if (!picture.file.empty()) known.emplace(without_scheme(picture.url));
  std::erase_if(pictures, [&](const RemotePicture& picture) {
    return !known.emplace(without_scheme(picture.url)).second;
  });
}

}  // namespace

std::vector<Text> shop_areas(View page, View link) {
  const std::vector<Text> pieces = split(page, "data-title=\"自定义内容区\"");
  Text instance = piece(page, "site_instance_id=", "\"");
  if (instance.empty()) instance = trim(before(before(piece(page, "instId: ", "\n"), "\r"), ","));
  std::vector<Text> addresses;
  for (const Text& text : pieces) {
    const std::size_t at = find_last(text, "data-widgetid=\"");
    if (pieces.size() == 1 || at == View::npos) continue;
    const Text widget = piece(View(text).substr(at), "=\"", "\"");
    addresses.push_back("//" + host_of(link) + "/widgetAsync.htm?ids=" + widget +
                        "&path=/shop/view_shop.htm&callback=callbackGetMods" + widget +
                        "&site_instance_id=" + instance);
  }
  return addresses;
}

Text shop_area(Item& item, const Text& address, Lacking lacking) {
  const Text callback = value_in(address, "callback") + "(";
  // A login has addresses of pictures, too. Asking once more would only bring it again.
  const Marks marks{callback, decoration[0], decoration[1]};
  const Text& answer = item.ask(Address::own(address), marks, lacking);
  if (contains(answer, callback)) return answer;
  if (!answer.empty() && lacking == Lacking::holds) item.lacks_for_now();
  return {};
}

std::vector<Text> shop_decorations(View page, View aliexpress_host) {
  std::vector<Text> addresses;
  for (const View name : {"fetchDcUrl", " api"})
    for (const Text& value : page_values(page, name))
      if (value.starts_with("//")) addresses.push_back(value);
  const Text store = "//" + Text(aliexpress_host) + "/store/lego/pc/api/renderPageData.htm?";
  if (contains(page, store)) addresses.push_back(store + piece(page, store, "'"));
  return addresses;
}

std::vector<RemotePicture> other_pictures(Item& item) {
  std::vector<RemotePicture> all;
  const auto add = [&](View text, View letters) {
    for (const RemotePicture& picture : pictures_of(text)) all.push_back({picture.url, Text(letters)});
  };
  std::set<Text> sheets;
  for (const RemotePicture& address : addresses_anywhere(item.page))
    if (contains(address.url, ".css") && sheets.insert(address.url).second)
      add(item.ask(address.url, {"url("}, Lacking::is_fine), "");
  add(replace(item.page, "\\u002F", "/", Case::any), "S");  // scripts may write "/" as "\u002F"
  for (const Text& address : shop_areas(item.page, item.link))
    add(json_unescape(shop_area(item, address, Lacking::is_fine)), "SS");
  const Text aliexpress = item.host("aliexpress", "www.aliexpress.com");
  for (const Text& address : shop_decorations(item.page, aliexpress))
    add(json_unescape(item.ask({.url = address, .post = true}, decoration, Lacking::is_fine)), "SS");
  drop_known(all, item);
  return all;
}
