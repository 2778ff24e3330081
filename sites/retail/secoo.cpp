// Secoo: the colours are a JSON list that names pictures without their server.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

void read_page(Item& item) {
  item.title = text_between_markers(item.page, "productName\" value=\"", "\"");
  if (item.title.empty()) item.title = before(piece(item.page, "<title>", "</"), " - ");
  item.title = rewritten(item.title, {{"/", "／"}, {"【正品 价格 图片】"}, {"- 寺库网"}});
  item.article_number = item.item_code = text_between_markers(item.page, "modelVal\" value=\"", "\"");
}

std::vector<RemotePicture> colours(Item& item) {
  const Text base = "//" + item.host("pictures", "pic.secoo.com") + "/product/500/500/";
  std::vector<RemotePicture> found;
  for (const Text& colour : json_items(piece(item.page, "\"颜色\",\"second\":", "</script>")))
    if (const Text file = json_value(colour, "imgUrl"); !file.empty())
      found.push_back({base + file, json_value(colour, "specvalue")});
  return found;
}

Text description(Item& item) {
  const Text block = piece(item.page, "商品展示</span>", "</body>");
  const Text body = piece(block, "<body>", "");
  return body.empty() ? block : body;
}

}  // namespace

extern const Site download_secoo_item{
    .key = "secoo",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "secoo.com/"); },
    .read_page = read_page,
    .main_pictures = [](Item& item) { return pictures(item.page, {.each = "bigsrc=\"", .cut_at = {"?"}}); },
    .sku_pictures = colours,
    .sku = {.limit_width = false},
    .description = description,
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines},
};
