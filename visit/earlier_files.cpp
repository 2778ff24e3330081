#include "visit/earlier_files.h"

#include <algorithm>
#include <set>

#include "toolkit/digest.h"
#include "toolkit/links.h"
#include "visit/folder_book.h"

namespace {

Text address_key(EarlierFiles::Kind kind, View url) {
  return (kind ? std::to_string(static_cast<int>(*kind)) : Text("-")) + http_form(url);
}

// Kind and address, digest as it came, width, height, file within the folder, its digest, and how it was
// made.
Text line_of(const EarlierFile& file, const Path& folder) {
  const Text place = file.file.empty() ? Text{} : to_text(file.file.lexically_relative(folder));
  return address_key(file.kind, file.url) + "\t" + file.came + "\t" + std::to_string(file.width) + "\t" +
         std::to_string(file.height) + "\t" + place + "\t" + file.written + "\t" + file.made + "\t\n";
}

EarlierFile read_line(const std::vector<Text>& parts, const Path& folder) {
  EarlierFile file{.url = parts[0].substr(1),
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
Text line_of_move(const EarlierFile& file, const Path& now, const Path& folder) {
  return to_text(file.file.lexically_relative(folder)) + "\t" + file.written + "\t" +
         to_text(now.lexically_relative(folder)) + "\n";
}

}  // namespace

EarlierFiles::Place EarlierFiles::place_of(const EarlierFile& file) {
  return {file.file, file.file.empty() ? address_key(file.kind, file.url) : file.written};
}

void EarlierFiles::enter(EarlierFile file) {
  if (file.came.empty()) file.came = file.written;
  EarlierFile*& known = by_place_[place_of(file)];
  if (!known) known = &files_.emplace_back();
  *known = std::move(file);
  by_address_.emplace(address_key(known->kind, known->url), known);
}

void EarlierFiles::read(const Path& notes, const Path& folder) {
  *this = {};
  notes_ = notes;
  folder_ = folder;
  for (const Text& line : lines(read_file(notes).value_or(""))) {
    const std::vector<Text> parts = split(line, "\t");
    if (parts.size() == 3) {
      const auto moved = by_place_.find({folder / to_path(parts[0]), parts[1]});
      if (moved != by_place_.end() && moved->second) set_place(*moved->second, folder / to_path(parts[2]));
    }
    if (parts.size() == 7 && !parts[0].empty()) enter(read_line(parts, folder));
  }
  std::erase_if(by_place_, [](const auto& entry) { return !entry.second; });
  earlier_ = files_.size();
}

bool EarlierFiles::is_there(const EarlierFile& file) {
  return !file.file.empty() && at(file.file) == &file;
}

EarlierFile* EarlierFiles::find(Kind kind, View url) {
  EarlierFile* left_out = nullptr;
  const auto [begin, end] = by_address_.equal_range(address_key(kind, url));
  for (auto entry = end; entry != begin;) {  // the latest first
    EarlierFile& file = *(--entry)->second;
    if (file.found || file.kind != kind) continue;
    if (file.file.empty()) {
      left_out = &file;
    } else if (is_there(file)) {
      file.found = true;
      return &file;
    }
  }
  return left_out;
}

EarlierFile* EarlierFiles::find_copy(Kind kind, View came, bool also_found) {
  for (EarlierFile& file : files_) {
    const bool is_copy = file.kind == kind && file.came == came && (also_found || !file.found);
    if (!is_copy || !is_there(file)) continue;
    file.found = true;
    return &file;
  }
  return nullptr;
}

EarlierFile* EarlierFiles::at(const Path& place) {
  const auto first = by_place_.lower_bound({place, {}});
  if (first == by_place_.end() || first->first.first != place) return nullptr;
  const Text written = md5_of_file(place);
  const auto known = by_place_.find({place, written});
  return written.empty() || known == by_place_.end() ? nullptr : known->second;
}

Path EarlierFiles::place(const Path& wanted, const EarlierFile& file) {
  const auto [begin, end] = by_address_.equal_range(address_key(file.kind, file.url));
  for (int number = 1;; ++number) {
    const Path place = numbered(wanted, number);
    if (!std::filesystem::exists(place)) return place;
    const EarlierFile* there = at(place);
    const bool from_there = std::any_of(begin, end, [&](const auto& entry) { return entry.second == there; });
    if (from_there || md5_of_file(place) == file.written) return place;
  }
}

bool EarlierFiles::still_hold(View text) const {
  return std::ranges::none_of(by_place_, [&](const auto& entry) {
    const auto& [place, file] = entry;
    const bool has_left = !place.first.empty() && (!file || !std::filesystem::exists(place.first));
    return has_left && contains_any(text, {path_in_text(place.first), file_address(place.first)});
  });
}

std::size_t EarlierFiles::earlier_count(PictureKind kind) const {
  std::set<View> addresses;
  for (std::size_t i = 0; i < earlier_; ++i)
    if (files_[i].kind == kind) addresses.insert(files_[i].url);
  return addresses.size();
}

bool EarlierFiles::add(EarlierFile file) {
  file.url = http_form(file.url);
  if (!append_note(notes_, line_of(file, folder_))) return false;
  file.found = true;
  enter(std::move(file));
  return true;
}

void EarlierFiles::set_place(EarlierFile& file, const Path& place) {
  by_place_[place_of(file)] = nullptr;
  file.file = place;
  by_place_[place_of(file)] = &file;
}

bool EarlierFiles::rename(EarlierFile& file, const Path& place) {
  if (!is_there(file)) return false;  // the user has just changed it
  if (EarlierFile* there = at(place); there && there->written == file.written)
    return change_names(file, *there);
  EarlierFile renamed = file;
  renamed.file = place;
  if (!append_note(notes_, line_of(renamed, folder_))) return false;
  const Path left = file.file;
  std::error_code error;
  make_folders(place.parent_path());
  std::filesystem::rename(left, place, error);
  if (error) return false;
  append_note(notes_, line_of_move(file, place, folder_));
  set_place(file, place);
  remove_empty_folders(left.parent_path());
  return true;
}

// Of two with the same bytes each can have the other's name, and none is moved.
bool EarlierFiles::change_names(EarlierFile& one, EarlierFile& other) {
  const Path between = folder_ / "?", left = one.file;
  for (const auto& [file, place] : {std::pair{&other, between}, {&one, other.file}, {&other, left}}) {
    if (!append_note(notes_, line_of_move(*file, place, folder_))) return false;
    set_place(*file, place);
  }
  return true;
}

void EarlierFiles::remove_moved(const Path& text) {
  for (const EarlierFile& file : files_) {
    const bool is_older = !file.kind && file.url.empty() && file.file != text;
    if (is_older && file.file.filename() == text.filename() && is_there(file) && remove_file(file.file))
      remove_empty_folders(file.file.parent_path());
  }
}

void EarlierFiles::remove_empty_folders(Path folder) {
  std::error_code not_empty;
  while (folder != folder_ && std::filesystem::remove(folder, not_empty)) folder = folder.parent_path();
}
