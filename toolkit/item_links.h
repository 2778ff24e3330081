#pragma once
// Knows the links to items of many shops. Phones and computers have different links to the same item, and the
// shops' downloaders read those for computers.
#include "toolkit/text.h"

// A link for phones becomes the same item's link for computers. Any other link stays as it is.
Text computer_link(View link);
// As computer_link, but without the parts of a link that only tell where the user found the item.
Text plain_link(View link);
bool is_item_link(View link);  // whether its number belongs to one item alone
// One name for all links to an item, such as "taobao:123". Any other link is its own name, with http.
Text item_name(View link);
// What stands behind the colon of that name; "": the link is no item's.
Text item_number(View link);
