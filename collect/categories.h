#pragma once
// The categories into which a shop has sorted its items.
#include "collect/engine.h"

struct Category {
  Text address{}, title{};
  auto operator<=>(const Category&) const = default;
};

struct Categories {
  Text shop{};  // The shop's name.
  std::vector<Category> rows{};
  Text problem{};  // Why there are no categories.
};

// `shop` is the address that `category_shop_at` gives.
Categories read_categories(const CrawlRun&, const Text& shop);
