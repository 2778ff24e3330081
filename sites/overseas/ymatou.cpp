// Ymatou: an interface sends the description as paragraphs and pictures.
#include "sites/common/site.h"
#include "toolkit/clock.h"
#include "toolkit/links.h"

namespace {

std::vector<RemotePicture> sku_pictures(Item& item) {
  std::vector<RemotePicture> colours;
  for (const Text& list : entries(item.page, "cata_item", "</ul>"))
    for (const Text& colour : entries(list, "src=\"", "")) {
      const Text small = before(before(colour, "\""), ")");
      colours.push_back({.url = rewritten(small, {{"_t.", "_o.", Case::any}, {"_f.", "_o.", Case::any}}),
                         .name = strip_html_to_text("<" + colour + ">"),
                         .record_url = small});
    }
  return colours;
}

// The paragraphs in a part of the answer. It may break off inside a value, where a picture begins, so only
// whole values count.
Text paragraphs(View json) {
  Text html;
  for (const Text& text : json_values(json.substr(0, json.rfind('"') + 1), "Content"))
    if (!text.empty()) html += text + "<br>";
  return html;
}

// Whether an address is a value of its own. Others stand inside paragraphs.
bool begins_value(View json, std::size_t at) {
  const View in_front = json.substr(0, at);
  return in_front.ends_with('"') && !in_front.ends_with("\\\"");
}

Text description(Item& item) {
  const Text id = text_between_markers(item.page, "key_id=\"", "\"");
  if (id.empty()) return {};
  const Text answer = replace(
      item.ask("//" + item.host("description") + "/product/api/GetProductDescription?productid=" + id +
                   "&_=" + std::to_string(current_time_millis()),
               {"\"Content\"", "[]"}),
      "\\/", "/");
  Text html;
  std::size_t done = 0;
  for (std::size_t at = 0; (at = find(answer, "//", at)) != Text::npos; at += 2) {
    const std::size_t begin = address_begin(answer, at);
    if (!begins_value(answer, begin)) continue;
    const Text address = before(View(answer).substr(begin), "\"");
    html += paragraphs(View(answer).substr(done, begin - done)) + picture_lines({{address}});
    done = begin + address.size();
  }
  return html + paragraphs(View(answer).substr(done));
}

}  // namespace

extern const Site download_ymatou_item{
    .key = "ymatou",
    .read_page =
        [](Item& item) {
          if (!contains(item.page, "<title>")) item.give_up();
          item.title = replace(piece(item.page, "<title>", "</"), "-洋码头", "");
        },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          return pictures(
              piece(item.page, "imageMenu", "</ul>"),
              {.each = "src=\"", .rewrites = {{"_i.", "_o.", Case::any}, {"_f.", "_o.", Case::any}}});
        },
    .sku_pictures = sku_pictures,
    .description = description,
    .other_pictures = [](Item& item) { return pictures_anywhere(item.page); },
    .records = Records::item,
};
