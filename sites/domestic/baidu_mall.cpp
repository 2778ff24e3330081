// Baidu Mall: one page holds everything. Its picture server takes the wanted size behind an "@".
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

std::vector<RemotePicture> large_pictures(View block, const PictureCuts::Name& name = {}) {
  return pictures(block,
                  {.each = "src=\"", .rewrites = {{"http://", "https://"}}, .cut_at = {"@"}, .name = name});
}

}  // namespace

extern const Site download_baidu_mall_item{
    .key = "baidu_mall",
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
    .sku = {.always_jpg = true},
    .description =
        [](Item& item) {
          return replace(inside_div(item.page, "<div class=\"detail_content\">"), "http://", "https://");
        },
    .description_rules = {.late_attribute = "_src", .own_schemes = true},
};
