// Hznzcn: the women's wear market of Hangzhou. It answers only who has seen its first page.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

void read_page(Item& item) {
  const Text title = replace(piece(item.page, "<title>", "</"), "-杭州女装网", "_杭州女装网");
  item.title = before(before(title, "_杭州女装网"), "-货捕头");
  const View mark = "productCoodsNo\">";
  item.article_number = item.item_code = piece(from_last(item.page, mark), mark, "</");
  if (!item.article_number.empty()) return;
  item.article_number = na(id_in_link(item.link, "product-"));
  item.item_code = "无编码";
}

std::vector<RemotePicture> main_pictures(Item& item) {
  auto list = pictures(item.page, {.each = "jpg' id='", .end = "'"});
  const Text first = text_between_markers(item.page, "jqimg=\"", "\"");
  if (!list.empty() && !first.empty()) list[0].url = first;
  return list;
}

Text description(Item& item) {
  for (const View mark : {"detail_img\">", "</li></ul></div>", "detail rrng1_detail\">"})
    if (const Text html = inside_div(item.page, mark); !trim(html).empty()) return html;
  return {};
}

}  // namespace

extern const Site download_hznzcn_item{
    .key = "hznzcn",
    .prepare = [](Item& item) { item.send({.url = "/"}); },
    .read_page = read_page,
    .folder = Folder::template_or_title,
    .placeholders = {"/white.png"},
    .main_videos =
        [](Item& item) {
          return std::vector{Video{text_between_markers(item.page, "videourl=\"", "\""), item.title}};
        },
    .main_pictures = main_pictures,
    .sku_pictures =
        [](Item& item) {
          return pictures(inside_div(item.page, "spec_color_list_div"),
                          {.each = "originaladdress='", .end = "'", .name = {"title=\""}});
        },
    .sku = {.limit_width = false},
    .description = description,
};
