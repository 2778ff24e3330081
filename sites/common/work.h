#pragma once
// What the engine itself keeps of a running item, and its steps.
#include <set>

#include "sites/common/earlier_files.h"
#include "sites/common/marks.h"
#include "sites/common/naming.h"
#include "sites/common/site.h"

struct Work {
  const Site& site;
  const ItemRun& run;
  Settings settings{};  // as they stood when the step began
  Outcome outcome{};
  bool given_up = false, folder_refused = false;
  std::map<Text, Text, std::less<>> values{};

  Path folder{};
  bool beside_others = false;  // its files lie among those of other items
  Text folder_name{}, name_suffix{};
  NameValues names{};

  int progress = 0;
  std::int64_t serial = 1;                          // of numbered names
  std::map<Kind, int> kept{};                       // pictures so far
  std::map<std::pair<Kind, Text>, Path> digests{};  // of fetched bytes; no path: dropped for its size
  std::set<Bytes> places{};                         // taken in this run
  std::vector<SavedPicture> saved{};
  EarlierFiles earlier{};  // empty for shops that fetch everything anew
  Text local_description{}, remote_description{};
  View not_found = "商品页打开失败，链接已保留！";  // the last status when page_found stays false

  bool going();                                // asked before each piece of work; false ends them all
  void wait(std::chrono::milliseconds) const;  // a stop request ends it
  void begin_step(View status);
  MarkWords mark_words() const;
  void status(View text);
  void advance(int positions);
  void count_new_file();
  void missed(const Answer&);           // a file that did not come
  bool write(const Path&, View bytes);  // a failure is counted
  bool write(const Path&, const std::vector<View>& parts);
};

// A server that hangs is asked twice, however often one that answers would be.
using Clock = std::chrono::steady_clock;
inline Clock::time_point latest_try() {
  return Clock::now() + std::chrono::seconds(45);
}

// One link from its start to its last status line, whatever happens in between.
Outcome run_worker(const Site&, const ItemRun&, void (*steps)(Item&));

void open_folder(Item&);
void save_description(Item&);
void save_reviews(Item&);
void write_records(Item&);

// Where an address stands in a text.
struct Span {
  std::size_t begin, end;
  View in(View text) const { return text.substr(begin, end - begin); }
};
std::vector<Span> http_addresses(View html);
bool names_picture(View address);  // a page behind any other is passed over

Text kind_title(const Settings&, Kind);                                  // the name of its folder
Text picture_name(const Work&, const RemotePicture&, Kind, int number);  // without extension

// Once more where that may help. With a path the answer goes into that file.
Answer fetch_file(const ItemRun&, const Text& address, const Path* into = nullptr);
