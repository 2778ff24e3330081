#pragma once
// The tables that every item of a batch adds rows to.
#include <map>
#include <set>
#include <unordered_set>

#include "platform/files.h"

class BatchTables {
 public:
  BatchTables() = default;
  ~BatchTables();  // the end of the batch
  BatchTables(const BatchTables&) = delete;
  BatchTables& operator=(const BatchTables&) = delete;

  // Rows come without their last line end. The head stands in front of the first one.
  bool add_row(const Path& file, View head, View row);  // the batch begins the table anew
  // Adds to what earlier batches wrote. Of an item that they had, too, only the new rows stay at the end.
  bool add_item(const Path& file, View head, View link, View rows);

 private:
  struct Continued {
    std::uintmax_t earlier_size = 0;
    std::unordered_set<Text> links;  // as the table writes them
  };
  std::set<Path> begun_;
  std::map<Path, Continued> continued_;
};
