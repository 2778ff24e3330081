#pragma once
// What links to items look like: those of phones, and those of computers, which the shops' downloaders read.
#include "toolkit/text.h"

// The same item's link for computers, with the scheme that the link has; any other link as it is.
Text computer_link(View link);
// "taobao:123", whatever else the link says. "" where no number is known to belong to one item alone.
Text item_name(View link);
