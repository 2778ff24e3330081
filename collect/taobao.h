#pragma once
// Lists of Taobao, Tmall and Jiyoujia shops: their pages hold the address of a list that a script fills in.
#include "collect/route.h"

Text taobao_item(const Crawl&, View id);  // The item's link, on the site to which the list belongs.
std::vector<Text> taobao_items(Crawl&, View list);

const Text& taobao_page_at(Crawl&, const Text& address);  // "": it isn't there, or shows no shop.
// Newer shops have no list in their page, only the numbers that their script asks with.
bool is_newer_taobao_shop(View page);

// Where the user passes the check that Taobao shows in place of a list when it doubts that a person asks.
PageRequest taobao_check(Crawl&, View answer);
