#pragma once
// Newer pages of Taobao and Tmall, where one script tells everything about the item.
#include <optional>

#include "sites/taobao/csv_properties.h"
#include "toolkit/json.h"

struct ScriptedItem {
  std::vector<Text> pictures{}, films{};
  std::vector<SaleValue> values{};  // colours and sizes, as the shop calls them
  std::vector<JsonMember> skus{};   // "1627207:28341;20509:1" and its price
  bool hides_prices = false;        // those of single combinations: "" doesn't mean that one is sold out
  std::vector<JsonMember> facts{};  // 货号, 材质 …
  Text price{}, seller{}, place{}, shop{}, category{};
  Text description{};       // the address of the description's own page
  bool restricted = false;  // the user looked at many items, and gets no description for some hours
};
// Nullopt: it is another page, or one that shows its item in the older way, too.
std::optional<ScriptedItem> scripted_item(View page);
