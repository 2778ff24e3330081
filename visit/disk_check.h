#pragma once
// Tells whether the disk has all files that one item or album has saved since the check began.
#include "visit/folder_book.h"
#include "visit/own_files.h"

class DiskCheck {
 public:
  DiskCheck(const FolderBook& folders, const Path& save_folder) : folders_(folders), disk_(save_folder) {}

  // Waits until the disk has written them. If it has lost some, the next run saves all of them anew.
  void end(Outcome& outcome) const {
    if (disk_.has_all()) return;
    outcome.try_again = outcome.disk_full = outcome.disk_failed = true;
    for (const Path& notes : folders_.notes_since(begin_)) distrust_notes(notes);
  }

 private:
  const FolderBook& folders_;
  const DiskWatch disk_;
  const std::filesystem::file_time_type begin_ =
      std::filesystem::file_time_type::clock::now() -
      std::chrono::seconds(1);  // the times of files are less exact
};
