#pragma once
// One request on its way: loads the page, lets the user act where that is needed, and answers once.
#include <QPointer>
#include <QTimer>
#include <QVariant>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>

#include "platform/browser/page_window.h"

// What a worker waits on. Only the visit that was made for it can answer it, and only the first answer
// counts.
class PageOrder {
 public:
  PageOrder(const PageRequest& request, std::stop_token stop) : request(request), stop(std::move(stop)) {}
  void answer(BrowserPage);
  BrowserPage wait();

  const PageRequest request;
  const std::stop_token stop;

 private:
  std::mutex mutex_;
  std::condition_variable_any answered_;
  std::optional<BrowserPage> answer_;
};

class PageVisit final : public QObject {
  using End = BrowserPage::End;

 public:
  struct Limits {
    std::chrono::milliseconds hidden = std::chrono::seconds(30), user = std::chrono::minutes(10);
  };
  struct Told {
    std::function<void(bool now)> waits_for_user{};
    std::function<void()> over{};
  };
  PageVisit(std::shared_ptr<PageOrder>, std::unique_ptr<PageWindow>, Limits, Told);
  ~PageVisit() override;

 private:
  using Clock = std::chrono::steady_clock;
  void tick();
  void look();
  void judge(const QVariantList& seen);
  void let_user_act();
  bool reload();  // false: none left, or it would disturb the user
  void end(End, Text source = {});

  const std::shared_ptr<PageOrder> order_;
  std::unique_ptr<PageWindow> window_;
  const Limits limits_;
  const Told told_;
  QTimer ticks_;
  Clock::time_point limit_, look_at_, reload_at_;
  int reloads_left_, look_ = 0;
  bool user_acts_ = false, closed_ = false;
};
