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
  // The questions in the request may use what the worker has: they are asked only while he waits.
  bool ask(const std::function<void()>& questions);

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
    std::chrono::milliseconds step{500};  // between two of a reader's, down a page
  };
  struct Told {
    std::function<void(bool now)> waits_for_user{};
    std::function<void()> over{};
  };
  // `number`: of the list's page that the window shows already; 0: it shows nothing yet.
  PageVisit(std::shared_ptr<PageOrder>, std::unique_ptr<PageWindow>, int number, Limits, Told);
  ~PageVisit() override;
  std::unique_ptr<PageWindow> take_list();  // whose next page may be wanted; null: none is open

 private:
  using Clock = std::chrono::steady_clock;
  void tick();
  void run(const QString& script, const std::function<void(const QVariant&)>& then = {});
  void look();
  void judge(const QVariantList& seen);
  Text address() const;
  Text held_by_scripts() const;
  bool scrolls_on(const QVariantList& seen);
  void turn(std::vector<Text> items);  // to the list's next page
  void look_for_turn(const std::vector<Text>& items);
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
  bool user_acts_ = false, closed_ = false, leaves_list_ = false;

  QVariantList held_{};  // a document, and what the variable of its scripts held last

  int scrolled_ = 0;  // steps
  QVariant extent_{};
  Clock::time_point stands_since_{};

  int number_;                        // of the list's page that shows; 0: the user may have gone anywhere
  std::vector<Text> items_before_{};  // that stood there when the button was pressed
};
