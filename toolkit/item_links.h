#pragma once
// What links to items look like: those of phones, and those of computers, which the shops' downloaders read.
#include "toolkit/text.h"

// Of phones' links the same item's for computers; any other link as it is.
Text computer_link(View link);
// The same, without what only tells where the user found the item.
Text plain_link(View link);
bool is_item_link(View link);  // with a number that is known to belong to one item alone
// "taobao:123", whatever else such a link says; of any other link its form with http.
Text item_name(View link);
