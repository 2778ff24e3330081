#pragma once
// Which link a folder was made for, also in earlier runs: two items never share one. The program has one
// book; any thread may ask it.
#include <atomic>
#include <mutex>
#include <set>
#include <unordered_map>
#include <vector>

#include "platform/files.h"

class FolderBook {
 public:
  explicit FolderBook(Path file) : file_(std::move(file)) {}  // read when it is first asked
  // Makes a folder: `wanted`, or with "_2", "_3"… where one lies there already. The same link gets its own
  // again. "" when that can't be written down: after the next start, what is saved there would be saved a
  // second time.
  Path claim(const Path& wanted, View link);
  // All that this link has below a folder, whatever their names; and the first of them.
  std::vector<Path> all_below(const Path& parent, View link);
  std::optional<Path> find_below(const Path& parent, View link);
  Path notes(const Path& folder) const;  // where its item keeps what it knows of its files
  // The same for an item without a folder of its own, whose files lie beside those of others.
  Path notes_beside_others(const Path& folder, View link);
  // The notes that tell of this file, wherever earlier versions kept them; "": there are none.
  Path notes_written_with(const Path& file) const;
  // Once there is no room: the folder that takes no more, that of the book or where pictures are saved.
  Path on_full_disk(const Path& save_folder) const;

 private:
  using Owners = std::unordered_map<Bytes, Text>;  // path, as Windows compares it, to the item's name
  // These are called under the lock.
  Owners& owners();
  bool try_to_take(const Path& place, View link);
  void write_down(const Bytes& path, View link);
  std::set<Path> places_of(View link);
  std::optional<Path> own_place(const Path& wanted, View link);
  Path notes_of(const Bytes& path) const;

  std::mutex mutex_;
  std::optional<Owners> owners_;
  // The same by the item, whose name's hash is enough to find it.
  std::unordered_multimap<std::size_t, const Owners::value_type*> by_item_;
  // The latest number for each wanted path, so that a thousand files of one name don't take ever longer.
  std::unordered_map<Bytes, int> last_claimed_;
  std::atomic<bool> writable_ = true;  // false: the latest entry is lost, as on a full disk
  const Path file_;
};

Path numbered(const Path& place, int number);  // "name_2.jpg"; 1 leaves it as it is
Bytes compare_form(const Path&);               // equal for two paths that Windows takes for one
