#pragma once
// The link box as text: in each line a link, a sub-folder ("-------->女装<--------") or the path of a data
// package. Every function walks the list once, so that 20,000 links are no burden.
#include <functional>
#include <optional>
#include <vector>

#include "platform/files.h"

// One link in each line, without blanks, empty lines and repeated lines. An undoable edit when it differs.
Text tidy_list(View list);
int repeated_links(View list);  // that it leaves out
// The list without some of its links, nor the folders that it loses the last link of.
Text without_links(View list, const std::function<bool(const Text& link)>& leaves);

std::vector<Text> links_in(View text);       // the addresses in a copied text
std::vector<Text> links_in_page(View html);  // of products that were marked in a browser
// A copied text as lines of the list: links, sub-folders and packages without the words around them.
// "" when it holds none.
Text lines_in(View text);
// What to put behind the list so that it holds these links, on lines of their own; "" when it has them all.
Text missing_links(View list, const std::vector<Text>& links);

// The list with more links, which may stand in folders. Those without one go in front of the first folder.
Text list_with(View list, View more);

// The list after a file was dropped on it: the lines of a ".txt", or one line more with the path of a ".csv".
// nullopt: another kind of file, unreadable or empty.
std::optional<Text> list_with_file(View list, const Path& file);

// url.txt: the link box of the last time. Finished links are noted in a file beside it, so that a long list
// isn't written anew for each of them.
class SavedList {
 public:
  explicit SavedList(Path file);
  Text load();  // before the window shows; "" when there is none
  // One atomic write; false: it failed, or the file could not be read and is left alone.
  bool save(View list);
  bool remove(View line);  // the first one that is equal

 private:
  Path file_, finished_file_;
  Text stamp_;  // tells which url.txt the finished links are missing from
  bool readable_ = true;
};
