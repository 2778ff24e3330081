#pragma once
// Files and folders. Local paths are always std::filesystem::path, never Text: a home folder may hold
// characters that clean_text changes.
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <stop_token>
#include <vector>

#include "platform/text_codec.h"

using Path = std::filesystem::path;

// The path for a name or relative path in one of the program's texts. "\" parts folders like "/".
Path to_path(View text);
Text to_text(const Path&);
Path with_home(const Path& typed);  // "a" and "~/a" mean a file in the user's home folder

bool make_folders(const Path&);         // with all folders above; true when the folder is there afterwards
bool make_private_folder(const Path&);  // as make_folders, but no other user can look into it
bool can_write_in(const Path& folder);  // the folder is made when it is missing
bool has_room(const Path& folder);      // whether the disk has room for some small files
std::optional<Bytes> read_file(const Path&);          // nullopt: missing or unreadable
Bytes read_beginning(const Path&, std::size_t most);  // "": missing or unreadable, too
bool write_file(const Path&, View bytes);             // the file is written whole or not at all
bool append_file(const Path&, View bytes);            // whole or not at all
// The same for files that hold texts.
Text read_text(const Path&);  // "": missing or unreadable, too
bool write_text(const Path&, View text);
bool append_text(const Path&, View text);
bool append_note(const Path&, View text);  // as append_text, but nobody waits until the disk has it
bool remove_file(const Path&);             // true when it is gone afterwards
bool file_exists(const Path&);             // true for a folder, too
// Whether nothing is there but an empty folder, or a file that is empty or full of zeros, as a power cut or a
// failing disk leaves it.
bool is_free(const Path&);
bool move_file(const Path& from, const Path& to);  // false: something is there already
// Removes the unfinished files that a crash left in a folder and in those below it.
void remove_temporary_files(const Path& folder);
void remove_temporary_files_in(const Path& folder);  // only in the folder itself, which may be large
Path temporary_place(const Path& folder);            // for a file whose name isn't known yet

// A file that is being written. It gets its name only when it is whole, and then replaces the file that had
// this name at the beginning. A file that somebody else puts there meanwhile is never replaced.
class NewFile {
 public:
  explicit NewFile(Path place);        // makes the folder, too, when it is missing
  NewFile(Path place, Path finished);  // `finished` is a temporary file that is whole already
  ~NewFile();                          // removes the file, unless finish() returned true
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

// Holds the disk that a folder lies on: no other one gets its number, and a network's stays mounted.
class HeldDisk {
 public:
  HeldDisk(const Path& folder);  // Where there is none yet, the nearest folder above it counts.
  ~HeldDisk();
  HeldDisk(const HeldDisk&) = delete;
  HeldDisk& operator=(const HeldDisk&) = delete;
  bool has_folder() const;

 private:
  const Path folder_;
  int file_ = -1;
  std::uint64_t number_ = 0;
};

// Writes files to the disk, the first one first, and waits for that. The system would do it half a minute
// later. False: the disk has lost one, or a stop was asked for. A file that the user has moved away is not
// missed, but the disk must still have the folder.
// The system tells of a loss only once, and goes on to read the file from its memory as if all were well. So
// `note_loss` is called also when the disk gives up long after a stop, or after the end of this program. It
// runs in another process, which can only write files.
bool disk_has(std::vector<Path> files, const HeldDisk&, const std::function<void()>& note_loss,
              const std::stop_token&);

Path config_folder();  // $XDG_CONFIG_HOME/kolvane
Path data_folder();    // $XDG_DATA_HOME/kolvane
