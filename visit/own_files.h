#pragma once
// The files that the program has written into a folder, in this run and in earlier ones, and the one way to
// write another. A file is the program's only while it holds what was noted of it. Any other is the user's:
// never written over, moved, or taken for a picture.
#include <deque>
#include <map>
#include <optional>
#include <unordered_map>

#include "platform/files.h"
#include "toolkit/watermark_settings.h"
#include "visit/outcome.h"

// What is noted of a file.
struct OwnFile {
  std::optional<PictureKind> kind{};  // none: no picture of an item's lists
  Text url{};                         // of a text that the program made: its name
  Text came{};                        // digest of the bytes as they came, where copies are looked for
  Text made{};                        // what marks and width it was given; "": none
  int width = 0, height = 0;          // 0: not measured
  Path file{};                        // empty: it was left out, for its size or as a copy
  Text written{};                     // digest of the file
  bool found = false;                 // this run has it
};

class OwnFiles {
 public:
  using Kind = std::optional<PictureKind>;
  // Whether a file that an earlier run brought gets the name that it would have now, or keeps its first one.
  enum class Names { renewed, kept };

  OwnFiles(Outcome&, Names);
  void open(const Path& notes, const Path& folder);

  // What this address brought, if its file is still as it was written. Each file is found once in a run: a
  // picture that is listed twice has two. The pointer stays valid until another folder is opened.
  OwnFile* find(Kind, View url, bool also_found = false);
  // One that came with the same bytes from another address.
  OwnFile* find_copy(Kind, View came, bool also_found = false);
  OwnFile* at(const Path& place);  // the program's own file that lies there

  // What a file is to hold: bytes, or those of a temporary file, which is gone afterwards.
  struct Content {
    View bytes{};
    Path finished{};
  };
  struct Saved {
    Path file{};          // empty: it could not be written, and the outcome counts it as failed
    bool is_new = false;  // false: an earlier run wrote the same
  };
  // Under the wanted name, or with "_2" behind it where that is taken: by the user or by another file of this
  // run. It replaces what the same address brought earlier: `known`, where the caller has found it already.
  Saved save(const Path& wanted, OwnFile, const Content&, OwnFile* known = nullptr);
  bool rename(OwnFile&, const Path& wanted);  // what needs no other bytes; false: it is counted as failed
  bool note(OwnFile);                         // what has no file. false: it can't be written down

  bool still_hold(View text) const;  // all files that a text names are where they were
  // Earlier runs knew as many pictures of a kind, and the user hasn't moved them away.
  bool had_no_fewer(PictureKind, std::size_t listed) const;

 private:
  // With the digest of what lies there; of what was left out its address.
  using Place = std::pair<Path, Text>;
  static Place place_of(const OwnFile&);
  void enter(OwnFile);
  bool is_there(const OwnFile&);
  OwnFile* latest(Kind, View url, bool also_found);  // also one that the disk may have lost
  void set_place(OwnFile&, const Path&);
  bool change_names(OwnFile&, OwnFile&);
  bool move(OwnFile&, const Path& place);
  Path free_place(const Path& wanted, const OwnFile& for_file);
  bool make_room(const Path& place, const OwnFile& for_file);
  Saved failed(bool disk_full);

  Outcome& outcome_;
  const Names names_;
  Path notes_{}, folder_{};
  std::deque<OwnFile> files_{};
  std::size_t earlier_ = 0;                     // of them: notes of other runs
  std::map<Place, OwnFile*> by_place_{};        // null: it has left in this run
  std::multimap<Text, OwnFile*> by_address_{};  // one file may have come from several
  // The names that this run has given, as Windows compares them, each with the latest number behind it.
  std::unordered_map<Bytes, int> given_{};
};

// The disk may have lost what is noted there so far: the next run saves all of it anew.
void distrust_notes(const Path& notes);
