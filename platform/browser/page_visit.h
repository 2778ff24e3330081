#pragma once
// Answers one request for a page: loads it and lets the user act where that is needed.
#include <QPointer>
#include <QTimer>
#include <QVariant>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>

#include "platform/browser/page_window.h"

// A worker's request, on whose answer he waits. Only the visit that was made for the request can answer it,
// and only the first answer counts.
class PageOrder {
 public:
  PageOrder(const PageRequest& request, std::stop_token stop) : request(request), stop(std::move(stop)) {}
  void answer(BrowserPage);
  BrowserPage wait();
  // Runs `questions` only while the worker waits, because the functions in his request may use what he has.
  // False: he waits no longer. What they throw is thrown where he waits.
  bool ask(const std::function<void()>& questions);

  const PageRequest request;
  const std::stop_token stop;

 private:
  std::mutex mutex_;
  std::condition_variable_any answered_;
  std::optional<BrowserPage> answer_;
  std::exception_ptr fault_;
};

class PageVisit final : public QObject {
  using End = BrowserPage::End;

 public:
  struct Limits {
    std::chrono::milliseconds hidden = std::chrono::seconds(30), user = std::chrono::minutes(10);
    std::chrono::milliseconds unknown = std::chrono::minutes(1);  // for a page that only may be a check
    std::chrono::milliseconds step{500};  // between two steps down a page that is scrolled
    // Before the wanted page is asked for from another one. Most logins lead back to it by themselves.
    std::chrono::milliseconds question = std::chrono::seconds(7);
  };
  struct Told {
    std::function<void(bool now)> waits_for_user{};
    std::function<void()> over{};
  };
  // `number` is the page of the list that the window shows already; 0: it shows nothing yet.
  PageVisit(std::shared_ptr<PageOrder>, std::unique_ptr<PageWindow>, int number, Limits, Told);
  ~PageVisit() override;
  std::unique_ptr<PageWindow> take_list();  // the window of a list whose next page may be wanted, or null

 private:
  using Clock = std::chrono::steady_clock;
  // What the window shows, from nothing to the wanted page.
  enum class Kind {
    nothing,  // The page is on its way.
    failed,
    file,     // It is downloaded, and leaves the window as empty as it was.
    login,    // Its address tells it. Only the pages of the kinds below are read.
    check,    // a check or a login
    refusal,  // by its status, so it may be a check that nobody has met yet
    another,  // than the wanted one
    ready
  };
  struct Sight {
    Kind kind{};
    Text source{};
    std::vector<Text> items{};  // of a list
  };
  // What the user is asked to pass. What may be a check may turn out to be one.
  enum class Asked { nothing, maybe_check, check };
  void tick();
  void run(const QString& script, const std::function<void(const QVariant&)>& then = {});
  void look();
  Kind kind_of(const QVariantList& seen) const;
  std::optional<Sight> recognise(const QVariantList& seen);  // nullopt: the worker waits no longer
  void judge(const QVariantList& seen);
  Text address() const;
  Text held_by_scripts() const;
  bool gives_no_page(Kind, View source) const;
  bool tells(const std::function<bool(const Answer&, View page)>& question, View text) const;
  bool tells_why(View text) const { return tells(order_->request.profile.tells_why, text); }
  void end_without_page(const QVariantList& seen, View source, Text told);
  void read_as_sent(const QVariantList& seen, Kind, Text source);
  void view_source();
  void judge_viewed(Text source);
  Text text_of(const QVariantList& page) const;
  bool counts(View text) const;
  bool lead_back(const QVariantList& seen);  // false: the page stays
  bool stands_for(const QVariantList& seen, std::chrono::milliseconds);
  void keep(Text source);
  bool is_whole(View page) const;
  bool is_built(const QVariantList& seen);
  bool comes_at_once() const;
  bool scrolls_on(const QVariantList& seen);
  void turn(std::vector<Text> items);  // goes to the list's next page
  void look_for_turn(const std::vector<Text>& items);
  void ask_user(Asked, View source = {});
  bool user_acts() const { return asked_ != Asked::nothing; }
  bool eventFilter(QObject*, QEvent*) override;
  bool reload();  // false: no try is left, or it would disturb the user
  void end(End, Text source = {}, bool is_whole = false);

  const std::shared_ptr<PageOrder> order_;
  std::unique_ptr<PageWindow> window_;
  const Limits limits_;
  const Told told_;
  QTimer ticks_;
  Clock::time_point limit_, look_at_, reload_at_, loads_until_;
  int reloads_left_, look_ = 0;
  Asked asked_ = Asked::nothing;
  bool closed_ = false, leaves_list_ = false;

  // When the wanted page is asked for from another one, and how long after the question before.
  Clock::time_point question_at_{};
  std::chrono::milliseconds pause_{};
  bool is_led_back_ = false;

  int status_ = 0;
  // The wanted page as its scripts have made it so far, and since when it is there. When the time is over, it
  // is the answer as it stands.
  Text ready_page_{};
  Clock::time_point ready_since_{};
  Text viewed_{};  // The address of the page whose source is viewed, because it lets nobody ask for it again.

  QVariantList held_{};  // a document's start time, and what its script's variable held last

  int scrolled_ = 0;  // steps down the page
  int waited_ = 0;    // at the end of a slow page, since it last became longer
  QVariant extent_{};
  Clock::time_point stands_since_{};

  int number_;                        // the page of the list that is shown; 0: the user may have gone to any
  std::vector<Text> items_before_{};  // the list's items when the button was pressed
};
