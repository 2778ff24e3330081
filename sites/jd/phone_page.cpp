// Today JD's page for computers is an empty shell, and the page for phones holds the item.
#include <set>

#include "sites/jd/jd.h"
#include "toolkit/html.h"

namespace {

Text item_in(View phone_page) {
  return json_value(piece(phone_page, "_itemOnly", ""), "item");
}

// The name of a colour. Each size of it is an entry of its own, and an item without colours shows its sizes.
Text choice_name(View choice) {
  for (const View key : {"color", "颜色", "1", "size", "尺码", "2"})
    if (Text name = json_value(choice, key); !name.empty()) return name;
  return {};
}

// Endings of smaller copies, as in "a.jpg!q70.dpg.webp".
const std::vector<Rewrite> smaller_forms{
    {"!q70"}, {".dpg"}, {".avif"}, {".jpg.webp", ".jpg"}, {".png.webp", ".png"}, {".jpg.jpg", ".jpg"}};

// Icons belong to the page, not to the item.
Text without_icons(View html) {
  Text text;
  std::size_t done = 0;
  for (const ShownPicture& picture : shown_pictures(html)) {
    if (!contains(picture.address, "/imagetools/")) continue;
    text += html.substr(done, picture.begin - done);
    done = picture.end;
  }
  return text += html.substr(done);
}

}  // namespace

bool jd_page_is_shell(const Item& item) {
  return !contains_any(item.page, {"imageList", "\"spec-", "desc: '"});
}

const Text& jd_phone_page(Item& item, const Text& id, Lacking lacking) {
  const View host = contains(item.link, "jd.com") ? "item.m.jd.com" : "mitem.jd.hk";
  const Address address = "https://" + item.host("mobile_page", host) + "/product/" + id + ".html";
  return jd_ask(item, "phone pages", {.url = address},
                {"_itemOnly", "\"description\":", "\"content\":", "\"tpp\"", "\"p\":\""}, lacking);
}

void jd_read_phone_page(Item& item) {
  const Text& page = jd_phone_page(item, item.id);
  item.title = json_value(json_value(piece(page, "_itemInfo", ""), "product"), "skuName");
  if (item.title.empty()) item.title = json_value(item_in(page), "skuName");  // this title may be cut short
  item.shop_name = json_value(page, "shopName");
}

std::vector<RemotePicture> jd_phone_gallery(Item& item, const Text& id) {
  std::vector<RemotePicture> found;
  for (const Text& path : json_items(json_value(item_in(jd_phone_page(item, id)), "image")))
    found.push_back({jd_picture(item, path)});
  return found;
}

std::vector<RemotePicture> jd_phone_colours(Item& item) {
  std::vector<RemotePicture> found;
  std::set<Text> names;
  for (const Text& choice : json_items(json_value(item_in(jd_phone_page(item, item.id)), "newColorSize"))) {
    const Text path = json_value(choice, "imagePath"), name = choice_name(choice);
    if (!path.empty() && !name.empty() && names.insert(name).second)
      found.push_back({.url = jd_picture(item, path), .name = name, .page = json_value(choice, "skuId")});
  }
  return found;
}

Text jd_phone_description(Item& item) {
  const Text& page = item.ask(
      "https://" + item.host("description", "in.m.jd.com") + "/product/graphext/" + item.id + ".html",
      {"data-src", "background-image"});
  Text html = page;
  if (contains(page, "<body")) {
    html = "<div" + piece(page, "<body", "</body>") + "</div>";
    for (const Text& styles : cut_all_between_markers(before(page, "<body"), "<style", "</style>"))
      html = "<style" + styles + "</style>" + html;
  }
  html = remove_parts(remove_scripts(html), "<a ", "</a>");  // links lead to other items
  return without_icons(with_late_addresses(rewritten(html, smaller_forms), "data-src"));
}
