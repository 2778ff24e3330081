#pragma once
// The categories into which a shop has sorted its items.
#include "collect/engine.h"

struct Category {
  Text address{}, title{};
};

struct Categories {
  Text shop{};  // its name
  std::vector<Category> rows{};
  Text problem{};  // why there are none
};

// `shop`: as category_shop_at gives it.
Categories read_categories(const CrawlRun&, const Text& shop);
