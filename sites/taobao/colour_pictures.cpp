#include "sites/taobao/colour_pictures.h"

#include <algorithm>
#include <array>

#include "sites/taobao/main_pictures.h"
#include "sites/taobao/page_cuts.h"
#include "sites/taobao/scripted_item.h"

namespace {

struct Cut {
  View begin{}, end = "\"";
};
constexpr Cut in_script{"name\":\""}, in_title{"title=\""}, in_alt{"alt=\""}, in_span{"<span>", "</span>"};

// A form of pages that show their colours in a list, which ends with "</ul>".
struct ColourList {
  View sign;
  std::array<Cut, 2> names;  // where an entry has its name; the first that is there counts
  std::size_t large = 0;     // the place of the large picture among an entry's addresses
  bool in_parts = false;     // the colours stand in all lists with this sign
};
constexpr ColourList list_on_1688(View sign) {
  return {sign, {in_script, in_alt}, 1};
}
constexpr ColourList colour_lists[] = {
    {"tb-img", {in_span, in_title}},
    {">颜色分类</dt>", {in_span, in_title}},
    list_on_1688("prop prop-single"),
    {">颜色</dt>", {in_title, in_span}},
    list_on_1688(">颜色</span>"),
    list_on_1688(">花型</span>"),
    list_on_1688(">花纹</span>"),
    list_on_1688(">图案</span>"),
    list_on_1688(">图形</span>"),
    list_on_1688(">外观颜色</span>"),
    list_on_1688(">规格</span>"),
    {"sku-attr sku-color clearfix", {in_script, in_title}},
    {"sku-attr-list util-clearfix", {in_script, in_title}, 0, true},
};

// Tmall tells a colour's picture and name elsewhere in the page, behind the colour's number.
SaleValue colour_by_number(View page, const Text& number) {
  SaleValue colour;
  std::vector<Text> values = page_values(page, number + ";");
  values.push_back(text_between_markers(page, number + "\":{\"colorMaterialImg\":\"", "\""));
  for (Text& value : page_values(page, "\"" + number)) values.push_back(std::move(value));
  for (const Text& value : values) {
    const bool is_picture = names_picture(value);
    Text& told = is_picture ? colour.picture : colour.name;
    if (told.empty() && (is_picture || !contains(value, "{"))) told = value;
  }
  return colour;
}

SaleValue colour_of(View entry, const ColourList& list, View page) {
  const Text number = text_between_markers(entry, "data-value=\"", "\"");
  SaleValue colour = contains(number, ":") ? colour_by_number(page, number) : SaleValue{};
  std::vector<RemotePicture> own = pictures(entry, {.cut_at = {")", "'", "&quot;"}});
  std::erase_if(own, [](const RemotePicture& picture) {
    return !names_picture(picture.url) || contains(picture.url, "lazyload.png");
  });
  if (colour.picture.empty() && !own.empty()) colour.picture = own[std::min(list.large, own.size() - 1)].url;
  for (const Cut& name : list.names)
    if (colour.name.empty()) colour.name = text_between_markers(entry, name.begin, name.end);
  colour.id = contains(number, ":") ? number : colour.name;
  return colour;
}

std::vector<SaleValue> listed_colours(View text, const ColourList& list, View page) {
  std::vector<SaleValue> colours;
  for (const Text& block : entries(text, list.sign, "</ul>")) {
    for (const Text& entry : entries(block, "<li", "</li>")) colours.push_back(colour_of(entry, list, page));
    if (!list.in_parts) break;
  }
  return colours;
}

// Reads a colour out of the data of a script.
SaleValue scripted_colour(View json) {
  SaleValue colour;
  for (const auto& [key, value] : json_members(json)) {
    if (colour.picture.empty() && names_picture(value)) colour.picture = value;
    if (key == "name" || key == "propertyValueDisplayName") colour.id = colour.name = value;
  }
  return colour;
}

std::vector<SaleValue> scripted_colours(View page) {
  std::vector<SaleValue> colours;
  for (const Text& property : json_items(json_value(page, "skuProps")))
    for (const Text& colour : json_items(json_value(property, "value")))
      colours.push_back(scripted_colour(colour));
  for (const Text& property : entries(page, "\"skuPropertyValues\"", ""))
    for (const Text& colour : json_items(property)) colours.push_back(scripted_colour(colour));
  return colours;
}

std::vector<SaleValue> with_pictures(std::vector<SaleValue> colours) {
  std::erase_if(colours, [](const SaleValue& colour) { return colour.picture.empty(); });
  for (SaleValue& colour : colours) {
    colour.picture = full_size(colour.picture);
    colour.name = rewritten(colour.name, {{"\"", "）"}, {"(", "（"}, {")", "）"}});
  }
  return colours;
}

}  // namespace

std::vector<SaleValue> shown_colours(View page, View link) {
  if (auto scripted = scripted_item(page)) return with_pictures(std::move(scripted->values));
  // On pages that scripts have built, any list may look like one of colours, so only the data counts.
  if (listed_gallery(page).pictures.empty() && !main_gallery(page).pictures.empty())
    return with_pictures(scripted_colours(page));
  // Here two signs of lists with colours mean something else.
  Text text = replace(page, "tb-img-alias", "");
  if (contains(link, "world.taobao.com")) text = replace(text, "class=\"tb-img\"", "");

  std::vector<ColourList> lists(std::begin(colour_lists), std::end(colour_lists));
  const Text property = piece(page, "prop\":\"", "\""), label = ">" + property + "</span>";
  if (!property.empty()) lists.push_back(list_on_1688(label));
  for (const ColourList& list : lists)
    if (auto colours = with_pictures(listed_colours(text, list, page)); !colours.empty()) return colours;
  return with_pictures(scripted_colours(page));
}

std::vector<RemotePicture> colour_pictures(View page, View link) {
  std::vector<RemotePicture> pictures;
  for (const SaleValue& colour : shown_colours(page, link)) pictures.push_back({colour.picture, colour.name});
  return pictures;
}
