#pragma once
// What the batch hands to a worker for one link.
#include "visit/batch_tables.h"
#include "visit/visit.h"

struct BatchRunState {
  std::vector<Text> list_lines;  // the link box when the batch started
  int list_total = 0;            // lines
  int list_skipped = 0;          // lines that only name a sub-folder
  int items_done = 1;            // index of the next line, from 1
  Text current_link;             // with the scheme that the line has
  Text link_number_text;         // "3/12"
  int position_number = 0;       // running number of the link
  int position_width = 1;        // digits of the number of links
  int links_started = 0;         // since the latest sub-folder line
  Text category_marker_name;     // sub-folder of the latest sub-folder line
  Text batch_subfolder;          // dated folder of the batch
  Text compound_package_suffix;  // for a data package without a dated folder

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
