#include "sites/taobao/scripted_item.h"

#include <algorithm>

#include "sites/taobao/main_pictures.h"
#include "sites/taobao/page_cuts.h"
#include "toolkit/escapes.h"

namespace {

Text price_in(View json) {
  return json_member(json_member(json, "price"), "priceText");
}

// The data of the item. The page's frame has data of the same name.
Text data_of_item(View page) {
  for (Text& data : json_values(page, "res"))
    if (!json_member(data, "item").empty()) return std::move(data);
  return {};
}

// The address without its server: several servers have the same picture.
View path_of(View address) {
  return address.substr(std::min(address.find('/', address.find("//") + 2), address.size()));
}

// The page lists the main pictures twice, and either list may lack some.
std::vector<Text> gallery(View item, View head) {
  std::vector<Text> found;
  for (const View part : {item, head})
    for (const Text& address : json_items(json_member(part, "images"))) {
      const Text url = full_size(address);
      const auto is_same = [&](const Text& known) { return path_of(known) == path_of(url); };
      if (std::ranges::none_of(found, is_same)) found.push_back(url);
    }
  return found;
}

std::vector<SaleValue> choices(View base) {
  std::vector<SaleValue> values;
  for (const Text& property : json_items(json_member(base, "props")))
    for (const Text& value : json_items(json_member(property, "values")))
      values.push_back({json_member(property, "pid") + ":" + json_member(value, "vid"),
                        json_member(value, "name"), full_size(json_member(value, "image"))});
  return values;
}

std::vector<JsonMember> combinations(View base, View details) {
  const std::vector<JsonMember> known = json_members(details);
  std::vector<JsonMember> skus;
  for (const Text& sku : json_items(json_member(base, "skus"))) {
    const auto detail = std::ranges::find(known, json_value(sku, "skuId"), &JsonMember::key);
    skus.push_back({json_value(sku, "propPath"), detail == known.end() ? Text{} : price_in(detail->value)});
  }
  return skus;
}

// The item's properties. Each may stand in only one of three lists.
std::vector<JsonMember> facts_in(View all) {
  std::vector<JsonMember> facts;
  const auto add = [&](const Text& name, const Text& value) {
    if (std::ranges::find(facts, name, &JsonMember::key) == facts.end()) facts.push_back({name, value});
  };
  for (const View list : {"basicParamList", "enhanceParamList"})
    for (const Text& fact : json_items(json_value(all, list)))
      add(json_member(fact, "propertyName"), json_member(fact, "valueName"));
  for (const Text& info : json_items(json_value(json_value(all, "extensionInfoVO"), "infos"))) {
    if (json_member(info, "type") != "BASE_PROPS") continue;
    for (const Text& fact : json_items(json_member(info, "items"))) {
      Text value;
      for (const Text& word : json_items(json_member(fact, "text")))
        value += (value.empty() ? "" : " ") + word;
      add(json_member(fact, "title"), value);
    }
  }
  return facts;
}

// The number of the item's category. It may stand inside a text, where quotes are escaped, and other items
// that the page shows may have one, too.
Text category_in(View scripts, View item_id) {
  for (const Text& members : split(rewritten(Text(scripts), {{"\\"}, {"}", "{"}}), "{")) {
    Text category = json_value(members, "leafCategory");
    const bool is_number = !category.empty() && category.find_first_not_of(decimal_digits) == Text::npos;
    const bool is_of_another = contains(members, "itemId") && !contains(members, item_id);
    if (is_number && !is_of_another) return category;
  }
  return {};
}

std::optional<ScriptedItem> read_item(View page) {
  if (!listed_gallery(page).pictures.empty()) return {};
  const Text all = data_of_item(page);
  const Text item = json_member(all, "item"), head = json_value(all, "headImageVO"),
             base = json_value(all, "skuBase"), skus = json_value(all, "sku2info"),
             id = json_member(item, "itemId");
  ScriptedItem found{.pictures = gallery(item, head),
                     .values = choices(base),
                     .skus = combinations(base, skus),
                     .hides_prices = json_value(all, "hideOtherPrice") == "true",
                     .facts = facts_in(all),
                     .price = price_in(json_value(all, "priceVO")),
                     .seller = json_value(all, "sellerNick"),
                     .place = json_value(all, "deliveryFromAddr"),
                     .shop = json_value(all, "shopId"),
                     .category = category_in(all, id),
                     .description = json_member(item, "pcADescUrl"),
                     .restricted = json_value(all, "pcIdentityRisk") == "true" ||
                                   json_value(all, "pcResistDetail") == "true"};
  if (found.pictures.empty()) return {};
  if (found.category.empty()) found.category = category_in(page, id);
  if (found.price.empty()) found.price = price_in(json_value(skus, "0"));  // the price for all combinations
  for (const Text& film : json_items(json_member(head, "videos")))
    found.films.push_back(json_member(film, "url"));
  return found;
}

}  // namespace

// The latest result is kept, because every step of an item asks for it, and such a page is long.
std::optional<ScriptedItem> scripted_item(View page) {
  if (!contains(page, "__ICE_APP_CONTEXT__")) return {};
  thread_local Text latest;
  thread_local std::optional<ScriptedItem> item;
  if (page != latest) {
    item = read_item(page);
    latest = page;
  }
  return item;
}
