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
  std::optional<PictureKind> kind{};  // only of an item's pictures
  Text url{};                         // where it came from; of a text that the program made its name
  // The digest of the bytes as they came. With it, a file that came from another address is known again.
  Text came{};
  Text made{};                // which marks and width it was given; "": none
  int width = 0, height = 0;  // 0: not measured
  Path file{};                // empty: it was left out, for its size or as a copy
  Text written{};             // the digest of the file
  bool found = false;         // this run has matched or written it
};

class OwnFiles {
 public:
  using Kind = std::optional<PictureKind>;
  // Whether a file that an earlier run brought gets the name that it would have now, or keeps its first one.
  enum class Names { renewed, kept };

  OwnFiles(Outcome&, Names);
  void begin(Outcome&);                      // another run
  void use(Names names) { names_ = names; }  // from now on
  // The notes of the latest folder are read again only if somebody else has written there.
  void open(const Path& notes, const Path& folder);

  // What an address brought, if its file is still as it was written. A picture that is listed twice has two
  // files, so each is found once in a run, unless `also_found` is asked for. The pointer stays valid until
  // another folder is opened.
  OwnFile* find(Kind, View url, bool also_found = false);
  // A file that came with these bytes, from whatever address.
  OwnFile* find_copy(Kind, View came, bool also_found = false);
  OwnFile* at(const Path& place);         // the program's own file that lies there
  std::vector<OwnFile*> not_found(Kind);  // files of earlier runs that this one hasn't found

  // What a file is to hold: bytes, or those of a temporary file, which is gone afterwards.
  struct Content {
    View bytes{};
    Path finished{};
  };
  struct Saved {
    Path file{};          // empty: it could not be written, and the outcome counts it as failed
    bool is_new = false;  // false: an earlier run wrote the same
  };
  // Saves a file under the wanted name, or with "_2" behind it where the user or another file of this run has
  // that name. What the same address brought earlier is replaced: `known`, if the caller has found it
  // already.
  Saved save(const Path& wanted, OwnFile, const Content&, OwnFile* known = nullptr);
  // Gives a known file that needs no other bytes its present name. False: it failed, which the outcome
  // counts.
  bool rename(OwnFile&, const Path& wanted);
  bool note(OwnFile);  // remembers what has no file; false: there is no room for the note
  // Removes, but for one file, the program's own files without a kind whose addresses begin like this.
  void remove_others(const Path& kept, View beginning);

  bool still_hold(View text) const;  // whether all files that a text names are where they were
  // Whether earlier runs knew as many pictures of a kind, and the user hasn't moved them away.
  bool had_no_fewer(PictureKind, std::size_t listed) const;

 private:
  // A path with the digest of what lies there. What was left out has no path, but its address.
  using Place = std::pair<Path, Text>;
  static Place place_of(const OwnFile&);
  void read_notes();
  bool write_down(const Text& line);
  void enter(OwnFile);
  bool is_there(const OwnFile&);
  OwnFile* latest(Kind, View url, bool also_found);  // also one that the disk may have lost
  OwnFile* found(OwnFile&);
  void await_disk(const Path& place);
  void set_place(OwnFile&, const Path&);
  bool change_names(OwnFile&, OwnFile&);
  bool move(OwnFile&, const Path& place);
  Path free_place(const Path& wanted, const OwnFile& for_file);
  bool make_room(const Path& place, const OwnFile& for_file);
  Saved failed(bool disk_full);

  Outcome* outcome_;
  Names names_;
  Path notes_{}, folder_{};
  std::uintmax_t noted_ = 0;  // the size of the notes, as far as they are known
  std::deque<OwnFile> files_{};
  std::size_t earlier_ = 0;                     // so many of files_ were noted by earlier runs
  std::map<Place, OwnFile*> by_place_{};        // null: the file has left that place in this run
  std::multimap<Text, OwnFile*> by_address_{};  // one file may have come from several addresses
  // The names that this run has given, as Windows compares them, and the latest number that each got.
  std::unordered_map<Bytes, int> given_{};
};

// The disk may have lost what is noted there so far: the next run saves all of it anew.
void distrust_notes(const Path& notes);
