// Pinzhi365: the description is a page of its own on the picture server.
#include "sites/common/site.h"

namespace {

Text description(Item& item) {
  Text id = piece(item.page, "productId\" value=\"", "\"");
  if (id.empty()) id = text_between_markers(item.link, "/product/", ".htm");
  if (id.empty()) return {};
  const Text folder = id.substr(id.size() - std::min<std::size_t>(2, id.size()));
  return item.ask(
      "//" + item.host("pictures", "img.pinzhi365.com") + "/upload/content/" + folder + "/" + id + ".htm",
      {any_html});
}

}  // namespace

extern const Site download_pinzhi365_item{
    .key = "pinzhi365",
    .read_page =
        [](Item& item) { item.title = replace(piece(item.page, "<title>", "</"), "-品质365商城", ""); },
    .folder = Folder::title,
    .main_pictures = [](Item& item) { return pictures(item.page, {.each = "large-img=\""}); },
    .sku_pictures =
        [](Item& item) {
          return pictures(replace(piece(item.page, "choose-color attrGroup", "</li>"), "\\", ""),
                          {.rewrites = {{"_pic50_", "_orig_"}},
                           .name = {.begin = "title=\"", .where = PictureCuts::Name::Where::before}});
        },
    .sku = {.always_jpg = true},
    .description = description,
};
