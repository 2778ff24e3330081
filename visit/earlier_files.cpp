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

}  // namespace

void EarlierFiles::read(const Path& notes, const Path& folder) {
  *this = {};
  notes_ = notes;
  folder_ = folder;
  bool in_old_form = false;
  std::map<Text, EarlierFile*> latest;
  for (const Text& line : lines(read_file(notes).value_or(""))) {
    std::vector<Text> parts = split(line, "\t");
    if (parts.size() < 4) continue;
    const bool is_old = parts.size() <= 5;
    parts.resize(7);
    EarlierFile file = read_line(parts, folder);
    // Older notes know what came, and of films not even that.
    if (is_old) file.written = file.came.empty() ? md5_of_file(file.file) : file.came;
    in_old_form |= is_old;
    EarlierFile*& known = latest[file.file.empty() ? parts[0] : parts[4] + "\t" + file.written];
    if (!known) known = &files_.emplace_back();
    *known = std::move(file);
  }
  earlier_ = files_.size();
  Text text;
  for (EarlierFile& file : files_) {
    by_address_.emplace(address_key(file.kind, file.url), &file);
    if (in_old_form) text += line_of(file, folder);
  }
  if (in_old_form) write_file(notes, text);
}

EarlierFile* EarlierFiles::find(Kind kind, View url) {
  EarlierFile* left_out = nullptr;
  const auto [begin, end] = by_address_.equal_range(address_key(kind, url));
  for (auto entry = begin; entry != end; ++entry) {
    EarlierFile& file = *entry->second;
    if (file.found) continue;
    if (file.file.empty()) {
      left_out = &file;
    } else if (md5_of_file(file.file) == file.written) {
      file.found = true;
      return &file;
    }
  }
  return left_out;
}

EarlierFile* EarlierFiles::find_copy(Kind kind, View came, bool also_found) {
  for (EarlierFile& file : files_) {
    const bool is_copy = file.kind == kind && file.came == came && !file.file.empty();
    if (!is_copy || (file.found && !also_found) || md5_of_file(file.file) != file.written) continue;
    file.found = true;
    return &file;
  }
  return nullptr;
}

EarlierFile* EarlierFiles::at(const Path& place) {
  const auto lies_there = [&](const EarlierFile& file) { return file.file == place; };
  if (std::ranges::none_of(files_, lies_there)) return nullptr;
  const Text written = md5_of_file(place);
  const auto known = std::find_if(files_.rbegin(), files_.rend(), [&](const EarlierFile& file) {
    return lies_there(file) && file.written == written;
  });
  return known == files_.rend() ? nullptr : &*known;
}

Path EarlierFiles::place(const Path& wanted, const EarlierFile& file) {
  for (int number = 1;; ++number) {
    const Path place = numbered(wanted, number);
    if (!std::filesystem::exists(place)) return place;
    const EarlierFile* there = at(place);
    if (there ? there->url == http_form(file.url) : md5_of_file(place) == file.written) return place;
  }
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
  by_address_.emplace(address_key(file.kind, file.url), &files_.emplace_back(std::move(file)));
  return true;
}

bool EarlierFiles::rename(EarlierFile& file, const Path& place) {
  EarlierFile renamed = file;
  renamed.file = place;
  if (!append_note(notes_, line_of(renamed, folder_))) return false;
  std::error_code error;
  std::filesystem::rename(file.file, place, error);
  if (!error) file.file = place;
  return !error;
}
