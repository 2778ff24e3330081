#pragma once
// 历史下图.txt: every link that was downloaded, with its time in front.
#include <unordered_set>
#include <vector>

#include "platform/files.h"

class History {
 public:
  explicit History(Path file);
  std::unordered_set<Text> items() const;  // The names of all items in the history.
  bool add(const std::vector<Text>& links);

 private:
  Path file_;
};
