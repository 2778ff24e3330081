// Vmall lists each picture as a path and a name. Older pages do it in a script, and the mobile site's
// interface gives the description; newer ones hold all as data, or an interface has it.
#include "sites/common/site.h"

namespace {

constexpr char older_pictures[] = "var _imgName", newer_data[] = "id=\"__NEXT_DATA__\"";

// Reads a text whose letters and slashes may be written as entities or escapes.
Text plain(View text) {
  return decode_numeric_entities(json_unescape(text));
}

RemotePicture large_picture(const Item& item, View path, View file) {
  if (path.empty() || file.empty()) return {};
  const Text place = "/pimages/" + plain(path) + "800_800_" + plain(trim(file));
  return {"https://" + item.host("pictures", "res.vmallres.com") + replace(place, "//", "/")};
}

Address interface(const Item& item, View question) {
  return "https://" + item.host("product", "openapi.vmall.com") + "/mcp/" + question +
         "&portal=1&version=1&lang=zh_CN&country=CN";
}

// Reads the product out of a newer page.
void read_product(Item& item) {
  Text& product = item.value("product");
  product = json_value(json_value(item.page, "mainData"), "current");
  if (contains(product, "\"groupPhotoList\"")) return;
  const Text question = "product/queryDisplayProductByVersion?sbomCode=&prdId=" + item.id;
  product = json_value(item.ask(interface(item, question), {"\"displayPrdVo\":{"}), "displayPrdVo");
}

std::vector<Text> colours_of(View product) {
  return json_items(json_value(json_value(product, "gbomAttrMappings"), "颜色"));
}

// What a newer page, or an interface, tells of the product in this colour.
Text details(View data, View colour) {
  const Text code = json_value(colour, "sbomCode");
  for (const Text& choice : json_items(json_value(data, "sbomList")))
    if (json_value(choice, "sbomCode") == code) return choice;
  return json_member(json_value(data, "base"), code);
}

RemotePicture large_picture(const Item& item, View data) {
  return large_picture(item, json_value(data, "photoPath"), json_value(data, "photoName"));
}

std::vector<RemotePicture> main_pictures(Item& item) {
  std::vector<RemotePicture> found;
  const Text& product = item.value("product");
  const std::vector<Text> colours = colours_of(product);
  Text list = colours.empty() ? Text{} : json_value(details(product, colours[0]), "groupPhotoList");
  if (list.empty()) list = json_value(product, "groupPhotoList");
  for (const Text& picture : json_items(list)) found.push_back(large_picture(item, picture));
  for (const Text& entry :
       entries(text_between_markers(item.page, "var _imgName,", "</script>"), "{name:\"", ""))
    found.push_back(large_picture(item, piece(entry, " path:\"", "\""), before(entry, "\"")));
  return found;
}

std::vector<RemotePicture> colours(Item& item) {
  std::vector<RemotePicture> found;
  const Text& product = item.value("product");
  const std::vector<Text> listed = colours_of(product);
  Text codes;
  for (const Text& colour : listed) codes += ",%22" + json_value(colour, "sbomCode") + "%22";
  for (const Text& colour : listed) {
    Text told = details(product, colour);
    if (!contains(told, "\"photoName\""))
      told = details(item.ask(interface(item, "querySbomByCodes?sbomCodes=[" + codes.substr(1) + "]"),
                              {"\"sbomList\":["}),
                     colour);
    found.push_back(large_picture(item, told));
    found.back().name = json_value(colour, "attrValue");
  }
  for (const Text& entry :
       entries(text_between_markers(item.page, "var _imgName", "</script>"), " name : \"", "")) {
    found.push_back(
        large_picture(item, piece(entry, "photoPath : \"", "\""), piece(entry, "photoName : \"", "\"")));
    found.back().name = decode_numeric_entities(json_string(entry));
  }
  return found;
}

Text newer_description(Item& item) {
  Text html = json_value(item.page, "querySkuPicDetailResp");
  if (html.find_first_of("{[") == 0) {  // It is the first text with a tag, whatever its name is.
    const std::size_t tag = std::min(find(html, "<"), find(html, "\\u003c"));
    const std::size_t begin = find_last(html, ":\"", tag);
    html = tag == Text::npos || begin == Text::npos ? Text{} : json_string(View(html).substr(begin + 2));
  }
  if (html.empty()) item.lacks_for_now("华为商城没有给出描述。");
  return html;
}

Text description(Item& item) {
  if (!contains(item.page, older_pictures)) return newer_description(item);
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
    .page = {.marks = {older_pictures, newer_data}},
    .read_page =
        [](Item& item) {
          if (!contains(item.page, older_pictures)) read_product(item);
          item.title = json_value(item.value("product"), "name");
          if (!item.title.empty()) return;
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
