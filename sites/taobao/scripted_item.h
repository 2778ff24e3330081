#pragma once
// Newer pages of Taobao and Tmall: one script tells all of the item.
#include <optional>

#include "sites/taobao/csv_properties.h"
#include "toolkit/json.h"

struct ScriptedItem {
  std::vector<Text> pictures{}, films{};
  std::vector<SaleValue> values{};  // colours and sizes, as the shop calls them
  std::vector<JsonMember> skus{};   // "1627207:28341;20509:1" and its price
  std::vector<JsonMember> facts{};  // 货号, 材质 …
  Text price{}, seller{}, place{}, shop{};
  Text description{};       // the address of its own page
  bool restricted = false;  // who looked at many items gets no description for some hours
};
// Nothing of other pages, and of those that show the item in the older way, too.
std::optional<ScriptedItem> scripted_item(View page);
