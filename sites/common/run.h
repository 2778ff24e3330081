#pragma once
// What the batch hands to a worker for one link.
#include "visit/batch_tables.h"
#include "visit/visit.h"

struct BatchRunState {
  int items_done = 0;            // The batch is at the line with this number, from 1.
  Text current_link;             // The link has the scheme that its line has.
  int position_number = 0;       // The link is the batch's first, second …
  int position_width = 1;        // The number of links has so many digits.
  int links_started = 0;         // So many links have begun since the latest line that names a sub-folder.
  Text category_marker_name;     // The latest such line names this sub-folder.
  Text batch_subfolder;          // The batch has this dated folder.
  Text compound_package_suffix;  // A data package without a dated folder has this behind its name.

  Path folder(const Path& save_folder) const { return save_folder / to_path(batch_subfolder); }
  Path items_folder(const Path& save_folder) const {
    return folder(save_folder) / to_path(category_marker_name);
  }
};

struct ItemRun : VisitRun {
  FolderBook& folders;
  BatchTables& tables;
  const BatchRunState& batch;
};
