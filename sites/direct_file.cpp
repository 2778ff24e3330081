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

bool is_there(const Path& file) {
  std::error_code error;
  return std::filesystem::file_size(file, error) > 0 && !error;
}

// Style sheets and scripts are texts; in place of any other file a text is an error page.
Answer fetch(const ItemRun& run, const Text& link, const Path& file) {
  const Text kind = to_text(file.extension());
  const bool is_text = contains_any(kind, {".css", ".js"}, Case::any);
  return is_text ? run.http.send({.url = link}, run.stop, &file)
                 : fetch_file(run.http, run.stop, {.url = link, .media = true}, &file);
}

// Files of other kinds, and pictures that nothing is asked of, stay as they came.
bool finish_as_main_picture(const Path& file, const Settings& settings, const BatchRunState& batch,
                            Outcome& outcome) {
  const WatermarkSettings& marks = settings.watermark;
  const PictureFilterSettings& limits = settings.store.pictures;
  if (!wants_marks(marks, PictureKind::main) && !limits.limits_main) return true;
  std::optional<Picture> picture = Picture::read(read_file(file).value_or(""));
  outcome.left_undone = !picture && names_picture(to_text(file.filename()));
  if (!picture) return true;
  apply_marks(*picture, marks, PictureKind::main, {batch.batch_subfolder, batch.items_done},
              limits.limits_main ? limits.main_width : 0);
  const Bytes bytes = picture->bytes();
  outcome.left_undone = picture->left_undone();
  return write_file(file, bytes);
}

}  // namespace

Outcome download_direct_file_link(const ItemRun& run) {
  const BatchRunState& batch = run.batch;
  const Text number = "（" + batch.link_number_text + "）";
  run.host.status(number + "正在下载，请稍等……");
  run.host.progress(50);
  const Settings settings = run.host.settings();
  const Text link = replace(batch.current_link, "_.webp", "", Case::any);
  const Path folder = batch.items_folder(settings.options.save_folder);
  const Path wanted = folder / to_path(file_name(link, batch.position_number));
  const Path file = run.folders.claim(wanted, link);
  if (file.empty()) {
    run.host.status(number + "磁盘空间不足，无法继续保存！");
    return {.try_again = true, .failed = 1, .disk_full = true};
  }
  if (is_there(file)) return {.page_found = true};

  const Answer answer = fetch(run, link, file);
  Outcome done{.page_found = true, .new_files = 1};
  if (answer.ok() && finish_as_main_picture(file, settings, batch, done)) {
    run.host.counter("新下载：1个文件");
    run.host.progress(100);
    return done;
  }
  remove_file(file);
  run.host.status(number + "文件下载失败！");
  return {.try_again = true, .failed = 1, .disk_full = answer.end == Answer::End::disk_full};
}
