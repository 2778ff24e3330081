#pragma once
// What all pages of the Taobao family have in common.
#include "sites/common/site.h"

// What scripts and attributes of a page give this name, in every spelling: name : '…', "name":"…", name="…",
// name=5&…
std::vector<Text> page_values(View page, View name);
Text page_value(View page, View name);  // the first one

std::vector<JsonMember> script_object(View page, View name);

Video item_video(const Item&, const Text& address, View ending);  // named by the item's id

View without_scheme(View address);  // the same picture comes with several
