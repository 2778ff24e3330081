#pragma once
// A Taobao, Tmall or 1688 item as a row of a data package.
#include "sites/common/site.h"

// What listing tools and records want to know of an item, out of its page.
Text item_title(View page);    // without the shop's name behind it
double item_price(View page);  // the lowest of a range; 0: the page tells none
Text seller_nick(const Item&);
Text selling_point(View page);
Text food_facts(View page);  // "key:value;"

// Writes the item's row and pictures when the user wants data packages. Needs the descriptions, so it comes
// near the end of an item.
void export_data_package(Item&);
