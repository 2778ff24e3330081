// Weidian diaries: what a seller tells, in paragraphs and pictures. Two forms of pages hold it as JSON.
#include "sites/common/site.h"

namespace {

Text diary(const Item& item) {
  const Text videos = item.host("videos", "v.qq.com");
  Text html;
  for (const Text& part : json_items(json_value(item.page, "detail_content"))) {
    html += "<p>" + json_value(part, "summary") + "</p>" + json_value(part, "text");
    for (const Text& address : json_values(part, "url"))
      if (!contains_any(address, {videos, ".html"})) html += picture_lines({{address}});
  }
  return html;
}

}  // namespace

extern const Site download_weidian_diary{
    .key = "weidian_diary",
    .page = {.marks = {"\"detail_content\"", "\"txt\""}},
    .read_page = [](Item& item) { item.title = json_value(item.page, "title"); },
    .folder = Folder::title,
    .shortcut = false,
    .article = true,
    .description =
        [](Item& item) {
          return contains(item.page, "var response = {") ? diary(item) : json_value(item.page, "txt");
        },
    .description_rules = {.late_attribute = "data-src", .each_once = true},
};
