// Dangdang: an interface sends the description, and the records show another size of the pictures.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

// A picture such as "9-1_x_2.jpg" comes in several sizes: _u_1 is the large one, _k_1 the one to which pages
// link.
std::vector<RemotePicture> in_large(std::vector<RemotePicture> pictures) {
  for (RemotePicture& picture : pictures) {
    const std::size_t size = find(picture.url, "_", picture.url.rfind('/') + 1);
    if (size == Text::npos) continue;
    const Text name = picture.url.substr(0, size);
    picture.otherwise = picture.url;
    picture.url = name + "_u_1.jpg";
    picture.record_url = name + "_k_1.jpg";
  }
  return pictures;
}

std::vector<RemotePicture> colours(Item& item) {
  using Name = PictureCuts::Name;
  const Text block = replace(piece(item.page, "<!-- 地址区end -->", "<!-- 按钮区begin -->"), "\\", "");
  std::vector<RemotePicture> found;
  for (const Name& name : {Name{"title=\"", "\"", Name::Where::before}, Name{"<span>", "</"},
                           Name{"title =\"", "\"", Name::Where::before}}) {
    auto named = pictures(block, {.each = "img src=\"", .name = name});
    for (std::size_t i = 0; i < found.size(); ++i)
      if (!found[i].name.empty()) named[i].name = found[i].name;
    found = std::move(named);
  }
  return in_large(found);
}

Text description(Item& item) {
  const Text shop = piece(item.page, "shopId\":\"", "\"");
  if (shop.empty()) return {};
  const Text answer =
      item.ask("//" + item.host("description") + "/?r=callback%2Fdetail&productId=" + item.id +
                   "&templateType=" + (shop == "0" ? "publish" : "cloth") + "&describeMap=&shopId=" + shop +
                   "&categoryPath=" + piece(item.page, "categoryPath\":\"", "\""),
               {"\"html\":", any_html});
  const Text html = contains(answer, "\"html\":") ? json_value(answer, "html") : answer;
  return rewritten(remove_parts(html, "<a href=", "</a>"),
                   {{"'", "\""},
                    {"<textarea style=\"display:none\" id = \"attachImage-textarea\">", "", Case::any},
                    {"</textarea>", "", Case::any},
                    {"display:none;", "", Case::any}});
}

}  // namespace

extern const Site download_dangdang_item{
    .key = "dangdang",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "product.dangdang.com/"); },
    .read_page =
        [](Item& item) {
          item.title = replace(before(piece(item.page, "<title>", "</"), " - 当当"), "-", "");
          item.record_title =
              replace(text_between_markers(item.page, "<title>", " - 当当"), "【简介_书评_在线阅读】", "");
          item.shop_name =
              text_between_markers(item.page, "class=\"nei_shang\" target=\"_blank\" title=\"", "\"");
          const View number = contains(item.page, ">货号：") ? ">货号：" : ">型号：";
          item.article_number = text_between_markers(item.page, number, "</");
          // When the page names several prices, the second one is the price today.
          const auto prices = entries(replace(item.page, "&yen;", "￥"), "￥</span>", "</");
          if (!prices.empty()) item.price = prices[prices.size() > 1 ? 1 : 0];
        },
    .main_pictures =
        [](Item& item) {
          return in_large(
              pictures(piece(item.page, "\"main-img-slider\"", "</ul>"), {.each = "data-imghref=\""}));
        },
    .sku_pictures = colours,
    .sku = {.limit_width = false, .always_jpg = true},
    .description = description,
    .description_rules = {.rewrites = paragraphs_as_lines()},
    .records = Records::item_and_batch,
};
