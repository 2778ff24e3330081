#pragma once
// The settings file, which follows the rules of Windows profile files: the letters of section and key names
// may have any case, and blanks around "=" and a pair of quotes around a value are dropped. Unknown lines
// stay as they are.
#include <map>
#include <vector>

#include "platform/files.h"

class SettingsFile {
 public:
  explicit SettingsFile(Path file);  // a missing file reads as empty
  const Path& path() const { return file_; }
  Text read(View section, View key, View when_missing = {}) const;
  std::map<Text, Text> section(View name) const;
  void write(View section, View key, View value);  // in memory; line breaks in the value become blanks
  bool save();  // writes the file whole or not at all; true when nothing had changed, too
  // Reads what the user has written into the file meanwhile. Values that the program set and hasn't saved yet
  // stay.
  bool take_edits();  // true: the file had changed

 private:
  struct Line {
    Text section{}, key{}, value{}, raw{};
  };
  struct Change {
    Text section, key, value;
  };
  void read_lines(View bytes);
  bool apply(const Change&);  // false: the value was the same already
  std::vector<Line>::const_iterator find(View section, View key) const;

  Path file_;
  std::vector<Line> lines_;
  std::vector<Change> unsaved_;
  Bytes on_disk_;
  bool readable_ = true;  // a file that is there but could not be read is never written over
};
