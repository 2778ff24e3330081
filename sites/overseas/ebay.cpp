// eBay: the description is a page of its own, and the size of a picture stands in its address.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

// Asks for another size of the picture. Its number stands behind a mark, as in $_57.JPG and s-l500.webp.
Text in_size(const Text& address, const Text& mark, const Text& size) {
  return replace(address, mark + piece(address, mark, ".") + ".", mark + size + ".");
}

// The gallery of newer pages. They name a large picture only where it can be magnified, and show several
// pictures twice. The server has pictures as .jpg or .webp, and all are saved as .jpg.
std::vector<RemotePicture> carousel(View page) {
  std::vector<RemotePicture> found;
  for (const Text& place : entries(page, "ux-image-carousel-item", "</div>"))
    for (const ShownPicture& picture : shown_pictures(place)) {
      if (!contains(picture.address, "/s-l")) continue;  // this is no picture of the item
      const Text large = in_size(picture.address, "/s-l", "1600");
      found.push_back({.url = replace(large, ".webp", ".jpg"), .otherwise = large});
    }
  return found;
}

std::vector<RemotePicture> main_pictures(Item& item) {
  std::vector<RemotePicture> found = pictures(
      piece(item.page, "lst icon", "</ul>"),
      {.each = " src=\"", .rewrites = {{"/images/g/", "/00/s/ODAwWDgwMA==/z/"}, {"/s-l64", "/$_10"}}});
  if (found.empty()) found = carousel(item.page);
  if (found.empty())
    found = pictures(item.page, {.each = "twitter:image\" content=\"", .rewrites = {{"\\u002F", "/"}}});
  for (RemotePicture& picture : found) picture.url = in_size(picture.url, "$_", "10");  // the largest
  return found;
}

// Removes the pictures of one pixel with which listing services count visitors.
Text without_counters(Text html) {
  for (std::size_t at; (at = find(html, "//b.png")) != Text::npos;) {
    const std::size_t begin = find_last(html, "<img", at, Case::any);
    if (begin == Text::npos) break;
    html.erase(begin, find(html, ">", at) + 1 - begin);
  }
  return html;
}

Text description_address(View page) {
  for (const Text& tag : entries(page, "<iframe", ">"))
    if (contains(tag, "desc_ifr")) return text_between_markers(tag, "src=\"", "\"");
  return {};
}

Text description(Item& item) {
  const Text address = description_address(item.page);
  if (address.empty())
    return piece(item.page, "<div id=\"desc_div\" class=\"\">",
                 "<div id=\"qaCntId\" class=\"vi-plc-hldr\"></div>");
  const Text page = item.ask(address, {"ds_div", any_html});
  // A copied description has another "ds_div" inside, so the text behind the outer one tells its end.
  const Text end = "</table><span id=\"closeHtml\"></span>";
  const Text html = text_between_markers(page + end, "<div id=\"ds_div\">", end);
  return without_counters(html.empty() ? page : html);
}

}  // namespace

extern const Site download_ebay_item{
    .key = "ebay",
    .prepare = [](Item& item) { item.id = last_part(item.link); },
    .folder_name = [](Item& item) { return "易贝" + item.id + "_Kolvane"; },
    .shortcut_name = [](Item& item) { return "ebay_" + item.id; },
    .main_pictures = main_pictures,
    .main = {.always_jpg = true},
    .description = description,
    .description_rules =
        {.rewrites = {{"$_14.", "$_3."},  // the larger size
                      {"</p1><p2></p2><p3><p31></p31><p32></p32></p3><p4></p4><p5></p5><p<p1>"}},
         .digits = 4,
         .always_jpg = true,
         .size_filter_alone = true},
};
