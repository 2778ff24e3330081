#include "visit/own_files.h"

#include <algorithm>
#include <set>

#include "toolkit/digest.h"
#include "toolkit/links.h"
#include "visit/folder_book.h"

namespace fs = std::filesystem;

namespace {

// Stands in place of the marks of a file that a disk may have lost.
constexpr View lost = "?";

Text address_key(OwnFiles::Kind kind, View url) {
  return (kind ? std::to_string(static_cast<int>(*kind)) : Text("-")) + http_form(url);
}

// Kind and address, digest as it came, width, height, file within the folder, its digest, and how it was
// made.
Text line_of(const OwnFile& file, const Path& folder) {
  const Text place = file.file.empty() ? Text{} : to_text(file.file.lexically_relative(folder));
  return address_key(file.kind, file.url) + "\t" + file.came + "\t" + std::to_string(file.width) + "\t" +
         std::to_string(file.height) + "\t" + place + "\t" + file.written + "\t" + file.made + "\t\n";
}

OwnFile read_line(const std::vector<Text>& parts, const Path& folder) {
  OwnFile file{.url = parts[0].substr(1),
               .came = parts[1],
               .made = parts[6],
               .width = static_cast<int>(number(parts[2])),
               .height = static_cast<int>(number(parts[3])),
               .written = parts[5]};
  if (parts[0][0] != '-') file.kind = static_cast<PictureKind>(parts[0][0] - '0');
  if (!parts[4].empty()) file.file = folder / to_path(parts[4]);
  return file;
}

// Three fields: where a file lay, its digest, and where it lies now. All that was noted of it holds there.
Text line_of_move(const OwnFile& file, const Path& now, const Path& folder) {
  return to_text(file.file.lexically_relative(folder)) + "\t" + file.written + "\t" +
         to_text(now.lexically_relative(folder)) + "\n";
}

void remove_empty_folders(Path folder, const Path& top) {
  std::error_code not_empty;
  while (folder != top && fs::remove(folder, not_empty)) folder = folder.parent_path();
}

}  // namespace

OwnFiles::OwnFiles(Outcome& outcome, Names names) : outcome_(&outcome), names_(names) {}

void OwnFiles::begin(Outcome& outcome) {
  outcome_ = &outcome;
}

OwnFiles::Place OwnFiles::place_of(const OwnFile& file) {
  return {file.file, file.file.empty() ? address_key(file.kind, file.url) : file.written};
}

void OwnFiles::enter(OwnFile file) {
  OwnFile*& known = by_place_[place_of(file)];
  if (!known) known = &files_.emplace_back();
  *known = std::move(file);
  by_address_.emplace(address_key(known->kind, known->url), known);
}

void OwnFiles::open(const Path& notes, const Path& folder) {
  std::error_code missing;
  const bool is_known = notes == notes_ && folder == folder_ && fs::file_size(notes, missing) == noted_;
  notes_ = notes;
  folder_ = folder;
  given_.clear();
  if (!is_known) read_notes();
  for (OwnFile& file : files_) file.found = false;
  std::erase_if(by_place_, [](const auto& entry) { return !entry.second; });
  earlier_ = files_.size();
}

void OwnFiles::read_notes() {
  files_.clear();
  by_place_.clear();
  by_address_.clear();
  const Bytes notes = read_file(notes_).value_or("");
  noted_ = notes.size();
  for (const Text& line : lines(text_from_file(notes))) {
    const std::vector<Text> parts = split(line, "\t");
    if (parts.size() == 3) {
      const auto moved = by_place_.find({folder_ / to_path(parts[0]), parts[1]});
      if (moved != by_place_.end() && moved->second) set_place(*moved->second, folder_ / to_path(parts[2]));
    }
    if (parts.size() == 7 && !parts[0].empty()) enter(read_line(parts, folder_));
    if (line != lost) continue;
    for (OwnFile& file : files_)
      if (!file.file.empty()) file.made = lost;
  }
}

// All that is written is counted: what has another size then was written by somebody else, too.
bool OwnFiles::write_down(const Text& line) {
  noted_ += file_bytes(line).size();
  return append_note(notes_, line);
}

// A file that was renamed has older notes, too. They no longer hold, which shows without reading the file.
bool OwnFiles::is_there(const OwnFile& file) {
  const auto noted = by_place_.find(place_of(file));
  const bool is_latest = noted != by_place_.end() && noted->second == &file;
  return is_latest && !file.file.empty() && at(file.file) == &file;
}

OwnFile* OwnFiles::find(Kind kind, View url, bool also_found) {
  OwnFile* file = latest(kind, url, also_found);
  if (!file || file->made != lost) return file;
  file->found = false;
  return nullptr;
}

OwnFile* OwnFiles::latest(Kind kind, View url, bool also_found) {
  OwnFile* left_out = nullptr;
  const auto [begin, end] = by_address_.equal_range(address_key(kind, url));
  for (auto entry = end; entry != begin;) {  // the latest first
    OwnFile& file = *(--entry)->second;
    if ((file.found && !also_found) || file.kind != kind) continue;
    if (file.file.empty()) {
      left_out = &file;
    } else if (is_there(file)) {
      return found(file);
    }
  }
  return left_out;
}

OwnFile* OwnFiles::found(OwnFile& file) {
  file.found = true;
  await_disk(file.file);
  return &file;
}

void OwnFiles::await_disk(const Path& place) {
  outcome_->files.insert(place);
  outcome_->notes.insert(notes_);
}

OwnFile* OwnFiles::find_copy(Kind kind, View came, bool also_found) {
  for (OwnFile& file : files_) {
    const bool is_copy = file.kind == kind && file.came == came && (also_found || !file.found);
    if (is_copy && is_there(file)) return found(file);
  }
  return nullptr;
}

OwnFile* OwnFiles::at(const Path& place) {
  const auto first = by_place_.lower_bound({place, {}});
  if (first == by_place_.end() || first->first.first != place) return nullptr;
  const Text written = md5_of_file(place);
  const auto known = by_place_.find({place, written});
  return written.empty() || known == by_place_.end() ? nullptr : known->second;
}

std::vector<OwnFile*> OwnFiles::not_found(Kind kind) {
  std::vector<OwnFile*> files;
  for (OwnFile& file : files_)
    if (file.kind == kind && !file.found && is_there(file)) files.push_back(&file);
  return files;
}

OwnFiles::Saved OwnFiles::save(const Path& wanted, OwnFile file, const Content& content, OwnFile* known) {
  file.written = content.finished.empty() ? md5(content.bytes)
                 : file.came.empty()      ? md5_of_file(content.finished)
                                          : file.came;
  if (!known) known = latest(file.kind, file.url, false);
  if (known && !is_there(*known)) known = nullptr;  // it was left out, or the user has just changed it
  // Servers change their names, and films get a newly signed address each time: the same bytes are the same
  // file.
  if (!known && !file.came.empty()) known = find_copy(file.kind, file.came);
  if (file.came.empty()) file.came = file.written;
  if (known && !rename(*known, wanted)) return {};

  const bool is_new = !known || known->came != file.came || known->made != file.made;
  file.file = known ? known->file : free_place(wanted, file);
  NewFile target = content.finished.empty() ? NewFile(file.file) : NewFile(file.file, content.finished);
  if (!is_new) file.written = known->written;
  if ((is_new || known->url != http_form(file.url)) && !note(file)) return failed(true);
  if (is_new && !(target.write(content.bytes) && target.finish())) return failed(target.disk_full());
  return {file.file, is_new};
}

OwnFiles::Saved OwnFiles::failed(bool disk_full) {
  outcome_->disk_full |= disk_full;
  outcome_->try_again = true;
  ++outcome_->failed;
  return {};
}

bool OwnFiles::rename(OwnFile& file, const Path& wanted) {
  if (names_ == Names::kept) return true;
  const Path place = free_place(wanted, file);
  if (place == file.file || move(file, place)) return true;
  failed(false);
  return false;
}

Path OwnFiles::free_place(const Path& wanted, const OwnFile& for_file) {
  int& latest = given_[compare_form(wanted)];
  while (true) {
    const Path place = numbered(wanted, ++latest);
    const bool is_given = latest > 1 && !given_.emplace(compare_form(place), 1).second;
    if (!is_given && (place == for_file.file || make_room(place, for_file))) return place;
  }
}

// Another picture that an earlier run brought may lie where this one belongs: it moves aside, and gets its
// own name when its turn comes.
bool OwnFiles::make_room(const Path& place, const OwnFile& for_file) {
  if (is_free(place)) remove_file(place);
  if (!file_exists(place)) return true;
  OwnFile* other = names_ == Names::kept ? nullptr : at(place);
  if (!other) return false;
  const bool is_equal = other->written == for_file.written;
  if (is_equal && (!for_file.file.empty() || !other->found)) return true;  // they change their names
  Path aside;
  for (int number = 2; aside.empty() || file_exists(aside); ++number) aside = numbered(place, number);
  return move(*other, aside);
}

bool OwnFiles::move(OwnFile& file, const Path& place) {
  if (!is_there(file)) return false;  // the user has just changed it
  if (OwnFile* there = at(place)) return change_names(file, *there);
  OwnFile moved = file;
  moved.file = place;
  if (!write_down(line_of(moved, folder_))) return false;
  const Path left = file.file;
  make_folders(place.parent_path());
  if (!move_file(left, place)) return false;
  write_down(line_of_move(file, place, folder_));
  set_place(file, place);
  remove_empty_folders(left.parent_path(), folder_);
  return true;
}

// Of two with the same bytes each can have the other's name, and none is moved.
bool OwnFiles::change_names(OwnFile& one, OwnFile& other) {
  const Path between = folder_ / "?", left = one.file;
  for (const auto& [file, place] : {std::pair{&other, between}, {&one, other.file}, {&other, left}}) {
    if (!write_down(line_of_move(*file, place, folder_))) return false;
    set_place(*file, place);
  }
  return true;
}

void OwnFiles::set_place(OwnFile& file, const Path& place) {
  by_place_[place_of(file)] = nullptr;
  await_disk(place);
  file.file = place;
  by_place_[place_of(file)] = &file;
}

// A crash between the note and the file leaves no file that nobody knows.
bool OwnFiles::note(OwnFile file) {
  file.url = http_form(file.url);
  if (!write_down(line_of(file, folder_))) return false;
  file.found = true;
  await_disk(file.file);
  enter(std::move(file));
  return true;
}

void OwnFiles::remove_others(const Path& kept, View beginning) {
  const Text first = address_key({}, beginning);
  for (auto entry = by_address_.lower_bound(first);
       entry != by_address_.end() && entry->first.starts_with(first); ++entry) {
    const OwnFile& file = *entry->second;
    // The same may have been written there for another address since.
    const bool is_of_address = address_key(file.kind, file.url) == entry->first;
    if (is_of_address && file.file != kept && is_there(file)) remove_file(file.file);
  }
}

bool OwnFiles::still_hold(View text) const {
  return std::ranges::none_of(by_place_, [&](const auto& entry) {
    const auto& [place, file] = entry;
    const bool has_left = !place.first.empty() && (!file || !file_exists(place.first));
    return has_left && contains_any(text, {to_text(place.first), file_address(place.first)});
  });
}

void distrust_notes(const Path& notes) {
  append_note(notes, Text(lost) + "\n");
}

bool OwnFiles::had_no_fewer(PictureKind kind, std::size_t listed) const {
  std::set<View> addresses;
  bool is_there = false;
  for (std::size_t i = 0; i < earlier_; ++i)
    if (files_[i].kind == kind) {
      addresses.insert(files_[i].url);
      is_there = is_there || file_exists(files_[i].file);
    }
  return earlier_ > 0 && listed <= (is_there ? addresses.size() : 0);
}
