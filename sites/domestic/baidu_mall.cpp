// Baidu Mall: one page holds everything. Its picture server takes the wanted size behind an "@".
#include <unordered_set>

#include "sites/sites.h"

namespace {

std::vector<RemotePicture> large_pictures(View block, const PictureCuts::Name& name = {}) {
  return pictures(block,
                  {.each = "src=\"", .rewrites = {{"http://", "https://"}}, .cut_at = {"@"}, .name = name});
}

// Addresses that pictures show already.
Text without_copies(View html) {
  constexpr View mark = " data-original=\"";
  const std::vector<Text> shown = entries(html, "src=\"");
  const std::unordered_set<Text> known(shown.begin(), shown.end());
  Text result = before(html, mark);
  for (const Text& part : entries(html, mark, "")) {
    const Text address = before(part, "\"");
    result += known.contains(address) ? part.substr(address.size() + 1) : Text(mark) + part;
  }
  return result;
}

}  // namespace

const Site download_baidu_mall_item{
    .key = "baidu_mall",
    .page = {.marker = "百度MALL"},
    .read_page = [](Item& item) { item.title = replace(piece(item.page, "<title>", "</"), "-百度MALL", ""); },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          return large_pictures(piece(item.page, "gallery-thumbs\">", "<div class=\"gallery-top"));
        },
    .sku_pictures =
        [](Item& item) {
          return large_pictures(replace(piece(item.page, "<span>颜色</span></dt>", "</dd>"), "\\", ""),
                                {.begin = "alt=\""});
        },
    .sku = {.limit_width = true, .always_jpg = true},
    .description =
        [](Item& item) {
          const Text html = piece(item.page, "<div class=\"detail_content\">", "</div>");
          return without_copies(rewritten(html, {{"'", "\""}, {"_src=", "src="}, {"http://", "https://"}}));
        },
    .html = {.rewrites = {{" src  ", " "}, {"  ", " "}},
             .own_schemes = true,
             .refs = Refs::src,
             .accept = Accept::picture,
             .accept_also = "gss"},
};
