#pragma once
// What the batch hands to a worker for one link, and what the worker gives back.
#include <set>
#include <stop_token>
#include <unordered_map>

#include "platform/browser/pages.h"
#include "platform/http.h"
#include "toolkit/settings.h"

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

// Which link a folder or file was made for, also in earlier runs: two items never share one.
class FolderBook {
 public:
  explicit FolderBook(Path file) : file_(std::move(file)) {}  // read when it is first asked
  // `wanted`, or with "_2", "_3"… when another link has it. The same link gets its own again.
  Path claim(const Path& wanted, View link);
  bool take(const Path& place, View link);   // false: it is another link's
  void adopt(const Path& place, View link);  // a file that no link is known for
  Path notes(const Path& folder) const;      // where its item keeps what it knows of its files

 private:
  using Owners = std::unordered_map<Bytes, Text>;  // path, as Windows compares it, to link
  Owners& owners();
  void write_down(const Bytes& path, const Text& owner);
  Path notes_of(const Bytes& path) const;

  std::optional<Owners> owners_;
  // The latest number for each wanted path, so that a thousand files of one name don't take ever longer.
  std::unordered_map<Bytes, int> last_claimed_;
  Path file_;
};
Path numbered(const Path& place, int number);  // "name_2.jpg"; 1 leaves it as it is
Bytes compare_form(const Path&);               // equal for two paths that Windows takes for one

// The tables that every item of a batch adds a row to. Each batch makes its own and so begins them anew.
class BatchTables {
 public:
  // Rows come without line end. The head stands in front of the first one.
  bool add_row(const Path& file, View head, View row);

 private:
  std::set<Path> begun_;
};

// The window as a worker sees it. Every call may come from any thread.
class ItemHost {
 public:
  virtual ~ItemHost() = default;
  virtual Settings settings() = 0;          // as they stand now; asked anew when a step begins
  virtual void status(const Text&) = 0;     // 标签1
  virtual void counter(const Text&) = 0;    // 透明标签4
  virtual void progress(int position) = 0;  // 进度条1, 0 to 100
};

struct Outcome {
  bool page_found = false;  // the page came with the mark it must carry
  bool try_again = false;   // something failed that a later try could mend: the link stays in the box
  int new_files = 0;
  int failed = 0;          // files that did not come
  bool disk_full = false;  // stops the batch
  bool finished() const { return page_found && !try_again; }
};

struct ItemRun {
  const BatchRunState& batch;
  ItemHost& host;
  Http& http;
  Pages& pages;
  FolderBook& folders;
  BatchTables& tables;
  std::stop_token stop;
};
