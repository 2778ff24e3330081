// Saves the pictures of an album, up to four at a time, named in their order. What earlier runs saved stays.
#include <algorithm>

#include "albums/common/album.h"
#include "toolkit/digest.h"
#include "toolkit/html.h"
#include "toolkit/marks.h"
#include "toolkit/picture.h"
#include "visit/ahead.h"

struct AlbumRun::File {
  const Shot& shot;
  int number;
  Request request{};
  std::vector<Text> from{};  // The addresses that are tried in turn.
  Text ending{};
  MarkWords words{};
  Text made{};               // A digest of the marks that the picture gets.
  Path film{};               // Where a video waits until its bytes are known.
  Text original{};           // As in `shot`, if the original is wanted and isn't there yet.
  OwnFile* known = nullptr;  // What an earlier run saved from the same address.
  bool kept = false;         // The file that is there stays as it is.
  Path place{};              // Where the file lies, or would lie if it had come.
};

struct AlbumRun::Fetched {
  Answer answer{};
  Answer larger{.status = 200};  // How a larger size failed that a later try may bring.
  Text came{};                   // A digest of the bytes that came.
};

static bool is_number(View name) {
  constexpr std::size_t longest = 6;
  return name.size() <= longest && name.find_first_not_of("0123456789") == View::npos;
}

void AlbumRun::read_numbers() {
  constexpr std::size_t digits_of_unknown = 4;
  numbers_.clear();
  digits_ = 0;
  std::error_code none;
  for (const auto& file : std::filesystem::directory_iterator(folder_, none))
    if (const Bytes name = file.path().stem(); is_number(name)) {
      numbers_.insert(name);
      digits_ = std::max(digits_, name.size());
    }
  if (digits_ == 0) digits_ = 1 + (count_ > 0 ? std::to_string(count_).size() : digits_of_unknown);
}

int AlbumRun::save(const std::vector<Shot>& shots, const std::function<std::vector<Shot>()>& renewed) {
  if (folder_.empty()) return 0;
  const int missing_before = missing_, listed = listed_;
  std::vector<File> files;
  std::set<Text> new_ones;
  for (const Shot& shot : shots) {
    const Text address = http_form(complete_address(page_address, shot.url));
    // Pages overlap when an album grows meanwhile, and many sites show their last page again.
    if (!shot.row && addresses_.contains(address)) continue;
    files.push_back(file_for(shot));
    listed_ += !shot.video && (address.empty() || new_ones.insert(address).second);
  }
  largest_page_ = std::max(largest_page_, listed_ - listed);
  const bool has_addresses = std::ranges::any_of(shots, [](const Shot& shot) { return !shot.url.empty(); });
  brought_new_ = !new_ones.empty() || (count_ > 0 && !shots.empty() && !has_addresses);
  addresses_.merge(new_ones);
  std::optional<std::vector<Shot>> again;
  const auto fetch = [&](std::size_t i) { return this->fetch(files[i]); };
  work_ahead(files.size(), files_at_once, fetch, [&](std::size_t i, Fetched fetched) {
    if (renewed && fetched.answer.try_later() && going()) {
      if (!again) again = renewed();
      for (const Shot& shot : *again)
        if (shot.url == files[i].shot.url) files[i].from = shot.from, fetched = fetch(i);
    }
    if (fetched.answer.end != Answer::End::stopped) take(files[i], fetched);
    return going();
  });
  for (const File& file : files)
    if (!file.film.empty()) remove_file(file.film);  // A stop left the video there.
  return missing_ - missing_before;
}

AlbumRun::File AlbumRun::file_for(const Shot& shot) {
  number_ += !shot.video;
  File file{.shot = shot, .number = number_};
  file.request = {.url = complete_address(page_address, shot.url), .headers = shot.headers, .media = true};
  const Text& url = file.request.url;
  if (url.empty()) return file;
  file.from = shot.from.empty() ? std::vector{url} : shot.from;
  const Text number = padded(number_, static_cast<int>(digits_));
  Text name = safe_name(title_to_file_name(shot.name), number);
  if (shot.numbered) name.insert(0, std::to_string(number_) + "_");
  file.words = {.title = name, .number = number_};
  if (ticked("marks") && !shot.video)
    file.made = marks_digest(settings().watermark, PictureKind::main, {.title = shot.name});
  file.ending = shot.ending.empty() ? picture_extension_from_url(url) : shot.ending;
  // An original that is there stands for its copy, too.
  const Text original = complete_address(page_address, shot.original);
  file.known = own_.find({}, original);
  if (!file.known && ticked("originals")) file.original = original;
  if (!file.known) file.known = own_.find({}, url);
  file.kept = file.known && file.known->made == file.made && file.original.empty();
  if (file.known) {
    file.place = file.known->file;
  } else if (site_.keeps_files) {
    file.place = free_name(file);
    file.kept = !is_free(file.place) && !own_.at(file.place);
  }
  if (shot.video && !file.kept) file.film = temporary_place(folder_);
  return file;
}

// A new picture gets the site's own name for it, or else the next number that is free.
Path AlbumRun::free_name(const File& file) const {
  Text name = file.words.title;
  if (file.shot.name.empty() && is_number(name))
    for (int next = file.number; numbers_.contains(name); ++next)
      name = padded(next, static_cast<int>(name.size()));
  return folder_ / to_path(safe_name(name + file.ending, std::to_string(file.number)));
}

// Asks the file's addresses in turn, until one of them has it.
AlbumRun::Fetched AlbumRun::fetch_first(const File& file) {
  Fetched fetched;
  Answer& answer = fetched.answer;
  for (const Text& address : file.from) {
    Request request = file.request;
    request.url = complete_address(page_address, address);
    answer = fetch_file(request, file.shot.video ? &file.film : nullptr);
    // Some sites lead from a deleted picture to another one, which says that it was deleted.
    const bool is_led_away = last_part(answer.url) != last_part(request.url);
    if (is_led_away && is_placeholder(answer.url, {"/default_"})) answer.status = 404;
    if (answer.ok() || stop_asked()) break;
    if (!file.original.empty() && answer.try_later()) fetched.larger = answer;
  }
  return fetched;
}

// Runs on other threads.
AlbumRun::Fetched AlbumRun::fetch(const File& file) {
  if (file.shot.url.empty() || stop_asked()) return {.answer = {.end = Answer::End::stopped}};
  if (file.request.url.empty()) return {.answer = {.end = Answer::End::refused, .media = true}};
  if (file.kept) return {.answer = {.status = 200}};
  if (site_.before_picture) site_.before_picture(*this, file.shot);
  Fetched fetched = fetch_first(file);
  if (!fetched.answer.ok()) return fetched;
  fetched.came = file.shot.video ? md5_of_file(file.film) : md5(fetched.answer.body);
  if (file.made.empty()) return fetched;
  Marked copy = marked(std::move(fetched.answer.body), settings().watermark, PictureKind::main, file.words);
  left_undone_ += copy.left_undone;
  fetched.answer.body = std::move(copy.bytes);
  return fetched;
}

void AlbumRun::take(File& file, const Fetched& fetched) {
  const Answer& answer = fetched.larger.ok() ? fetched.answer : fetched.larger;
  if (!answer.ok()) missed(answer);
  if (!file.known && !file.kept) file.place = free_name(file);
  const bool is_there = fetched.answer.ok() && (file.kept || store(file, fetched));
  const bool saved = is_there && answer.ok();
  found_any_ = true;
  ++(!saved ? missing_ : file.shot.video ? videos_ : pictures_);
  outcome.new_files += saved && !file.kept;
  if (is_there || file.known) files_[http_form(file.request.url)] = file.place;
  using End = SavedShot::End;
  const End end = !saved ? End::missing : file.kept ? End::kept : End::saved;
  if (site_.log_line)
    if (const Text line = site_.log_line({file.shot, file.number, file.place, end}); !line.empty()) log(line);
  if (file.shot.row) {
    Album row = *file.shot.row;
    add_row(row);
    change_row(row, "state", saved ? "下载成功" : "下载失败");
  }
  show_pictures();
}

static bool is_larger(const Path& file, const Bytes& other) {
  const auto picture = Picture::read(read_file(file).value_or("")), other_picture = Picture::read(other);
  return picture && other_picture && picture->width() > other_picture->width();
}

bool AlbumRun::store(File& file, const Fetched& fetched) {
  OwnFile* earlier = file.known || !file.shot.replaces ? file.known : own_.at(file.place);
  // Earlier versions didn't note which files are originals.
  const bool stays = earlier && !file.original.empty() && is_larger(earlier->file, fetched.answer.body);
  const auto [place, is_new] =
      stays ? OwnFiles::Saved{earlier->file}
            : own_.save(file.place, {.url = file.request.url, .came = fetched.came, .made = file.made},
                        {fetched.answer.body, file.film}, earlier);
  if (place.empty()) return false;
  file.place = place;
  file.kept = !is_new;
  numbers_.insert(place.stem());
  // The largest size that the site has is known by both addresses.
  const bool is_largest = !file.original.empty() && fetched.larger.ok();
  if (const OwnFile* own = is_largest ? own_.at(place) : nullptr) {
    OwnFile original = *own;
    original.url = file.original;
    own_.note(std::move(original));
  }
  return true;
}

void AlbumRun::write_text(const Album& album, View name, View text) {
  const Path place = folder_ / to_path(safe_name(name, "文本.txt"));
  const Text mark = "#" + Text(name);
  // Another category may name another address of the same album.
  OwnFile* earlier = own_.at(place);
  if (earlier && link_of({.url = before(earlier->url, mark)}) != link_of(album)) earlier = nullptr;
  const OwnFiles::Saved saved =
      own_.save(place, {.url = album.url + mark}, {.bytes = file_bytes(text)}, earlier);
  if (!saved.file.empty()) own_.remove_others(saved.file, album.url + "#");
}

Path AlbumRun::file_of(View address) const {
  const auto file = files_.find(http_form(complete_address(page_address, address)));
  return file == files_.end() ? Path{} : file->second;
}
