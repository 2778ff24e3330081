#pragma once
// Sorts item links into those that still lead to an item and the others, by words in their pages.
#include "collect/engine.h"

struct LinkRules {
  std::vector<Text> words{};
  bool words_mean_valid = false;  // false: the words stand in the pages of items that are gone.
};

struct CheckedLinks {
  std::vector<Text> valid{}, invalid{};  // Lines of folders and data packages count as valid.
  int unopened = 0;                      // Links whose pages could not be judged. They stay in `valid`.
  int valid_count = 0;                   // How many of the lines in `valid` are links.
};

CheckedLinks check_links(const CrawlRun&, const std::vector<Text>& list, const LinkRules&);
