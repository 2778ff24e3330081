#pragma once
// What a data package tells about an item's colours, sizes and other properties. A property and one of its
// values have numbers, which pages and packages write as "pid:vid".
#include <functional>

#include "sites/common/site.h"

struct SaleValue {  // a colour or size that buyers can choose
  Text id{};        // "pid:vid"; on 1688 a colour's name
  Text name{}, picture{};
};
std::vector<SaleValue> sale_values(View page);

struct SkuProps {
  // "price:100::pid:vid;pid:vid;" for each combination that can be bought. Each one gets a stock of 100.
  Text text{};
  bool at_item_price = false;  // some have the item's price, because the page hides their own
};
SkuProps sku_props(View page, const Options& price_rule);

struct CategoryProperties {
  Text known{};                     // "pid:vid;" for each value that has a number
  Text input_ids{}, input_texts{};  // "pid," and "text," for each value that has none
  Text certificate{};               // the number of the product's safety mark
};
// Asks for the numbers of a property and its value by their names: "pid:vid;". A value without a number has
// the vid 0.
using PropertyLookup = std::function<Text(const Text& name, const Text& value)>;
CategoryProperties category_properties(View page, const PropertyLookup&);

// The service that knows the numbers of properties. The user may set its address and signature; without them
// it is never asked.
PropertyLookup property_service(Item&, const Text& category);
