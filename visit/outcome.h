#pragma once
// What came of one visit.
#include <set>
#include <vector>

#include "platform/files.h"

struct Outcome {
  bool page_found = false;  // the page came with the mark it must carry
  bool try_again = false;   // something failed that a later try could mend: the link stays in the box
  int new_files = 0;
  int failed = 0;               // files that did not come
  std::vector<Text> missing{};  // what the user reads that the item lacks: files, but also prices
  int left_undone = 0;     // pictures without the marks or the width that were asked: too large, or damaged
  bool disk_full = false;  // stops the batch
  int pauses = 1;          // as many of the user's pauses before the next link
  // What the disk must have before the visit counts. The notes come first, so that a power cut leaves no file
  // that nobody knows.
  std::set<Path> notes{}, files{};
  bool finished() const { return page_found && !try_again && !disk_full; }
};
