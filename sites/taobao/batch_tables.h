#pragma once
// The tables of a whole batch that only the Taobao family has, and what the listing mode (刊登模式) adds.
#include "sites/common/site.h"

void add_sku_rows(Item&);      // SKU记录.xls: every colour and size with its price
void add_article_rows(Item&);  // Kolvane.xls: the item, its colours and sizes as articles of another shop
void copy_to_article(Item&, const SavedPicture&);  // copies a colour's picture into the article's folder
