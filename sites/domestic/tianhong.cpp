// Tianhong: one interface gives the colour pictures and the description.
#include "sites/common/site.h"

namespace {

Text id_behind(View page, std::initializer_list<View> marks) {
  for (const View mark : marks)
    if (const Text id = piece(page, mark, "\""); !id.empty()) return id;
  return "0";
}

const Text& answer(Item& item) {
  const Text sku = contains(item.link, "skuId=") ? entries(item.link, "skuId=", "&").back()
                                                 : before(split(before(item.link, "?"), "-").back(), ".");
  return item.ask({.url = "//" + item.host("interface") + "/catalog/product_detail_ajax!refreshPic.html",
                   .post = true,
                   .body = "skuId=" + sku + "&pid=" + id_behind(item.page, {"pid = \"", "pid\" value=\""}) +
                           "&savePrice=0&attrValIds=" + id_behind(item.page, {"ajax_id=\""})},
                  {"detailImage", "\"detail\"", any_html});
}

// Items without colours have sizes in their place. These are numbers, and are left out.
std::vector<RemotePicture> sku_pictures(Item& item) {
  auto colours =
      pictures(answer(item), {.each = "detailImage\":\"",
                              .prefix = "//" + item.host("pictures", "img1.tianhong.cn") + "/upload",
                              .rewrites = {{"_390x390", "", Case::any}},
                              .name = {.begin = "value\":\"", .where = PictureCuts::Name::Where::nearest}});
  std::erase_if(colours,
                [](const RemotePicture& colour) { return colour.name.empty() || number(colour.name) >= 1; });
  return colours;
}

Text description(Item& item) {
  Text source = json_unescape(answer(item));
  // In place of an answer a page of the shop may come. The item's own page then holds the description, as a
  // second document.
  if (source.empty() || contains(source, "Powered By Tianhong</title>") ||
      contains(source, ">[登录]</a></li>"))
    source = piece(replace(item.page, "<title></title>", "<head></head>"), "<head></head>", "</html>");
  return piece(source, "<body>", "</body>");
}

}  // namespace

extern const Site download_tianhong_item{
    .key = "tianhong",
    .read_page = [](Item& item) { item.title = piece(item.page, "<title>", "</title"); },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          return pictures(
              piece(item.page, "<div style=\"position:absolute", "<div class=\"fr"),
              {.each = "src=\"", .rewrites = {{"_400x400", "", Case::any}, {"_80x80", "", Case::any}}});
        },
    .sku_pictures = sku_pictures,
    .sku = {.always_jpg = true, .keep_repeats = true},
    .description = description,
};
