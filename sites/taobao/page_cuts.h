#pragma once
// What all pages of the Taobao family have in common.
#include "sites/common/site.h"

// What scripts and attributes of a page give this name, in every spelling: name : '…', "name":"…", name="…",
// name=5&…
std::vector<Text> page_values(View page, View name);
Text page_value(View page, View name);  // the first one

// The price of each combination that can be bought, by its choices: "1627207:28341;20549:44", on 1688
// "黑色&gt;XL".
std::vector<JsonMember> skus_in(View page);
// What the scripts of newer pages tell of the item itself: 货号, 材质 …
std::vector<JsonMember> item_facts(View page);
Text item_fact(View page, View name);

Video item_video(const Item&, const Text& address, View ending);  // named by the item's id

View without_scheme(View address);  // the same picture comes with several
