#pragma once
// The link box as text: in each line a link, a sub-folder ("-------->女装<--------") or the path of a data
// package. Every function walks the list once, so that 20,000 links are no burden.
#include <optional>
#include <vector>

#include "platform/files.h"

std::optional<Text> subfolder_name(View line);  // nullopt: the line names no sub-folder

// One link in each line, without blanks, empty lines and repeated lines. An undoable edit when it differs.
Text tidy_list(View list);

std::vector<Text> links_in(View text);  // the addresses in a copied text
// What to put behind the list so that it holds these links, on lines of their own; "" when it has them all.
Text missing_links(View list, const std::vector<Text>& links);

// Number of the whole line that is this link, from 0; with http or https alike.
std::optional<int> line_of(View list, View link);

// The list after a file was dropped on it: the lines of a ".txt", or one line more with the path of a ".csv".
// nullopt: another kind of file, unreadable or empty.
std::optional<Text> list_with_file(View list, const Path& file);

// url.txt: the link box of the last time.
class SavedList {
 public:
  explicit SavedList(Path file);
  Text load();  // before the window shows; "" when there is none
  bool save(
      View list);  // one atomic write; false: it failed, or the file could not be read and is left alone

 private:
  Path file_;
  bool readable_ = true;
};
