#pragma once
// The link box as text: in each line a link, a sub-folder ("-------->女装<--------") or the path of a data
// package. Every function walks the list once, so that 20,000 links are no burden.
#include <functional>
#include <vector>

#include "platform/files.h"

// The list with one link in each line, without blanks, empty lines and repeated lines.
Text tidy_list(View list);
int repeated_links(View list);  // How many links `tidy_list` leaves out.
// The list without the links for which `leaves` is true, and without the folders that lose their last link by
// that.
Text without_links(View list, const std::function<bool(const Text& link)>& leaves);

std::vector<Text> links_in(View text);  // The addresses in a copied text.
// The addresses of products that were marked in a browser and copied.
std::vector<Text> links_in_page(View html);
// A copied text as lines of the list: links, sub-folders and packages without the words around them.
// "" when it holds none.
Text lines_in(View text);
// What to put behind the list so that it holds these links, on lines of their own; "" when it has them all.
Text missing_links(View list, const std::vector<Text>& links);

// The list with the links of `more` that it lacks, and with their folders. Links outside of folders go in
// front of the list's first folder. When the list has all links, it stays as it is.
Text list_with(View list, View more);

// The list after files were dropped on it: the lines of each ".txt" in place of its own, and one line more
// with the path of each ".csv".
Text list_with_files(View list, std::vector<Path> files);

// The file url.txt, which keeps the link box for the next start. Finished links are noted in a file beside
// it, so that a long list isn't written anew for each of them.
class SavedList {
 public:
  explicit SavedList(Path file);
  Text load();  // Called before the window shows; "": there is no saved list.
  // Writes the whole file or nothing. Returns false when that fails, or when the old file could not be read:
  // then it is left alone.
  bool save(View list);
  bool remove(View line);  // Notes the line as finished. Of equal lines only the first one goes.

 private:
  Path file_, finished_file_;
  Text stamp_;  // The digest of the url.txt that the finished links belong to.
  bool readable_ = true;
};
