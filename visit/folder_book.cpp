#include "visit/folder_book.h"

#include <QString>
#include <algorithm>
#include <charconv>

#include "toolkit/digest.h"
#include "toolkit/item_links.h"
#include "toolkit/links.h"

namespace fs = std::filesystem;

namespace {

// A link whose line was dropped only gets "_2" the next time; nothing is ever written over.
constexpr std::size_t most_lines = 200'000;

// Stands in the book for the folder of items whose files lie beside those of others. No real one has this
// name.
constexpr const char* beside_others = "?";

// "Dress" stands in the way of "DRESS", too: the folders may be copied to a disk that takes them for one.
bool is_free_in_any_case(const Path& place) {
  if (!is_free(place)) return false;
  std::error_code ignored;
  for (const auto& entry : fs::directory_iterator(place.parent_path(), ignored))
    if (compare_form(entry) == compare_form(place) && !is_free(entry)) return false;
  return true;
}

// The book knows only how Windows compares the names.
Path as_on_disk(Path parent, const Path& below) {
  const Path first = below.empty() ? Path() : *below.begin();
  if (first.empty() || first == "." || first == ".." || first == beside_others) return {};
  for (const Path& name : below) {
    std::error_code ignored;
    Path found = file_exists(parent / name) ? parent / name : Path{};
    if (found.empty())
      for (const auto& entry : fs::directory_iterator(parent, ignored))
        if (compare_form(entry.path().filename()) == name.native()) found = entry;
    if (found.empty()) return {};
    parent = std::move(found);
  }
  return parent;
}

View after_lines(View text, std::size_t count) {
  for (; count > 0 && !text.empty(); --count)
    text.remove_prefix(std::min(text.find('\n'), text.size() - 1) + 1);
  return text;
}

}  // namespace

Bytes compare_form(const Path& path) {
  return QString::fromStdString(path.generic_string()).toCaseFolded().toStdString();
}

Path numbered(const Path& place, int number) {
  if (number == 1) return place;
  const Bytes ending = place.extension().native();
  // What follows the point of "v1.2" is no extension.
  const bool extension = ending.size() <= 5 && ending.find_first_not_of(".0123456789") != Bytes::npos;
  Path name = extension ? place.stem() : place.filename();
  name += "_" + std::to_string(number) + (extension ? ending : "");
  return place.parent_path() / name;
}

// Each line: link, tab, path, which alone is UTF-8. The version before noted an item's name in place of its
// link.
FolderBook::Owners& FolderBook::owners() {
  if (owners_) return *owners_;
  owners_.emplace();
  const Bytes book = read_file(file_).value_or("");
  const std::size_t lines = static_cast<std::size_t>(std::count(book.begin(), book.end(), '\n'));
  const View kept = after_lines(book, lines > most_lines ? lines - most_lines / 2 : 0);
  if (kept.size() < book.size()) write_file(file_, kept);
  std::set<Bytes> forgotten;
  for (View rest = book; !rest.empty(); rest = after_lines(rest, 1)) {
    const View line = rest.substr(0, rest.find('\n'));
    const std::size_t tab = line.find('\t');
    if (tab == View::npos) continue;
    const Bytes path(line.substr(tab + 1));
    if (rest.size() > kept.size())
      forgotten.insert(path);
    else
      (*owners_)[path] = item_name(text_from_file(line.substr(0, tab)));
  }
  for (const Bytes& path : forgotten)
    if (!owners_->contains(path)) remove_file(notes_of(path));
  for (const auto& entry : *owners_) by_item_.emplace(std::hash<Text>()(entry.second), &entry);
  return *owners_;
}

bool FolderBook::try_to_take(const Path& place, View link) {
  const Bytes path = compare_form(place);
  const auto known = owners().find(path);
  writable_ = true;  // what is known needs no new entry
  if (known != owners().end() && known->second == item_name(link)) return true;
  if (file_exists(place) || (known != owners().end() && !is_free_in_any_case(place))) return false;
  // Noted first, so that a program that dies meanwhile leaves no folder that nobody knows.
  write_down(path, link);
  if (!writable_) return true;
  std::error_code error;
  make_folders(place.parent_path());
  if (fs::create_directory(place, error) || !file_exists(place)) return true;
  write_down(path, {});  // Who makes the folder has it, and somebody else was quicker.
  return false;
}

Path FolderBook::notes(const Path& folder) const {
  return notes_of(compare_form(folder));
}

Path FolderBook::notes_of(const Bytes& path) const {
  return file_.parent_path() / "items" / md5(path);
}

Path FolderBook::notes_written_with(const Path& file) const {
  using namespace std::chrono_literals;
  const Text digest = md5_of_file(file);
  std::error_code error;
  const fs::file_time_type time = fs::last_write_time(file, error);
  for (const auto& notes : fs::directory_iterator(file_.parent_path() / "items", error)) {
    const auto later = notes.last_write_time(error) - time;  // a quick look, as there may be thousands
    if (later > -1min && later < 1min && contains(read_file(notes).value_or(""), digest)) return notes;
  }
  return {};
}

void FolderBook::write_down(const Bytes& path, View link) {
  writable_ = append_file(file_, file_bytes(http_form(link)) + "\t" + path + "\n");
  if (!writable_) return;
  const Text owner = item_name(link);
  const auto entry = owners().insert_or_assign(path, owner).first;
  by_item_.emplace(std::hash<Text>()(owner), &*entry);
}

std::set<Path> FolderBook::places_of(View link) {
  const Text owner = item_name(link);
  owners();
  const auto [begin, end] = by_item_.equal_range(std::hash<Text>()(owner));
  std::set<Path> own;
  for (auto place = begin; place != end; ++place)
    if (place->second->second == owner) own.insert(place->second->first);
  return own;
}

// What the link has under the wanted name, also when the folders in front of it are gone.
std::optional<Path> FolderBook::own_place(const Path& wanted, View link) {
  for (const Path& path : places_of(link)) {
    const Bytes name = path.filename();
    int number = 1;
    std::from_chars(name.data() + name.rfind('_') + 1, name.data() + name.size(), number);
    for (const Path& place : {wanted, numbered(wanted, number)})
      if (compare_form(place) == path) return place;
  }
  return {};
}

Path FolderBook::notes_beside_others(const Path& folder, View link) {
  const std::lock_guard lock(mutex_);
  const Path places = compare_form(folder / beside_others);
  for (const Path& place : places_of(link))
    if (place.parent_path() == places) return notes_of(place);
  const Path place = places / md5(http_form(link)), notes = notes_of(place);
  // The version before kept them under the name that it had for the item, or under its link as it was.
  for (const Text& name : {item_name(link), http_form(link), Text(before(http_form(link), "?"))})
    move_file(this->notes(folder / to_path(name)), notes);
  write_down(place, link);
  return notes;
}

std::vector<Path> FolderBook::all_below(const Path& parent, View link) {
  const std::lock_guard lock(mutex_);
  std::vector<Path> found;
  for (const Path& path : places_of(link))
    if (Path folder = as_on_disk(parent, path.lexically_relative(compare_form(parent))); !folder.empty())
      found.push_back(std::move(folder));
  return found;
}

std::optional<Path> FolderBook::find_below(const Path& parent, View link) {
  const std::vector<Path> found = all_below(parent, link);
  return found.empty() ? std::nullopt : std::optional(found.front());
}

Path FolderBook::on_full_disk(const Path& save_folder) const {
  const Path own = file_.parent_path();
  return !writable_ || (has_room(save_folder) && !has_room(own)) ? own : save_folder;
}

Path FolderBook::claim(const Path& wanted, View link) {
  const std::lock_guard lock(mutex_);
  if (const std::optional<Path> own = own_place(wanted, link)) return *own;
  int& last = last_claimed_[compare_form(wanted)];
  if (last > 0 && is_free_in_any_case(numbered(wanted, last))) last = 0;  // the user has moved them away
  while (!try_to_take(numbered(wanted, ++last), link)) {
  }
  return writable_ ? numbered(wanted, last) : Path();
}
