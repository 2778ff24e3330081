// 91jf: a market for home textiles. The size in a small picture's address tells which pictures belong to the
// item.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

// A picture's name stands either in front of it or behind it, for all pictures alike.
std::vector<RemotePicture> pictures_of_size(View block, View size) {
  const View title = "title=\"";
  const std::vector<Text> pieces = split(block, size);
  std::vector<RemotePicture> found;
  for (std::size_t i = 0; i + 1 < pieces.size(); ++i) {
    const Text& named = pieces[contains(pieces[0], title) ? i : i + 1];
    found.push_back({replace(pieces[i].substr(pieces[i].rfind('"') + 1), "background-image: url(", ""),
                     json_unescape(text_between_markers(named, title, "\""))});
  }
  return found;
}

}  // namespace

extern const Site download_91jf_item{
    .key = "91jf",
    .read_page =
        [](Item& item) {
          Text title = text_between_markers(item.page, "yahei;color:#000;\" title=\"", "\"");
          if (title.empty()) title = text_between_markers(item.page, "<title>", "</title>");
          item.title = replace(before(title, "- 91家纺网"), "91家纺网", "");
        },
    .folder = Folder::title,
    .main_pictures = [](Item& item) { return pictures_of_size(item.page, "_60_60.jpg"); },
    .sku_pictures =
        [](Item& item) {
          const Text block = piece(item.page, ">颜色分类", "</dd>");
          return pictures_of_size(before(block, "</table>"), "_30_30.jpg");
        },
    .sku = {.always_jpg = true},
    .description =
        [](Item& item) {
          const Text html = inside_div(item.page, "\"desc\">");
          return html.empty() ? inside_div(item.page, "goods_info_content_main\">") : html;
        },
    .description_rules = {.rewrites = {{"<div style=\"clear:both;\"></div>"}}},
};
