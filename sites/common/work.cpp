#include "sites/common/work.h"

#include <algorithm>
#include <thread>

#include "toolkit/picture.h"

bool Work::going() {
  if (given_up || folder_refused || outcome.disk_full) return false;
  const bool stop = run.stop.stop_requested();
  outcome.try_again |= stop;  // something stays undone
  return !stop;
}

void Work::wait(std::chrono::milliseconds time) const {
  constexpr std::chrono::milliseconds step{10};
  for (; time.count() > 0 && !run.stop.stop_requested(); time -= step)
    std::this_thread::sleep_for(std::min(step, time));
}

void Work::begin_step(View text) {
  settings = run.host.settings();
  status(text);
}

MarkWords Work::mark_words() const {
  return {site.names == Names::numbered ? folder_name : names.title, run.batch.items_done};
}

void Work::status(View text) {
  run.host.status("（" + run.batch.link_number_text + "）" + Text(text));
}

void Work::advance(int positions) {
  progress = std::min(progress + positions, 99);
  run.host.progress(progress);
}

void Work::count_new_file() {
  run.host.counter("新下载：" + std::to_string(++outcome.new_files) + "个文件");
}

void Work::missed(const Answer& answer) {
  outcome.disk_full |= answer.end == Answer::End::disk_full;
  outcome.try_again |= answer.try_later();
  outcome.failed += answer.end != Answer::End::stopped;
}

bool Work::write(const Path& place, View bytes) {
  return write(place, std::vector{bytes});
}

bool Work::write(const Path& place, const std::vector<View>& parts) {
  NewFile file(place);
  if (std::ranges::all_of(parts, [&](View part) { return file.write(part); }) && file.finish()) return true;
  outcome.disk_full |= file.disk_full();
  outcome.try_again = true;
  ++outcome.failed;
  return false;
}

namespace {

// Pictures always come through the memory: that bounds their size and time, and half of one is found out.
Answer fetch_once(const ItemRun& run, const Text& address, const Path* into) {
  const bool direct = into && !names_picture(to_text(into->filename()));
  Answer answer = run.http.send({.url = address, .media = true}, run.stop, direct ? into : nullptr);
  if (direct || !answer.ok()) return answer;
  if (!answer.sure_end && broken_off(answer.body)) answer.end = Answer::End::broken;
  if (!into || !answer.ok()) return answer;
  NewFile file(*into);
  if (!file.write(answer.body) || !file.finish())
    answer.end = file.disk_full() ? Answer::End::disk_full : Answer::End::unwritable;
  return answer;
}

}  // namespace

Answer fetch_file(const ItemRun& run, const Text& address, const Path* into) {
  const auto fetch = [&] { return fetch_once(run, address, into); };
  Answer answer = fetch();
  switch (answer.end) {
    case Answer::End::stopped:
    case Answer::End::refused:
    case Answer::End::disk_full:
      return answer;
    case Answer::End::no_media:
      return names_picture(address) ? fetch() : answer;
    default:
      return answer.ok() ? answer : fetch();
  }
}
