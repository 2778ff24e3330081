#pragma once
// What earlier runs of an item fetched into its folder, so that it isn't fetched again.
#include <map>
#include <optional>

#include "platform/files.h"
#include "toolkit/watermark_settings.h"

struct EarlierFile {
  Path file{};    // empty: it was dropped for its size
  Text digest{};  // of the bytes as they came
  int width = 0, height = 0;
};

class EarlierFiles {
 public:
  using Kind = std::optional<PictureKind>;  // none: no picture of the item's lists
  void read(const Path& notes, const Path& item_folder);
  // nullptr: never fetched, or its file is gone.
  const EarlierFile* find(Kind, View url) const;
  void add(Kind, View url, EarlierFile);  // also those of earlier runs, when they are used again
  void write() const;

 private:
  Path notes_{}, folder_{};
  std::map<Text, EarlierFile> earlier_{}, now_{};
};
