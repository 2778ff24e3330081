#pragma once
// Sorts item links into those that still lead to an item and the others, by words in their pages.
#include "collect/engine.h"

struct LinkRules {
  std::vector<Text> words{};
  bool words_mean_valid = false;  // else they stand in the pages of items that are gone
};

struct CheckedLinks {
  std::vector<Text> valid{}, invalid{};  // lines of folders and data packages stay among the valid ones
  int unopened = 0;                      // no verdict: they stay valid
  int valid_count = 0;                   // of links alone
};

CheckedLinks check_links(const CrawlRun&, const std::vector<Text>& list, const LinkRules&);
