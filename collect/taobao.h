#pragma once
// Lists of Taobao, Tmall and Jiyoujia shops: their pages hold the address of a list that a script fills in.
#include "collect/route.h"

bool is_tmall(const Crawl&);
Text taobao_item(const Crawl&, View id);  // its link, on the site that the list is of
std::vector<Text> taobao_items(Crawl&, View list);

// What Taobao answers in place of a list when it doubts that a person asks.
PageRequest taobao_check(Crawl&, View answer);
// A shop's page, as a visitor gets it or, where that takes a login, as the user's browser shows it.
Text taobao_shop_page(Crawl&, const Text& address);
