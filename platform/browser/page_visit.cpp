#include "platform/browser/page_visit.h"

#include <QWebEnginePage>
#include <QWebEngineScript>

#include "platform/gui/text.h"

using namespace std::chrono_literals;

void PageOrder::answer(BrowserPage page) {
  const std::lock_guard lock(mutex_);
  if (!answer_) answer_ = std::move(page);
  answered_.notify_all();
}

BrowserPage PageOrder::wait() {
  std::unique_lock lock(mutex_);
  const bool answered = answered_.wait(lock, stop, [this] { return answer_.has_value(); });
  return answered ? std::move(*answer_) : BrowserPage{.end = BrowserPage::End::stopped};
}

PageVisit::PageVisit(std::shared_ptr<PageOrder> order, std::unique_ptr<PageWindow> window, Limits limits,
                     Told told)
    : order_(std::move(order)),
      window_(std::move(window)),
      limits_(limits),
      told_(std::move(told)),
      limit_(Clock::now() + limits.hidden),
      reloads_left_(order_->request.profile.reloads) {
  const PageProfile& profile = order_->request.profile;
  QWebEnginePage& page = window_->page();
  const auto look_after = [this](std::chrono::milliseconds pause) {
    ++look_;  // what was seen of the page before comes too late
    look_at_ = Clock::now() + pause;
    reload_at_ = look_at_ + 4s;  // slow scripts would never come to their end if it were at once
  };
  // A picture server that doesn't answer holds up the end of loading, but not the page.
  connect(&page, &QWebEnginePage::loadStarted, this, [=] { look_after(8s); });
  connect(&page, &QWebEnginePage::loadFinished, this, [=, &profile] { look_after(profile.settle); });
  connect(&page, &QWebEnginePage::renderProcessTerminated, this, [this] {
    if (!reload()) end(End::unreachable);
  });
  window_->when_closed = [this] {
    closed_ = true;
    limit_ = Clock::now() + 2s;
    look();
  };
  if (profile.visible) window_->reveal();
  look_at_ = limit_;
  ticks_.callOnTimeout(this, &PageVisit::tick);
  ticks_.start(100ms);
  if (!window_->open(order_->request.address)) end(End::unreachable);
}

PageVisit::~PageVisit() {
  ticks_.stop();
  ++look_;  // a page that goes still answers what it was asked
  window_->page().disconnect(this);
  window_.reset();
  if (user_acts_ && told_.waits_for_user) told_.waits_for_user(false);
  order_->answer({.end = End::closed});
}

void PageVisit::tick() {
  if (order_->stop.stop_requested()) return end(End::stopped);
  if (Clock::now() > limit_) return end(closed_ || user_acts_ ? End::closed : End::timed_out);
  if (window_->on_screen()) window_->join_modal_window();
  if (Clock::now() > look_at_) look();
}

void PageVisit::look() {
  look_at_ = Clock::now() + 5s;  // an answer is lost when the page leaves in between
  window_->page().runJavaScript(
      QStringLiteral("[location.protocol, document.readyState, document.documentElement.outerHTML]"),
      QWebEngineScript::ApplicationWorld,
      [visit = QPointer<PageVisit>(this), look = ++look_](const QVariant& seen) {
        if (visit && visit->look_ == look) visit->judge(seen.toList());
      });
}

void PageVisit::judge(const QVariantList& seen) {
  look_at_ = Clock::now() + 250ms;
  const PageProfile& profile = order_->request.profile;
  const QString protocol = seen.value(0).toString();
  const bool failed = protocol == QStringLiteral("chrome-error:");
  const bool is_there =
      protocol.startsWith(QStringLiteral("http")) && seen.value(1) != QStringLiteral("loading");
  Text source = is_there ? from_qstring(seen.value(2).toString()) : Text();

  const bool at_login = is_there && is_login_host(window_->page().url().host().toStdString());
  const bool needs_user = at_login || (is_there && profile.needs_user && profile.needs_user(source));
  if (is_there && !at_login && (profile.ready ? profile.ready(source) : !needs_user))
    return end(End::ready, std::move(source));
  if (closed_) return end(End::closed);
  if (needs_user) return let_user_act();
  if ((failed || (is_there && Clock::now() > reload_at_)) && reload()) return;
  if (failed && !user_acts_) return end(End::unreachable);
  if (is_there && profile.visible && !profile.needs_user) let_user_act();
}

void PageVisit::let_user_act() {
  if (user_acts_) return;
  user_acts_ = true;
  if (told_.waits_for_user) told_.waits_for_user(true);
  limit_ = Clock::now() + limits_.user;
  window_->reveal();
}

bool PageVisit::reload() {
  if (user_acts_ || reloads_left_ == 0) return false;
  --reloads_left_;
  look_at_ = limit_;
  window_->page().triggerAction(QWebEnginePage::Reload);
  return true;
}

void PageVisit::end(End end, Text source) {
  if (!ticks_.isActive()) return;
  ticks_.stop();
  window_->when_closed = {};
  window_->hide();
  order_->answer({.end = end,
                  .source = std::move(source),
                  .address = from_qstring(QString::fromUtf8(window_->page().url().toEncoded()))});
  told_.over();
}
