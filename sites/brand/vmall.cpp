// Vmall: a script lists each picture as a path and a name; the mobile site's interface gives the description.
#include "sites/common/site.h"

namespace {

// Reads a text whose letters and slashes may be written as entities or escapes.
Text plain(View text) {
  return decode_numeric_entities(json_unescape(text));
}

RemotePicture large_picture(const Item& item, View path, View file) {
  if (path.empty() || file.empty()) return {};
  const Text place = "/pimages/" + plain(path) + "800_800_" + plain(trim(file));
  return {"https://" + item.host("pictures", "res.vmallres.com") + replace(place, "//", "/")};
}

std::vector<RemotePicture> main_pictures(Item& item) {
  std::vector<RemotePicture> found;
  for (const Text& entry :
       entries(text_between_markers(item.page, "var _imgName,", "</script>"), "{name:\"", ""))
    found.push_back(large_picture(item, piece(entry, " path:\"", "\""), before(entry, "\"")));
  return found;
}

std::vector<RemotePicture> colours(Item& item) {
  std::vector<RemotePicture> found;
  for (const Text& entry :
       entries(text_between_markers(item.page, "var _imgName", "</script>"), " name : \"", "")) {
    found.push_back(
        large_picture(item, piece(entry, "photoPath : \"", "\""), piece(entry, "photoName : \"", "\"")));
    found.back().name = decode_numeric_entities(json_string(entry));
  }
  return found;
}

Text description(Item& item) {
  const Text sku = "skuId=" + before(piece(item.page, "skulist=\"", "\""), ",");
  const Text& answer =
      item.ask({.url = "//" + item.host("interface", "m.vmall.com") + "/product/prdDetailInfo.json?&" + sku,
                .post = true,
                .body = sku},
               {"rdDetailInfo", "prddetailinfo", "detail\"", "\"success\":true"});
  // The answer has the HTML itself, or an object that holds it.
  const Text key = "prddetailinfo";  // the answer may write it in other letter cases
  const std::size_t at = std::min(find(answer, key, 0, Case::any), answer.size());
  const Text info = json_value(answer, View(answer).substr(at, key.size()));
  return info.empty() || info.starts_with('{') ? json_value(info.empty() ? answer : info, "detail") : info;
}

}  // namespace

extern const Site download_vmall_product{
    .key = "vmall",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "product/"); },
    .read_page =
        [](Item& item) {
          item.title = piece(item.page, "bread-pro-name\">", "</");
          if (item.title.empty()) item.title = piece(item.page, "<title>", "</");
          item.title = plain(item.title);
        },
    .main_pictures = main_pictures,
    .sku_pictures = colours,
    .sku = {.limit_width = false, .always_jpg = true},
    .description = description,
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
