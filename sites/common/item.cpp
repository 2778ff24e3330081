#include "sites/common/ahead.h"
#include "sites/common/work.h"
#include "toolkit/links.h"

Item::Item(Work& work) : link(work.run.batch.current_link), work_(work) {}

Text& Item::value(View name) {
  return work_.values[Text(name)];
}

void Item::part_is_gone() {
  ++work_.outcome.failed;
}

void Item::give_up() {
  work_.given_up = true;
}

Answer Item::send(Request request) {
  request.url = complete_address(page_address, request.url);
  return work_.run.http.send(request, work_.run.stop);
}

Text Item::get(const Request& request, View marker, int tries, std::chrono::milliseconds pause) {
  Answer answer;
  Text page;
  const auto latest = latest_try();
  for (int i = 0; i < tries && Clock::now() < latest && !stop_asked(); ++i) {
    if (i > 0) work_.wait(pause);
    answer = send(request);
    page = answer.ok() ? page_bytes_to_text(answer.body, answer.type) : Text{};
    if (answer.ok() ? contains(page, marker) : !answer.try_later()) return page;
  }
  work_.outcome.try_again |= answer.try_later();
  return page;
}

Text Item::part(View url, View marker, int tries) {
  const Text page = get(url, marker, tries);
  if (page.empty()) part_is_gone();
  return page;
}

BrowserPage Item::browser(const PageRequest& request) {
  return work_.run.pages.get(request, work_.run.stop);
}

Text Item::host(View role, View known) const {
  const Text named = setting(role, known);
  return named.empty() ? host_of(link) : named;
}

Text Item::setting(View role, View known) const {
  const auto& services = work_.settings.services;
  const auto own = services.find(Text(work_.site.key) + "." + Text(role));
  return own != services.end() && !own->second.empty() ? own->second : Text(known);
}

const Settings& Item::settings() const {
  return work_.settings;
}
bool Item::stop_asked() const {
  return work_.run.stop.stop_requested();
}
void Item::wait(std::chrono::milliseconds time) const {
  work_.wait(time);
}
void Item::status(View text) {
  work_.status(text);
}
void Item::counter(View text) {
  work_.run.host.counter(Text(text));
}
const Path& Item::folder() const {
  return work_.folder;
}
const Text& Item::name_suffix() const {
  return work_.name_suffix;
}
const std::vector<SavedPicture>& Item::saved() const {
  return work_.saved;
}
int Item::new_files() const {
  return work_.outcome.new_files;
}
const Text& Item::local_description() const {
  return work_.local_description;
}
const Text& Item::remote_description() const {
  return work_.remote_description;
}

bool Item::save(View url, const Path& file) {
  return save({{Text(url), file}}) == 1;
}

bool Item::write(const Path& file, View bytes) {
  return work_.write(file, bytes);
}

std::size_t Item::save(std::vector<RemoteFile> files) {
  for (RemoteFile& file : files) file.url = complete_address(page_address, file.url);
  std::erase_if(files, [](const RemoteFile& file) { return file.url.empty(); });
  std::size_t saved = 0;
  if (!work_.going()) return saved;
  const auto fetch = [&](std::size_t i) {
    const EarlierFile* earlier = work_.earlier.find({}, files[i].url);
    const bool there = earlier && earlier->file == files[i].place;
    return there ? Answer{.status = 200} : fetch_file(work_.run, files[i].url, &files[i].place);
  };
  work_ahead(files.size(), files_at_once, fetch, [&](std::size_t i, const Answer& answer) {
    if (answer.ok()) {
      ++saved;
      work_.earlier.add({}, files[i].url, {.file = files[i].place});
    } else {
      work_.missed(answer);
    }
    return work_.going();
  });
  return saved;
}

void Item::add_rows(View table, View head, View rows) {
  const Path file = work_.run.batch.folder(work_.settings.options.save_folder) / to_path(table);
  if (!work_.run.tables.add_row(file, head, rows)) work_.outcome.try_again = true;
}
