#pragma once
// Files and folders. Local paths are always std::filesystem::path, never Text: a home folder may hold
// letters that GBK lacks.
#include <filesystem>
#include <optional>

#include "platform/text_codec.h"

using Path = std::filesystem::path;

Path to_path(View text);  // a name or relative path of the program's own texts; "\" parts folders like "/"
Text to_text(const Path&);
Path with_home(const Path& typed);  // "a" and "~/a" are in the user's home folder

bool make_folders(const Path&);               // with parents; true when it is there afterwards
bool make_private_folder(const Path&);        // the same; others on this computer can't look into it
bool can_write_in(const Path& folder);        // made when it is missing
bool has_room(const Path& folder);            // for some small files
std::optional<Bytes> read_file(const Path&);  // nullopt: missing or unreadable
bool write_file(const Path&, View bytes);     // whole or not at all: temporary name, then rename
bool append_file(const Path&, View bytes);    // whole or not at all
bool append_note(const Path&, View bytes);  // the same without waiting for the disk: a power cut may lose it
bool remove_file(const Path&);              // true when it is gone afterwards
bool file_exists(const Path&);              // or a folder
bool move_file(const Path& from, const Path& to);  // false where something lies there
// What a crash left behind in a folder and those below it.
void remove_temporary_files(const Path& folder);
void remove_temporary_files_in(const Path& folder);  // only there: for a folder of any size
Path temporary_place(const Path& folder);            // for a file whose name depends on what will come

// A file in the making: it takes its name only when it is whole, in place of the older one that lay there
// when it was begun. What somebody else puts there meanwhile is never written over.
class NewFile {
 public:
  explicit NewFile(Path place);        // makes its folder when that is missing
  NewFile(Path place, Path finished);  // of a temporary file that is whole already
  ~NewFile();                          // nothing stays unless finish() said true
  NewFile(const NewFile&) = delete;
  NewFile& operator=(const NewFile&) = delete;
  bool write(View bytes);
  bool finish();
  bool disk_full() const { return disk_full_; }

 private:
  bool failed();
  Path place_, temporary_;
  bool replaces_ = file_exists(place_);
  int file_ = -1;
  bool disk_full_ = false;
};

// The disk below a folder, from now on. What is written goes there in the background; if that fails, the
// system says so only once, and goes on to read the lost files well from its memory.
class DiskWatch {
 public:
  explicit DiskWatch(Path folder);
  ~DiskWatch();
  DiskWatch(const DiskWatch&) = delete;
  DiskWatch& operator=(const DiskWatch&) = delete;
  bool has_all() const;  // waits for it. false: something that was written is lost

 private:
  int folder_ = -1;
};

Path config_folder();  // $XDG_CONFIG_HOME/kolvane
Path data_folder();    // $XDG_DATA_HOME/kolvane
