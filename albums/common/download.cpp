// Downloads the albums of a run one after the other.
#include <algorithm>
#include <utility>

#include "albums/common/album.h"
#include "toolkit/clock.h"
#include "toolkit/marks.h"

namespace {

Text id_of(const Album& album) {
  View address = album.url;
  while (address.ends_with('/')) address.remove_suffix(1);
  const View name = last_part(address);
  return Text(name.empty() ? address.substr(address.find_last_of("/=") + 1) : name);  // "/atlas/?id=7"
}

Text first_of(const std::vector<Text>& albums) {
  constexpr std::size_t most = 3;
  Text names;
  for (std::size_t i = 0; i < std::min(most, albums.size()); ++i) names += (i > 0 ? "、" : "") + albums[i];
  return names + (albums.size() > most ? "等" : "");
}

// Why the marks that the user has ticked can't come; "" when all is well.
Text problem_of(const WatermarkSettings& marks) {
  const bool has_words = marks.text_middle != WatermarkSettings::Middle::nothing ||
                         !marks.text_left.empty() || !marks.text_right.empty();
  if (marks.picture_on(PictureKind::main) || (marks.text_on(PictureKind::main) && has_words))
    return missing_logo(marks);
  return "没有可添加的水印！请先在“水印设置”中开启图片水印，或开启文字水印并填写文字，再勾选“主图”。";
}

const Text lost_by_disk = "因磁盘出错可能已丢失";

int percent(int part, int whole) {
  return whole > 0 ? std::min(100, 100 * part / whole) : 0;
}

}  // namespace

Text name_of(const Album& album) {
  return safe_name(title_to_file_name(album.title), id_of(album));
}

Outcome AlbumRun::download() {
  std::vector<Album> albums = site_.albums ? site_.albums(*this) : job_.order.albums;
  if (site_.bottom_row_first) std::ranges::reverse(albums);
  std::erase_if(albums, [&](const Album& album) { return !is_new(album.url); });
  if (albums.empty() && !given_up()) refuse(site_.words.nothing_to_do);
  if (!given_up() && !can_write_in(settings().options.save_folder))
    refuse("保存位置无法写入，请更换保存位置！");
  const Text no_marks = ticked("marks") ? problem_of(settings().watermark) : Text();
  if (!given_up() && !no_marks.empty()) refuse(no_marks);
  albums_ = static_cast<int>(albums.size());
  disk_.emplace(std::make_shared<HeldDisk>(settings().options.save_folder));
  for (Album& album : albums) {
    if (!going() || unfinished_.contains(lost_by_disk)) break;
    begin(album);
    site_.fetch(*this, album);
    end(album);
    pages_done(1, 1);
  }
  if (given_up()) return outcome;
  if (site_.end) site_.end(*this);
  counter({});
  status(disk_writes);
  disk_->wait(job_.stop);
  disk_->tell();
  const bool stopped = stop_asked() || outcome.disk_full || unfinished_.contains(lost_by_disk);
  const bool whole = outcome.failed == 0 && unfinished_.empty() && found_any_;
  status(trim((stopped ? site_.words.all_stopped : whole ? site_.words.all_done : "") + remarks()));
  return outcome;
}

void AlbumRun::pages_done(int done, int all) {
  job_.host.overall(percent((album_number_ - 1) * all + done, albums_ * all));
}

// The link by which the folder book finds the album's folder again.
Text AlbumRun::link_of(const Album& album) const {
  Text link = contains(album.url, "/") ? album.url : site_.key + (":" + album.url);
  for (const Text& mark : site_.album_marks)
    if (const Text number = id_in_link(album.url, mark); !number.empty())
      link = site_.key + (":" + mark) + number;
  return site_.new_folder_each_day ? link + "#" + day_ : link;
}

void AlbumRun::begin(const Album& album) {
  begin_step("正在下载第 " + std::to_string(++album_number_) + " 个，共 " + std::to_string(albums_) + " 个");
  page_address = album.url;
  folder_.clear();
  flaw_.clear();
  count_ = listed_ = pictures_ = videos_ = missing_ = 0;
  if (!site_.numbers_run_on) number_ = 0;
  all_gone_.reset();
  demanded_ = false;
  largest_page_ = failures_ = 0;
  ask_silent_hosts_again();
  undone_before_ = std::exchange(outcome.try_again, false);
  brought_new_ = true;
  addresses_.clear();
  files_.clear();
  progress(0);
  change_row(album, "state", site_.words.running);
}

// The user may move the folder away while an album is downloaded. Files that come later lie in a new folder,
// and the earlier ones are told as missing.
void AlbumRun::look_for_lost_files() {
  const auto is_lost = [](const auto& file) { return !file_exists(file.second); };
  const auto lost = static_cast<int>(std::ranges::count_if(files_, is_lost));
  missing_ += lost;
  outcome.failed += lost;
  outcome.try_again |= lost > 0;
}

// Removes the album's folder when it is empty.
void AlbumRun::leave_folder() {
  std::error_code not_empty;
  std::filesystem::remove(folder_, not_empty);
}

void AlbumRun::end(const Album& album) {
  look_for_lost_files();
  leave_folder();
  if (stop_asked()) return change_row(album, "state", site_.words.stopped);
  const bool empty = pictures_ + videos_ == 0;
  // Counts may include a few deleted pictures, but no whole page of them.
  constexpr int smallest_page = 10;
  const int lacking = count_ - listed_ - videos_;
  const bool lacks_page =
      lacking > 0 && (lacking == count_ || lacking >= std::max(largest_page_, smallest_page));
  if (flaw_.empty() && (outcome.try_again || outcome.disk_full || lacks_page)) flaw_ = incomplete;
  if (all_gone_ == true) flaw_ = site_.words.gone;
  const bool whole = flaw_.empty();
  if (!whole) unfinished_[flaw_].push_back(name_of(album));
  outcome.try_again |= undone_before_ || (!whole && flaw_ != site_.words.gone);
  change_row(album, "state",
             missing_ > 0          ? std::to_string(missing_) + "个下载失败"
             : flaw_ == incomplete ? "下载失败"
             : !whole              ? flaw_
             : empty               ? "没有图片"
                                   : site_.words.done);
  progress(100);
  // A file that is gone for good holds no address in the box.
  const bool leaves = whole && (!empty || missing_ > 0) && ticked("remove_finished");
  outcome.files.merge(tables_.files());
  disk_->add(outcome, [=, this](bool has_all) {
    if (has_all) return leaves ? remove_line(album) : void();
    outcome.try_again = true;
    unfinished_[lost_by_disk].push_back(name_of(album));
    change_row(album, "state", "下载失败");
  });
  outcome.files.clear();
  outcome.notes.clear();
  disk_->tell();
}

void AlbumRun::remove_line(const Album& album) {
  Text rest;
  for (const Text& line : lines(text("address")))
    if (trim(line) != album.url) rest += line + "\r\n";
  change("address", rest);
}

Text AlbumRun::remarks() const {
  const bool may_help = remark_.empty();  // A remark tells what the user must do first.
  Text text;
  if (outcome.failed > 0) text += std::to_string(outcome.failed) + "个文件下载失败。";
  for (const auto& [flaw, albums] : unfinished_)
    text += std::to_string(albums.size()) + "个相册" + flaw + "（" + first_of(albums) + "）" +
            (flaw == incomplete && may_help ? "，再次下载可以补全。" : "。");
  if (left_undone_ > 0) text += std::to_string(left_undone_) + "张图片太大或已损坏，没有加水印。";
  if (outcome.disk_full)
    text += "磁盘空间不足：" + to_text(job_.folders.on_full_disk(settings().options.save_folder)) + "。";
  text += remark_;
  if (text.empty() && !found_any_ && !stop_asked()) text = "没有找到图片。";
  return text.empty() ? text : " " + text;
}

void AlbumRun::open(const Album& album, const std::vector<Text>& levels) {
  Path parent = settings().options.save_folder;
  for (std::size_t i = 0; i + 1 < levels.size(); ++i)
    if (!levels[i].empty()) parent /= to_path(safe_name(title_to_file_name(levels[i]), id_of(album)));
  open_in(parent, album, levels.back());
}

void AlbumRun::open_in(const Path& parent, const Album& album, View name) {
  count_ = static_cast<int>(::number(album.count));
  demanded_ = count_ > 0;
  done_before_ = pictures_ + missing_;
  const Text link = link_of(album);
  const Path wanted = parent / to_path(safe_name(title_to_file_name(name), id_of(album)));
  const std::optional<Path> earlier = job_.folders.find_below(settings().options.save_folder, link);
  const Path folder = earlier ? *earlier : job_.folders.claim(wanted, link);
  outcome.disk_full |= folder.empty();
  change_row(album, "folder", path_in_text(folder));
  if (folder_ == folder) return;
  leave_folder();
  folder_ = folder;
  addresses_.clear();
  remove_temporary_files_in(folder_);
  own_.open(job_.folders.notes(folder_), folder_);
  read_numbers();
}

const Text& AlbumRun::dated_name(View name) {
  if (dated_name_.empty()) dated_name_ = time_stamp("%Y%m%d_%H%M%S_") + title_to_file_name(name);
  return dated_name_;
}

void AlbumRun::add_to_table(const Path& file, View head, View row) {
  if (tables_.add_rows(settings().options.save_folder / file, head, row)) return;
  ++outcome.failed;
  lacks_something({});
}

void AlbumRun::lacks_something(View why) {
  flaw_ = incomplete;
  if (!why.empty()) remark(why);
}

void AlbumRun::show_pictures() {
  const int whole = std::max(count_, listed_);
  Text text =
      "当前相册已下载：" + std::to_string(pictures_) + " 张图片，共：" + std::to_string(whole) + " 张";
  if (videos_ > 0) text += "，视频共：" + std::to_string(videos_) + " 个";
  if (missing_ > 0) text += "，失败：" + std::to_string(missing_) + " 个";
  counter(text);
  progress(percent(pictures_ + missing_ - done_before_, std::max(count_, listed_ - done_before_)));
}
