// A link that is itself a picture, video or other file. It counts as a main picture without an item.
#include "sites/common/work.h"
#include "sites/sites.h"
#include "toolkit/links.h"
#include "toolkit/picture.h"

namespace {

Text file_name(View link, int number) {
  const View place = link.substr(0, link.find('?'));
  const std::size_t begin = place.rfind('/') + 1;
  const Text extension = picture_extension_from_url(place.substr(begin));
  Text name = replace(place.substr(begin), "Rohm%20", "");
  if (!contains(name, ".")) name += extension;
  return safe_name(name, std::to_string(number) + extension);
}

// Style sheets and scripts are texts; in place of any other file a text is an error page.
Answer fetch(const ItemRun& run, const Text& link, View name, const Path& temporary) {
  if (contains_any(name, {".css", ".js"}, Case::any))
    return run.http.send({.url = link}, run.stop, &temporary);
  return fetch_file(run.http, run.stop, {.url = link, .media = true},
                    temporary.empty() ? nullptr : &temporary);
}

// A picture that nothing is asked of stays as it came.
Bytes as_main_picture(Bytes bytes, const Settings& settings, const BatchRunState& batch, Outcome& outcome) {
  const WatermarkSettings& marks = settings.watermark;
  const PictureFilterSettings& limits = settings.store.pictures;
  if (!wants_marks(marks, PictureKind::main) && !limits.limits_main) return bytes;
  std::optional<Picture> picture = Picture::read(bytes);
  if (picture)
    apply_marks(*picture, marks, PictureKind::main, {.number = batch.items_done},
                limits.limits_main ? limits.main_width : 0);
  outcome.left_undone = !picture || picture->left_undone();
  return picture ? picture->bytes() : bytes;
}

}  // namespace

Outcome download_direct_file_link(const ItemRun& run) {
  const BatchRunState& batch = run.batch;
  run.host.status("正在下载，请稍等……");
  run.host.progress(50);
  const Settings settings = run.host.settings();
  const Text link = replace(batch.current_link, "_.webp", "", Case::any);
  const Path folder = batch.items_folder(settings.options.save_folder);
  Outcome outcome{.page_found = true};
  OwnFiles files(outcome, OwnFiles::Names::kept);
  files.open(run.folders.notes(folder), folder);
  if (files.find({}, link)) return outcome;

  const Text name = file_name(link, batch.position_number);
  const bool is_picture = names_picture(name);
  const Path temporary = is_picture ? Path() : temporary_place(folder);
  Answer answer = fetch(run, link, name, temporary);
  // JD lacks some pictures without its mark.
  if (const Text marked = replace(link, "/popWaterMark/", "/n0/"); !answer.ok() && marked != link)
    answer = fetch(run, marked, name, temporary);
  Path file;
  if (answer.ok()) {
    const Bytes bytes = is_picture ? as_main_picture(answer.body, settings, batch, outcome) : Bytes();
    file = files.save(folder / to_path(name), {.url = link}, {bytes, temporary}).file;
  }
  if (file.empty()) {
    const bool disk_full = outcome.disk_full || answer.end == Answer::End::disk_full;
    run.host.status(disk_full ? "磁盘空间不足，无法继续保存！" : "文件下载失败！");
    return {.try_again = true, .failed = 1, .disk_full = disk_full};
  }
  run.host.counter("新下载：1个文件");
  run.host.progress(100);
  outcome.new_files = 1;
  return outcome;
}
