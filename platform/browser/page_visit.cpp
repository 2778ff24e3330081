#include "platform/browser/page_visit.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QWebEnginePage>
#include <QWebEngineScript>
#include <algorithm>

#include "platform/gui/text.h"

using namespace std::chrono_literals;

namespace {

constexpr int most_steps = 80;   // down a page, because some pages never end
constexpr int steps_at_end = 4;  // without any change: then the page has ended

// A text gets into a script as a value, never as a part of it.
QString with_text(const QString& function, View text) {
  const QByteArray values = QJsonDocument(QJsonArray{to_qstring(text)}).toJson(QJsonDocument::Compact);
  return QStringLiteral("(%1)(...%2)").arg(function, QString::fromUtf8(values));
}

const QString what_shows = QStringLiteral(
    "(() => {"
    "  const page = document.scrollingElement || document.documentElement;"
    "  return [location.protocol, document.readyState, document.documentElement.outerHTML,"
    "          performance.timeOrigin, page.scrollTop + innerHeight + 2 > page.scrollHeight,"
    "          [page.scrollHeight, document.links.length, document.images.length].join()];"
    "})()");

// The variable's value, with the time when the document was started: it tells one document from the next.
const QString what_scripts_hold = QStringLiteral(
    "name => name in window && window[name] ? [performance.timeOrigin, JSON.stringify(window[name])] : null");

// Presses the button to the list's next page. False: the button is greyed out or missing, so the list has
// ended.
const QString press_button = QStringLiteral(
    "words => {"
    "  const bears_words = element => element && element.textContent.trim() == words;"
    "  const is_off = element => element.disabled || element.ariaDisabled == 'true' ||"
    "                            /(^|[\\s_-])disabled($|[\\s_-])/.test(element.getAttribute('class'));"
    "  const button = [...document.querySelectorAll('body *')].filter(bears_words).pop();"
    "  if (!button) return false;"
    "  for (let part = button; bears_words(part); part = part.parentElement) if (is_off(part)) return false;"
    "  button.scrollIntoView({block: 'center'});"
    "  button.click();"
    "  return true;"
    "}");

// Whether a list shows other items than before. Less than half of the old ones may stay: adverts do, and
// lists grow while they are read.
bool is_other_page(const std::vector<Text>& before, const std::vector<Text>& now) {
  const auto stayed = std::ranges::count_if(
      before, [&](const Text& item) { return std::ranges::find(now, item) != now.end(); });
  return !now.empty() && 2 * static_cast<std::size_t>(stayed) < before.size();
}

}  // namespace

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

bool PageOrder::ask(const std::function<void()>& questions) {
  const std::lock_guard lock(mutex_);
  const bool waits = !answer_ && !stop.stop_requested();
  if (waits) questions();
  return waits;
}

PageVisit::PageVisit(std::shared_ptr<PageOrder> order, std::unique_ptr<PageWindow> window, int number,
                     Limits limits, Told told)
    : order_(std::move(order)),
      window_(std::move(window)),
      limits_(limits),
      told_(std::move(told)),
      limit_(Clock::now() + limits.hidden),
      reloads_left_(order_->request.profile.reloads),
      number_(std::max(number, 1)) {
  const PageProfile& profile = order_->request.profile;
  QWebEnginePage& page = window_->page();
  const auto look_after = [this](std::chrono::milliseconds pause) {
    ++look_;  // answers about the page before no longer count
    look_at_ = Clock::now() + pause;
    reload_at_ = look_at_ + 4s;  // time for slow scripts, which a reload would start again
    scrolled_ = 0;
  };
  // Loading may not end when a picture server is silent. The page is looked at all the same, after eight
  // seconds.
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
  look_at_ = number > 0 ? Clock::now() : limit_;
  ticks_.callOnTimeout(this, &PageVisit::tick);
  ticks_.start(100ms);
  if (number == 0 && !window_->open(order_->request.address)) end(End::unreachable);
}

PageVisit::~PageVisit() {
  ticks_.stop();
  take_list();
  window_.reset();
  if (user_acts_ && told_.waits_for_user) told_.waits_for_user(false);
  order_->answer({.end = End::closed});
}

std::unique_ptr<PageWindow> PageVisit::take_list() {
  ++look_;  // the page's late answers no longer count
  if (window_) window_->page().disconnect(this);
  return leaves_list_ ? std::move(window_) : nullptr;
}

void PageVisit::tick() {
  if (order_->stop.stop_requested()) return end(End::stopped);
  if (Clock::now() > limit_) return end(closed_ || user_acts_ ? End::closed : End::timed_out);
  if (window_->on_screen()) window_->join_modal_window();
  if (const Text& name = order_->request.profile.script_value; !name.empty())
    window_->page().runJavaScript(with_text(what_scripts_hold, name), QWebEngineScript::MainWorld,
                                  [visit = QPointer<PageVisit>(this)](const QVariant& held) {
                                    if (visit && held.isValid()) visit->held_ = held.toList();
                                  });
  if (Clock::now() > look_at_) look();
}

void PageVisit::look() {
  look_at_ = Clock::now() + 5s;  // asks again, because a page that is left gives no answer
  ++look_;
  run(what_shows, [this](const QVariant& seen) { judge(seen.toList()); });
}

void PageVisit::run(const QString& script, const std::function<void(const QVariant&)>& then) {
  window_->page().runJavaScript(
      script, QWebEngineScript::ApplicationWorld,
      [visit = QPointer<PageVisit>(this), look = look_, then](const QVariant& result) {
        if (visit && visit->look_ == look && then) then(result);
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
  if (is_there && held_.value(0) == seen.value(3)) source += held_by_scripts();

  const bool at_login = is_there && is_login_address(address());
  bool is_ready = false, needs_user = at_login;
  std::vector<Text> items;
  const bool asked = order_->ask([&] {
    if (!is_there || at_login) return;
    is_ready = profile.ready ? profile.ready(source) : !profile.wants_user(source);
    needs_user = !is_ready && profile.wants_user(source);
    if (is_ready && profile.pager.items) items = profile.pager.items(source);
  });
  if (!asked) return;

  const bool waits_for_turn = !items_before_.empty();
  const bool is_wanted = is_ready && !waits_for_turn && number_ == order_->request.number;
  if (closed_) return is_wanted ? end(End::ready, std::move(source)) : end(End::closed);
  if (is_ready && waits_for_turn) return look_for_turn(items);
  if (is_there && !at_login && (is_ready || !user_acts_) && scrolls_on(seen)) return;
  if (is_wanted) return end(End::ready, std::move(source));
  if (is_ready) return turn(std::move(items));
  if (needs_user) return profile.hint.empty() ? end(End::unreachable) : let_user_act();
  if ((failed || (is_there && Clock::now() > reload_at_)) && reload()) return;
  if (failed && !user_acts_) return end(End::unreachable);
}

Text PageVisit::address() const {
  return window_->page().url().toEncoded().toStdString();
}

Text PageVisit::held_by_scripts() const {
  QString value = held_.value(1).toString();
  value.replace(QStringLiteral("</"), QStringLiteral("<\\/"));  // "</script>" in a value would end the script
  return "<script>window." + order_->request.profile.script_value + "=" + from_qstring(value) + "</script>";
}

// Scrolls down like a reader, until the page grows no longer.
bool PageVisit::scrolls_on(const QVariantList& seen) {
  const auto now = Clock::now();
  if (!order_->request.profile.scrolls || scrolled_ == most_steps) return false;
  if (const QVariant extent = seen.value(5); extent != extent_ || !seen.value(4).toBool()) {
    extent_ = extent;
    stands_since_ = now;
  }
  if (now > stands_since_ + steps_at_end * limits_.step) return false;
  ++scrolled_;
  limit_ += limits_.step;
  look_at_ = now + limits_.step;
  run(QStringLiteral("scrollBy(0, innerHeight * 0.8)"));
  return true;
}

void PageVisit::turn(std::vector<Text> items) {
  const PageRequest& request = order_->request;
  limit_ = Clock::now() + limits_.hidden;
  look_at_ = Clock::now() + request.profile.settle;
  stands_since_ = Clock::now();
  if (number_ == 0) {
    number_ = 1;
    window_->open(request.address);
  } else if (items.empty()) {
    end(End::no_such_page);
  } else {
    items_before_ = std::move(items);
    run(with_text(press_button, request.profile.pager.next), [this](const QVariant& pressed) {
      if (!pressed.toBool()) end(End::no_such_page);
    });
  }
}

void PageVisit::look_for_turn(const std::vector<Text>& items) {
  if (!is_other_page(items_before_, items)) return;
  items_before_.clear();
  ++number_;
  scrolled_ = 0;
  extent_.clear();
  run(QStringLiteral("scrollTo(0, 0)"));
}

void PageVisit::let_user_act() {
  if (user_acts_) return;
  user_acts_ = true;
  if (order_->request.number > 1) number_ = 0;
  items_before_.clear();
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
  leaves_list_ = end == End::ready && !order_->request.profile.pager.next.empty();
  order_->answer({.end = end, .source = std::move(source), .address = address()});
  told_.over();
}
