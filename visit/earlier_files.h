#pragma once
// What the program wrote into a folder, in this run and in earlier ones. A file is the program's only while
// it holds what was noted. Any other is the user's: never written over, moved, or taken for a picture.
#include <deque>
#include <map>
#include <optional>

#include "platform/files.h"
#include "toolkit/watermark_settings.h"

struct EarlierFile {
  std::optional<PictureKind> kind{};  // none: no picture of an item's lists
  Text url{};                         // "": a page, a record or another text of the program's own
  Text came{};                        // digest of the bytes as they came
  Text made{};                        // what marks and width it was given; "": none
  int width = 0, height = 0;          // 0: not measured
  Path file{};                        // empty: it was left out, for its size or as a copy
  Text written{};                     // digest of the file
  bool found = false;                 // this run has it
};

// The notes of one folder, in memory and on the disk.
class EarlierFiles {
 public:
  using Kind = std::optional<PictureKind>;
  void read(const Path& notes, const Path& folder);

  // What this address brought, if its file is still as it was written. Each file is found once in a run: a
  // picture that is listed twice has two. The pointer stays valid until other notes are read.
  EarlierFile* find(Kind, View url);
  // One that came with the same bytes from another address.
  EarlierFile* find_copy(Kind, View came, bool also_found);
  EarlierFile* at(const Path& place);  // the program's own file that lies there
  // For files that keep their names: the wanted place, or with "_2" where another file lies. An older one
  // from the same address gives way.
  Path place(const Path& wanted, const EarlierFile&);
  bool still_hold(View text) const;  // all files that it names are where they were
  bool has_earlier_run() const { return earlier_ > 0; }
  std::size_t earlier_count(PictureKind) const;  // of the addresses that it knew
  // To be called before the file gets its name: a crash between the two leaves none that nobody knows. false:
  // it can't be written down.
  bool add(EarlierFile);
  // In the same order. Folders are made when they are missing, and go when they are left empty.
  bool rename(EarlierFile&, const Path& place);
  void remove_moved(const Path& text);  // which lay in another folder, when it is still as it was written

 private:
  // With the digest of what lies there; of what was left out its address.
  using Place = std::pair<Path, Text>;
  static Place place_of(const EarlierFile&);
  void enter(EarlierFile);
  bool is_there(const EarlierFile&);
  void set_place(EarlierFile&, const Path&);
  bool change_names(EarlierFile&, EarlierFile&);
  void remove_empty_folders(Path folder);

  Path notes_{}, folder_{};
  std::deque<EarlierFile> files_{};
  std::size_t earlier_ = 0;                         // of them: notes of other runs
  std::map<Place, EarlierFile*> by_place_{};        // null: it has left in this run
  std::multimap<Text, EarlierFile*> by_address_{};  // one file may have come from several
};
