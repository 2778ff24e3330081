#pragma once
// The settings file, by the rules of Windows profile files: GBK, section and key names in any letter case,
// blanks around "=" and a pair of quotes around a value dropped. Unknown lines stay as they are.
#include <map>
#include <vector>

#include "platform/files.h"

class SettingsFile {
 public:
  explicit SettingsFile(Path file);  // a missing file reads as empty
  Text read(View section, View key, View when_missing = {}) const;
  std::map<Text, Text> section(View name) const;
  void write(View section, View key, View value);  // in memory; line breaks become blanks
  void remove(View section, View key);
  bool save();  // one atomic write; true when nothing had changed

 private:
  struct Line {
    Text section{}, key{}, value{}, raw{};
  };
  std::vector<Line>::const_iterator find(View section, View key) const;

  Path file_;
  std::vector<Line> lines_;
  bool readable_ = true;  // a file that is there but could not be read is never written over
  bool changed_ = false;
};
