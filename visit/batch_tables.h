#pragma once
// The tables that every item of a batch adds a row to. Each batch makes its own and so begins them anew.
#include <set>

#include "platform/files.h"

class BatchTables {
 public:
  // Rows come without line end. The head stands in front of the first one.
  bool add_row(const Path& file, View head, View row);

 private:
  std::set<Path> begun_;
};
