#include "visit/disk_check.h"

#include <algorithm>
#include <utility>

#include "visit/own_files.h"

// Asking takes some milliseconds, and a quick batch ends many links in a second.
constexpr std::chrono::milliseconds a_moment{100};
// What the disk hasn't by then is saved again by the next run.
constexpr std::chrono::milliseconds after_stop{1000};

void DiskCheck::add(const Outcome& outcome, Then then) {
  const std::lock_guard lock(mutex_);
  ended_.push_back({outcome, std::move(then)});
  changed_.notify_all();
}

void DiskCheck::tell() {
  std::unique_lock lock(mutex_);
  const std::vector<Ended> answered = std::exchange(answered_, {});
  lock.unlock();
  for (const Ended& visit : answered) visit.then(visit.has_all);
}

void DiskCheck::wait(const std::stop_token& stop) {
  std::unique_lock lock(mutex_);
  is_awaited_ = true;
  changed_.notify_all();
  const auto knows_all = [this] { return ended_.empty() && !asking_; };
  if (!changed_.wait(lock, stop, knows_all)) changed_.wait_for(lock, after_stop, knows_all);
}

void DiskCheck::ask(const std::stop_token& stop) {
  std::unique_lock lock(mutex_);
  while (changed_.wait(lock, stop, [this] { return !ended_.empty(); })) {
    std::vector<Ended> visits = std::exchange(ended_, {});
    asking_ = true;
    lock.unlock();
    std::vector<Path> files;
    for (const auto kind : {&Outcome::notes, &Outcome::files})
      for (const Ended& visit : visits) std::ranges::copy(visit.outcome.*kind, std::back_inserter(files));
    const auto distrust = [&] {
      for (const Ended& visit : visits) std::ranges::for_each(visit.outcome.notes, distrust_notes);
    };
    const bool has_all = disk_has(files, *disk_, distrust, stop);
    if (stop.stop_requested()) return;
    for (Ended& visit : visits) visit.has_all = has_all;
    lock.lock();
    std::ranges::move(visits, std::back_inserter(answered_));
    asking_ = false;
    if (news_) news_();
    changed_.notify_all();
    changed_.wait_for(lock, stop, a_moment, [this] { return is_awaited_; });
  }
}
