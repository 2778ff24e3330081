#pragma once
// What the engine itself keeps of a running item, and its steps.
#include <algorithm>

#include "sites/common/naming.h"
#include "sites/common/site.h"
#include "toolkit/marks.h"
#include "visit/own_files.h"

Text kind_title(const Settings&, Kind);  // the name of its folder
constexpr View made_jpeg = "jpg";        // noted of a picture that came as WebP, behind its marks and width

// What a hook of the shop gave.
template <class Value>
struct Given {
  Value value{};
  bool whole = true;  // false: it asked in vain for an answer
};
using ListedPictures = Given<std::vector<RemotePicture>>;

struct Work : Item {
  Work(const Site& site, const ItemRun& run) : Item(site, run), site(site), run(run) {}

  const Site& site;
  const ItemRun& run;
  std::map<Text, Text, std::less<>> values{};
  std::map<Text, Reading> answers{};  // by address and body
  std::set<const Reading*> missed_answers{};
  int asked_in_vain = 0;  // by the shop's hooks, so far

  Path item_folder{};
  bool beside_others = false;  // its files lie among those of other items
  Text folder_name{}, name_suffix{};
  NameValues names{};
  Text mark_title{};  // in the marks on pictures; "": the item has no title

  int position = 0;                                 // of the progress bar
  std::size_t listed = 0;                           // pictures of the kind at work
  std::int64_t serial = 1;                          // of numbered names
  std::map<Kind, int> kept{};                       // pictures so far
  std::map<std::pair<Kind, Text>, Path> digests{};  // of fetched bytes; no path: dropped for its size
  std::vector<SavedPicture> saved{};
  OwnFiles files{outcome, OwnFiles::Names::renewed};
  OwnFiles& package = run.tables.package(outcome);
  std::optional<ListedPictures> main_pictures{};  // what the page lists, asked once
  Text description_address{};                     // what it names is completed against this
  Text local_description{}, remote_description{};
  bool left_as_it_was = false;  // a kind of pictures, and with it what is told of the item elsewhere
  Text last_remark{};           // the last status of an item that lacks something
  View not_found = site.page.if_missing;  // the last status when page_found stays false

  MarkWords mark_words() const;
  Text marks_noted(const WatermarkSettings&, Kind) const;  // what is noted of a picture that has them
  void advance(int positions);
  void look_whether_whole(const Reading&);  // A page that scripts have changed may lack something.
  // Asks the shop for something of a kind, which is told as missing where an answer lacks.
  template <class Hook, class... More>
  auto ask_shop(Kind kind, Hook hook, const More&... more) {
    const int before = asked_in_vain;
    Given<decltype(hook(*this, more...))> given{hook(*this, more...)};
    given.whole = asked_in_vain == before;
    const Text title = kind_title(settings(), kind);
    if (!given.whole && std::ranges::find(outcome.missing, title) == outcome.missing.end())
      outcome.missing.push_back(title);
    return given;
  }
  // True where an answer lacks that a later try may bring, and earlier runs had no fewer pictures.
  bool leaves_as_it_was(Kind, std::size_t listed, bool whole);
  Path place(const Path& folder, View name) const;  // with a valid name
  const ListedPictures& listed_main_pictures();
};

// One link from its start to its last status line, whatever happens in between.
Outcome run_worker(const Site&, const ItemRun&, void (*steps)(Work&));

void open_folder(Work&);
// For a folder of this link. One of an earlier run whose name differs only by date, time or place in the list
// is its own.
Text lasting_name(Work&, const Path& parent, View link, const NameValues&,
                  const std::function<Text(const NameValues&)>& name_of);
void save_galleries(Work&, const std::vector<RemotePicture>& colours);  // those of the colours' own pages
void save_description(Work&);
void save_reviews(Work&);
// Begins with a data package: the wanted file, or one with "_2" beside it where the user's own lies.
Path open_package(Work&, const Path& wanted);
void write_records(Work&);

bool is_unwanted(const Settings&, View picture_address);  // a gif or png that the user leaves out
Text picture_name(const Work&, const RemotePicture&, Kind, int number);  // without extension
Text gallery_name(const Work&, const RemotePicture&, const Text& colour, int number);
