#pragma once
// A Taobao, Tmall or 1688 item as a row of a data package.
#include "sites/common/site.h"

// Reads out of an item's page what listing tools and records want to know.
Text item_title(View page);    // without the name of the shop behind it
double item_price(View page);  // the lowest of a range; 0: the page tells none
Text seller_nick(const Item&);
Text selling_point(View page);
Text food_facts(View page);  // "key:value;"

// Writes the item's row and pictures, when the user wants data packages. The row holds the descriptions, so
// it is written near the end of an item.
void export_data_package(Item&);
