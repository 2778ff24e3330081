// Vip.com: main and colour lists show small pictures; the size in their names is all that keeps them small.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

// "red_60x60_90.jpg" is small, "red.jpg" is large.
Text without_size(const Text& address) {
  const std::size_t size = find(address, "_", address.rfind('/') + 1);
  const std::size_t ending = find(address, ".", size);
  return ending == Text::npos ? address : address.substr(0, size) + address.substr(ending);
}

}  // namespace

extern const Site download_vip_item{
    .key = "vip",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "product/", "detail-"); },
    .page = {.marker = "唯品会"},
    .read_page =
        [](Item& item) {
          item.title = text_between_markers(item.page, "pib-title-detail\" title=\"", "\"");
          if (item.title.empty())
            item.title = rewritten(piece(item.page, "<title>", "</"), {{"/", "／"}, {"_唯品会"}});
          item.article_number = item.item_code = text_between_markers(item.page, "商品编码：", "</");
        },
    .main_videos =
        [](Item& item) {
          const Text video = json_string(piece(item.page, "\"videoUrl\":\"", ""));
          return std::vector{
              Video{video.empty() ? text_between_markers(item.page, "source src=\"", "\"") : video}};
        },
    .main_pictures =
        [](Item& item) {
          const Text page = replace(item.page, "产品图片模块 -->", "pic-slider-items-curr -->");
          return pictures(piece(page, "pic-slider-items-curr -->", "<!--"),
                          {.each = "href=\"//", .rewrites = {{"_95x120_90", "", Case::any}}});
        },
    .sku_pictures =
        [](Item& item) {
          auto colours = pictures(replace(piece(item.page, "color-list\">", "</ul>"), "\\", ""),
                                  {.each = "data-original=\"//", .name = {"alt=\""}});
          for (RemotePicture& colour : colours) colour.url = without_size(colour.url);
          return colours;
        },
    .sku = {.limit_width = false, .keep_repeats = true},
    .description_videos =
        [](Item& item) {
          const Text videos = text_between_markers(item.page, "'urls': {", "}");
          const Text last = find_text_from_end(videos, ".mp4'", "'");
          return std::vector{Video{last.empty() ? last : last + ".mp4"}};
        },
    .description = [](Item& item) { return piece(item.page, "<!-- 商品参数 -->", "<!-- 商品展示 end -->"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
