#pragma once
// What a data package tells about an item's colours, sizes and other properties. A property and one of its
// values have numbers, which pages and packages write as "pid:vid".
#include <functional>

#include "sites/common/site.h"

struct SaleValue {  // a colour or size that can be chosen
  Text id{};        // pid:vid; of a colour on 1688 its name
  Text name{}, picture{};
};
std::vector<SaleValue> sale_values(View page);

// "price:100::pid:vid;pid:vid;" for each combination that can be bought; 100 is the stock.
Text sku_props(View page, const Options& price_rule);

struct CategoryProperties {
  Text known{};                     // "pid:vid;"
  Text input_ids{}, input_texts{};  // "pid," and "text,", in step: values that have no number
  Text certificate{};               // of the product safety mark
};
// Asks for the numbers of a name and its value: "pid:vid;", with vid 0 for a value without one.
using PropertyLookup = std::function<Text(const Text& name, const Text& value)>;
CategoryProperties category_properties(View page, const PropertyLookup&);

// The service that knows the numbers. Its address and signature are settings; without them it stays quiet.
PropertyLookup property_service(Item&, const Text& category);
