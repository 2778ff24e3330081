// Youzan: shops in WeChat. The description may lie in a script until the page shows it. For newer pages only
// an interface is known, which gives no description.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

constexpr char older_pictures[] = "swiper-pagination-list", filled_by_scripts[] = "></div>";

void read_page(Item& item) {
  if (!contains(item.page, older_pictures))
    item.page = json_value(item.ask("https://" + item.host("interface", "h5.youzan.com") +
                                        "/wscgoods/tee-app/detail-v2.json?alias=" + item.id,
                                    {"\"goodsData\""}),
                           "goodsData");
  const Text title = piece(item.page, "goods-title\">", "</");
  item.title = rewritten(title.empty() ? json_value(json_value(item.page, "goods"), "title") : title,
                         {{"/", "／"}, {"  ", " "}});
}

std::vector<RemotePicture> main_pictures(Item& item) {
  auto found = pictures(inside_div(item.page, older_pictures),
                        {.each = "src=\"", .rewrites = {{"!100x100.jpg", "", Case::any}}});
  if (!found.empty()) return found;
  return pictures_at(json_values(json_value(json_value(item.page, "goods"), "pictures"), "url"));
}

Text description(Item& item) {
  if (!contains(item.page, older_pictures)) {
    item.count_missing();
    item.remark("有赞没有给出描述，请在商品页查看。");
  }
  return replace(without_wrapper(inside_div(item.page, "rich-text\">"), "script"), "!730x0.jpg", "",
                 Case::any);
}

}  // namespace

extern const Site download_youzan_goods{
    .key = "youzan",
    .prepare =
        [](Item& item) {
          item.id = id_in_link(item.link, "?alias=", "&alias=");
          if (item.id.empty()) item.id = id_in_link(item.link, "/detail/", "/goods/");
        },
    .page = {.marks = {older_pictures, filled_by_scripts}},
    .read_page = read_page,
    .beside_others = true,
    .main_pictures = main_pictures,
    .description = description,
    .description_rules = {.late_attribute = "data-origin-src", .rewrites = paragraphs_as_lines()},
};
