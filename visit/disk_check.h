#pragma once
// Whether the disk holds what one item or album has saved, from here on.
#include "visit/folder_book.h"
#include "visit/own_files.h"

class DiskCheck {
 public:
  DiskCheck(const FolderBook& folders, const Path& save_folder) : folders_(folders), disk_(save_folder) {}

  // Waits for the disk. What it may have lost is saved anew by the next run.
  void end(Outcome& outcome) const {
    if (disk_.has_all()) return;
    outcome.try_again = outcome.disk_full = outcome.disk_failed = true;
    for (const Path& notes : folders_.notes_since(begin_)) distrust_notes(notes);
  }

 private:
  const FolderBook& folders_;
  const DiskWatch disk_;
  const std::filesystem::file_time_type begin_ =
      std::filesystem::file_time_type::clock::now() - std::chrono::seconds(1);  // files have a coarser clock
};
