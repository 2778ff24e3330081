// Weidian diaries: what a seller tells, in paragraphs and pictures. Two forms of pages hold it as JSON.
#include "sites/sites.h"
#include "toolkit/html.h"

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

// Where a picture has two addresses, src is the small one.
Text with_large_pictures(const Text& html) {
  Text result;
  for (const Text& part : split(html, "<img")) {
    const bool two = contains(before(part, ">"), "data-src=\"");
    result += (result.empty() ? "" : "<img") + (two ? remove_attribute(part, "src") : part);
  }
  return result;
}

}  // namespace

const Site download_weidian_diary{
    .key = "weidian_diary",
    .read_page = [](Item& item) { item.title = json_value(item.page, "title"); },
    .folder = Folder::title,
    .shortcut = false,
    .article = true,
    .description =
        [](Item& item) {
          return contains(item.page, "var response = {") ? diary(item)
                                                         : with_large_pictures(json_value(item.page, "txt"));
        },
    .description_rules = {.rewrites = {}, .each_once = true},
};
