#pragma once
// 历史下图.txt: every link that was downloaded, with its time in front.
#include <unordered_set>

#include "platform/files.h"

class History {
 public:
  explicit History(Path file);
  std::unordered_set<Text> items() const;  // by their names
  bool add(View link);                     // one line more

 private:
  Path file_;
};
