#include "sites/taobao/scripted_item.h"

#include <algorithm>

#include "sites/taobao/main_pictures.h"
#include "sites/taobao/page_cuts.h"

namespace {

// Of the object itself: those that it holds use the same keys.
Text member(View object, View key) {
  for (JsonMember& each : json_members(object))
    if (each.key == key) return std::move(each.value);
  return {};
}

Text price_in(View json) {
  return member(member(json, "price"), "priceText");
}

// Of the page's data, which its frame has, too.
Text data_of_item(View page) {
  for (Text& data : json_values(page, "res"))
    if (!member(data, "item").empty()) return std::move(data);
  return {};
}

// On whichever of the shop's servers.
View path_of(View address) {
  return address.substr(std::min(address.find('/', address.find("//") + 2), address.size()));
}

// Either list may lack some.
std::vector<Text> gallery(View item, View head) {
  std::vector<Text> found;
  for (const View part : {item, head})
    for (const Text& address : json_items(member(part, "images"))) {
      const Text url = full_size(address);
      const auto is_same = [&](const Text& known) { return path_of(known) == path_of(url); };
      if (std::ranges::none_of(found, is_same)) found.push_back(url);
    }
  return found;
}

std::vector<SaleValue> choices(View base) {
  std::vector<SaleValue> values;
  for (const Text& property : json_items(member(base, "props")))
    for (const Text& value : json_items(member(property, "values")))
      values.push_back({member(property, "pid") + ":" + member(value, "vid"), member(value, "name"),
                        full_size(member(value, "image"))});
  return values;
}

std::vector<JsonMember> combinations(View base, View details) {
  const std::vector<JsonMember> known = json_members(details);
  std::vector<JsonMember> skus;
  for (const Text& sku : json_items(member(base, "skus"))) {
    const auto detail = std::ranges::find(known, json_value(sku, "skuId"), &JsonMember::key);
    skus.push_back({json_value(sku, "propPath"), detail == known.end() ? Text{} : price_in(detail->value)});
  }
  return skus;
}

}  // namespace

std::optional<ScriptedItem> scripted_item(View page) {
  if (!contains(page, "__ICE_APP_CONTEXT__") || !listed_gallery(page).pictures.empty()) return {};
  const Text all = data_of_item(page);
  const Text item = member(all, "item"), head = json_value(all, "headImageVO"),
             base = json_value(all, "skuBase"), skus = json_value(all, "sku2info");
  ScriptedItem found{.pictures = gallery(item, head),
                     .values = choices(base),
                     .skus = combinations(base, skus),
                     .price = price_in(json_value(all, "priceVO")),
                     .seller = json_value(all, "sellerNick"),
                     .place = json_value(all, "deliveryFromAddr"),
                     .shop = json_value(all, "shopId"),
                     .description = member(item, "pcADescUrl")};
  if (found.pictures.empty()) return {};
  if (found.price.empty()) found.price = price_in(json_value(skus, "0"));  // of all together
  for (const Text& film : json_items(member(head, "videos"))) found.films.push_back(member(film, "url"));
  for (const Text& fact : json_items(json_value(all, "basicParamList")))
    found.facts.push_back({member(fact, "propertyName"), member(fact, "valueName")});
  return found;
}
