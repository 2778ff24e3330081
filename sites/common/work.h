#pragma once
// What the engine itself keeps of a running item, and its steps.
#include "sites/common/naming.h"
#include "sites/common/site.h"
#include "toolkit/marks.h"
#include "visit/earlier_files.h"

struct Work : Item {
  Work(const Site& site, const ItemRun& run) : Item(site, run), site(site), run(run) {}

  const Site& site;
  const ItemRun& run;
  std::map<Text, Text, std::less<>> values{};
  struct Asked {
    Reading reading{};
    bool told = false;  // that it didn't come
  };
  std::map<Text, Asked> answers{};  // by address and body

  Path item_folder{};
  bool beside_others = false;  // its files lie among those of other items
  Text folder_name{}, name_suffix{};
  NameValues names{};
  Text mark_title{};  // in the marks on pictures

  int position = 0;                                 // of the progress bar
  std::size_t listed = 0;                           // pictures of the kind at work
  std::int64_t serial = 1;                          // of numbered names
  std::map<Kind, int> kept{};                       // pictures so far
  std::map<std::pair<Kind, Text>, Path> digests{};  // of fetched bytes; no path: dropped for its size
  std::vector<SavedPicture> saved{};
  EarlierFiles earlier{};                                     // empty for shops that fetch everything anew
  std::optional<std::vector<RemotePicture>> main_pictures{};  // what the page lists, asked once
  Text description_address{};                                 // what it names is completed against this
  Text local_description{}, remote_description{};
  Text last_remark{};                               // the last status of an item that lacks something
  View not_found = "商品页打开失败，链接已保留！";  // the last status when page_found stays false

  MarkWords mark_words() const;
  void advance(int positions);
  const std::vector<RemotePicture>& listed_main_pictures();
};

// One link from its start to its last status line, whatever happens in between.
Outcome run_worker(const Site&, const ItemRun&, void (*steps)(Item&));

void open_folder(Item&);
void save_galleries(Item&, const std::vector<RemotePicture>& colours);  // those of the colours' own pages
void save_description(Item&);
void save_reviews(Item&);
void write_records(Item&);

Text kind_title(const Settings&, Kind);                                  // the name of its folder
Text picture_name(const Work&, const RemotePicture&, Kind, int number);  // without extension
Text gallery_name(const Work&, const RemotePicture&, const Text& colour, int number);
