#pragma once
// The settings file, by the rules of Windows profile files: GBK, section and key names in any letter case,
// blanks around "=" and a pair of quotes around a value dropped. Unknown lines stay as they are.
#include <map>
#include <vector>

#include "platform/files.h"

class SettingsFile {
 public:
  explicit SettingsFile(Path file);  // a missing file reads as empty
  const Path& path() const { return file_; }
  Text read(View section, View key, View when_missing = {}) const;
  std::map<Text, Text> section(View name) const;
  void write(View section, View key, View value);  // in memory; line breaks become blanks
  bool save();                                     // one atomic write; true when nothing had changed
  // What the user wrote into the file meanwhile. Values that were written here and not yet saved stay.
  bool take_edits();  // true: there was something new

 private:
  struct Line {
    Text section{}, key{}, value{}, raw{};
  };
  struct Change {
    Text section, key, value;
  };
  void read_lines(View bytes);
  bool apply(const Change&);  // false: it stood so
  std::vector<Line>::const_iterator find(View section, View key) const;

  Path file_;
  std::vector<Line> lines_;
  std::vector<Change> unsaved_;
  Bytes on_disk_;
  bool readable_ = true;  // a file that is there but could not be read is never written over
};
