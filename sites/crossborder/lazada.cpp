// Lazada: the page carries its galleries as JSON. The record of an item holds only its title and link.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

// The gallery "0" shows the item, and each other one shows a choice. Films lie among the pictures.
std::vector<RemotePicture> main_pictures(Item& item) {
  std::vector<RemotePicture> found;
  for (const Text& entry : json_items(json_value(json_value(item.page, "skuGalleries"), "0"))) {
    const Text picture = json_value(entry, "src");
    if (json_value(entry, "type") != "video")
      found.push_back({full_size(before(picture.empty() ? json_value(entry, "poster") : picture, "?"))});
  }
  return found;
}

std::vector<RemotePicture> sku_pictures(Item& item) {
  auto colours = choices(json_value(item.page, "properties"), "values", "image", "name");
  for (RemotePicture& colour : colours)
    colour.url = full_size(rewritten(colour.url, {{"-webp-gallery_44x44", "", Case::any},
                                                  {"-gallery_44x44", "", Case::any},
                                                  {"-webp-gallery", "", Case::any},
                                                  {"-webp-_44x44", "", Case::any},
                                                  {"-gallery", "", Case::any},
                                                  {"-webp", "", Case::any}}));
  return colours;
}

Text description(Item& item) {
  const View block = "detail-content\">";
  const Text html = contains(item.page, block) ? inside_div(item.page, block) : json_value(item.page, "desc");
  return remove_parts(html, "<noscript>", "</noscript>");
}

}  // namespace

extern const Site download_lazada_item{
    .key = "lazada",
    .prepare =
        [](Item& item) {
          const Text path = before(last_part(item.link), ".htm");
          if (contains(item.link, ".htm")) item.id = path.substr(path.rfind('-') + 1);
        },
    .read_page =
        [](Item& item) {
          item.title = rewritten(before(piece(item.page, "<title>", "</"), " | "), {{"/", "／"}, {"*", "×"}});
        },
    .main_pictures = main_pictures,
    .sku_pictures = sku_pictures,
    .sku = {.limit_width = false},
    .description = description,
    .description_rules = {.pages = DescriptionRules::Pages::remote_picture_lines},
    .records = Records::item,
    .record =
        [](Item& item) {
          return item.settings().store.records.title_and_link ? item.title + "\r\n" + http_form(item.link)
                                                              : Text{};
        },
};
