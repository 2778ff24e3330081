#pragma once
// Learns which visits the disk has. Nobody waits for that before the end: the next visit begins while the
// disk writes, and all that end meanwhile are asked about at once.
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "visit/outcome.h"

constexpr View disk_writes = "正在等磁盘写完，请不要拔出磁盘……";

class DiskCheck {
 public:
  using Then = std::function<void(bool has_all)>;
  // `news` is called on a thread of its own when there is something to tell.
  explicit DiskCheck(std::shared_ptr<const HeldDisk> disk, std::function<void()> news = {})
      : disk_(std::move(disk)), news_(std::move(news)) {}

  void add(const Outcome&, Then);
  // Calls `then` for each visit that the disk has, or has lost: the next run saves that one anew.
  void tell();
  void wait(const std::stop_token&);  // until there is something to tell of all, or a second after a stop

 private:
  struct Ended {
    Outcome outcome;
    Then then;
    bool has_all = false;
  };
  void ask(const std::stop_token&);

  const std::shared_ptr<const HeldDisk> disk_;
  const std::function<void()> news_;
  std::mutex mutex_;
  std::condition_variable_any changed_;
  std::vector<Ended> ended_{}, answered_{};
  bool asking_ = false, is_awaited_ = false;
  std::jthread thread_{[this](const std::stop_token& stop) { ask(stop); }};  // the last member
};
