#pragma once
// Reads values out of the pages of Taobao, Tmall, 1688 and AliExpress, which have much in common.
#include "sites/common/site.h"

// All values that a page's scripts and attributes give to a name, however it is written: name : '…',
// "name":"…", name="…", name=5&…
std::vector<Text> page_values(View page, View name);
Text page_value(View page, View name);  // the first of page_values

// The price of each combination that can be bought. Its key names the choices: "1627207:28341;20549:44", or
// on 1688 "黑色&gt;XL".
std::vector<JsonMember> skus_in(View page);
// The item's properties as the scripts of newer pages tell them: 货号, 材质 …
std::vector<JsonMember> item_facts(View page);
Text item_fact(View page, View name);

Video item_video(const Item&, const Text& address, View ending);  // its file gets the item's id as name

View without_scheme(View address);  // for comparing: pages name a picture with http, https or neither
