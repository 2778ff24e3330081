#include "platform/browser/page_visit.h"

#include <QApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QWebEngineLoadingInfo>
#include <QWebEnginePage>
#include <QWebEngineScript>
#include <algorithm>
#include <utility>

#include "platform/gui/text.h"
#include "platform/http.h"

using namespace std::chrono_literals;

namespace {

constexpr int most_steps = 80;       // down a page, because some pages never end
constexpr int steps_at_end = 4;      // without any change: then the page has ended
constexpr auto most_building = 3s;   // Scripts that need longer for the next thing have built their page …
constexpr auto slow_building = 15s;  // … but those that may wait for their site's answer.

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
    "          [page.scrollHeight, document.links.length, document.images.length].join(),"
    "          window.sent_page, window.wanted_page];"
    "})()");
struct Shown {  // the places in its list
  enum { protocol, state, source, start, is_at_end, extent, sent_page, wanted_page };
};

// Asks for a page as the site sends it: its type, and its bytes, each as a letter. This fails where the page
// that shows allows no such question, or the site leaves it open. What it answers with an error fails, too,
// with the status as the reason.
const QString fetch_page = QStringLiteral(
    "(address, redirect) => {"
    "  const silence = new AbortController;"
    "  setTimeout(() => silence.abort(), 15000);"
    "  return fetch(address, {"
    "    redirect,"
    "    signal: silence.signal,"
    "    headers: {Accept: 'text/html,*/*', 'Upgrade-Insecure-Requests': 1}"
    "  }).then(async answer => {"
    "    if (!answer.ok) throw answer.status;"
    "    const bytes = new Uint8Array(await answer.arrayBuffer());"
    "    let letters = '';"
    "    for (let i = 0; i < bytes.length; i += 9999)"
    "      letters += String.fromCharCode(...bytes.subarray(i, i + 9999));"
    "    return [answer.headers.get('Content-Type') || '', letters];"
    "  });"
    "}");

// Asks for the page that shows once more. The answer stands in a variable that the page's own scripts can't
// see; true: it is on its way; false: there is none.
const QString ask_for_sent_page =
    QStringLiteral(
        "sent_page = true;"
        "(%1)(location.href).then(page => { sent_page = page; }, () => { sent_page = false; });")
        .arg(fetch_page);

// Asks for another page of the site, and keeps what comes of it in another such variable. It follows no
// redirect: one leads to the login, which may forget what the user has done so far when it is asked for
// again.
const QString ask_for_wanted_page = QStringLiteral(
                                        "address => {"
                                        "  const keep = answer => { wanted_page = answer; };"
                                        "  (%1)(address, 'manual').then(keep, keep);"
                                        "}")
                                        .arg(fetch_page);

// The text in the browser's view of a page's source. No page can forbid this view, but it is slow.
const QString viewed_source = QStringLiteral(
    "[...document.querySelectorAll('.line-content')].map(line => line.textContent).join('\\n')");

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
  if (fault_) std::rethrow_exception(fault_);
  return answered ? std::move(*answer_) : BrowserPage{.end = BrowserPage::End::stopped};
}

bool PageOrder::ask(const std::function<void()>& questions) {
  const std::lock_guard lock(mutex_);
  if (answer_ || stop.stop_requested()) return false;
  try {
    questions();
  } catch (...) {
    fault_ = std::current_exception();
    answer_.emplace();
    answered_.notify_all();
  }
  return !fault_;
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
    scrolled_ = waited_ = 0;
    extent_.clear();
  };
  // Loading may not end when a picture server is silent. The page is looked at all the same, after eight
  // seconds. The text that the site sent is there sooner.
  connect(&page, &QWebEnginePage::loadStarted, this, [=, this, &profile] {
    if (!viewed_.empty()) return;  // The view of a source has no pictures, and all lines only in the end.
    loads_until_ = Clock::now() + 8s;
    ready_page_.clear();
    look_after(profile.decode ? 2s : 8s);
  });
  connect(&page, &QWebEnginePage::loadFinished, this, [=, this, &profile] {
    loads_until_ = {};
    look_after(profile.settle);
  });
  const auto begin_page = [this] { question_at_ = Clock::now() + (pause_ = limits_.question); };
  connect(&page, &QWebEnginePage::loadStarted, this, begin_page);
  connect(&page, &QWebEnginePage::urlChanged, this, begin_page);  // Scripts change pages without loading.
  connect(&page, &QWebEnginePage::loadingChanged, this, [this](const QWebEngineLoadingInfo& loading) {
    const bool told = loading.errorDomain() == QWebEngineLoadingInfo::HttpStatusCodeDomain;
    if (viewed_.empty()) status_ = told ? loading.errorCode() : 0;
  });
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
  if (user_acts() && told_.waits_for_user) told_.waits_for_user(false);
  order_->answer({.end = End::closed});
}

std::unique_ptr<PageWindow> PageVisit::take_list() {
  ++look_;  // the page's late answers no longer count
  if (window_) window_->page().disconnect(this);
  return leaves_list_ ? std::move(window_) : nullptr;
}

void PageVisit::tick() {
  if (order_->stop.stop_requested()) return end(End::stopped);
  if (!ready_page_.empty() && Clock::now() > std::min(limit_, ready_since_ + limits_.hidden))
    return end(End::ready, ready_page_, !order_->request.profile.decode && is_whole(ready_page_));
  // A question in the user's own window may have held up this page.
  if (Clock::now() > limit_ && !user_acts() && PageWindow::refuse_question())
    limit_ = Clock::now() + limits_.hidden;
  if (Clock::now() > limit_) return end(closed_ || user_acts() ? End::closed : End::timed_out);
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
  if (!viewed_.empty())
    run(viewed_source, [this](const QVariant& lines) { judge_viewed(from_qstring(lines.toString())); });
  else
    run(what_shows, [this](const QVariant& seen) { judge(seen.toList()); });
}

void PageVisit::run(const QString& script, const std::function<void(const QVariant&)>& then) {
  window_->page().runJavaScript(
      script, QWebEngineScript::ApplicationWorld,
      [visit = QPointer<PageVisit>(this), look = look_, then](const QVariant& result) {
        if (visit && visit->look_ == look && then) then(result);
      });
}

// A page that isn't read yet is taken for another than the wanted one.
PageVisit::Kind PageVisit::kind_of(const QVariantList& seen) const {
  const QString protocol = seen.value(Shown::protocol).toString();
  if (protocol == QStringLiteral("chrome-error:")) return Kind::failed;
  if (protocol == QStringLiteral("about:") && !window_->page().isLoading() && !window_->on_screen())
    return Kind::file;
  if (!protocol.startsWith(QStringLiteral("http")) || seen.value(Shown::state) == QStringLiteral("loading"))
    return Kind::nothing;
  return is_login_address(address()) ? Kind::login : Kind::another;
}

std::optional<PageVisit::Sight> PageVisit::recognise(const QVariantList& seen) {
  const PageProfile& profile = order_->request.profile;
  Sight sight{.kind = kind_of(seen)};
  const bool asked = order_->ask([&] {
    if (sight.kind != Kind::another) return;
    sight.source = from_qstring(seen.value(Shown::source).toString());
    if (held_.value(0) == seen.value(Shown::start)) sight.source += held_by_scripts();
    const bool is_refused = !profile.hint.empty() && Answer{.status = status_}.refused();
    if (profile.ready ? profile.ready(sight.source) : !profile.wants_user(sight.source))
      sight.kind = Kind::ready;
    else if (profile.wants_user(sight.source) || (!profile.is_for_people && is_refused))
      sight.kind = Kind::check;
    else if (profile.is_for_people && status_ >= 400)
      sight.kind = Kind::refusal;
    if (sight.kind == Kind::ready && profile.pager.items) sight.items = profile.pager.items(sight.source);
  });
  return asked ? std::optional(std::move(sight)) : std::nullopt;
}

void PageVisit::judge(const QVariantList& seen) {
  look_at_ = Clock::now() + 250ms;
  const PageProfile& profile = order_->request.profile;
  std::optional<Sight> sight = recognise(seen);
  if (!sight) return end(End::stopped);
  auto& [kind, source, items] = *sight;

  if (kind != Kind::ready) ready_page_.clear();  // Another page has taken its place.
  const bool is_read = kind > Kind::login;
  if (is_read && tells_why({})) return end(End::timed_out, std::move(source));  // by its address
  if (is_read && kind != Kind::ready && gives_no_page(kind, source)) {
    if (status_ < 500 || !reload()) end(End::unreachable);
    return;
  }
  if (kind == Kind::refusal && tells_why(source)) return end(End::timed_out, std::move(source));
  // Whole pages offer a login, too, and their scripts may have removed what is wanted. A check isn't asked
  // for again: it may then forget which page it guards.
  const bool may_be_page = kind == Kind::ready || kind == Kind::another ||
                           (kind == Kind::check && status_ < 400 && !is_bare(source));
  if (user_acts() && may_be_page && kind != Kind::ready && lead_back(seen)) return;
  if (profile.decode && may_be_page) return read_as_sent(seen, kind, std::move(source));

  const bool is_wanted = kind == Kind::ready && items_before_.empty() && number_ == order_->request.number;
  if (closed_) return is_wanted ? end(End::ready, source, is_whole(source)) : end(End::closed);
  switch (kind) {
    case Kind::nothing:
      return;
    case Kind::failed:
      if (reload()) return;
      [[fallthrough]];
    case Kind::file:
      if (!user_acts()) end(End::unreachable);
      return;
    case Kind::login:
      return ask_user(Asked::check);
    case Kind::check:
    case Kind::refusal:
      if (!user_acts() && scrolls_on(seen)) return;
      return ask_user(kind == Kind::check ? Asked::check : Asked::maybe_check, source);
    case Kind::another:
      if (!user_acts() && scrolls_on(seen)) return;
      if (!profile.is_for_people && Clock::now() > reload_at_ && reload()) return;
      return end_without_page(seen, source, source);
    case Kind::ready:
      if (!items_before_.empty()) return look_for_turn(items);
      if (scrolls_on(seen)) return;
      if (!is_wanted) return turn(std::move(items));
      keep(std::move(source));
      if (is_built(seen)) end(End::ready, std::move(ready_page_), true);
  }
}

// Whether the site has said what no user can change: a page for people is gone, asked for too often, or out
// of order. A limit may also stand over a check.
bool PageVisit::gives_no_page(Kind kind, View source) const {
  const Answer answer{.status = status_};
  const bool may_be_check = answer.may_stand_over_check() && offers_something(source);
  const bool is_busy = (answer.limited() || status_ >= 500) && !may_be_check;
  return order_->request.profile.is_for_people && (answer.gone() || (is_busy && kind != Kind::check));
}

// The text of a page that a script has asked for.
Text PageVisit::text_of(const QVariantList& page) const {
  const QByteArray bytes = page.value(1).toString().toLatin1();
  const auto& decode = order_->request.profile.decode;
  return decode ? decode(bytes.toStdString(), page.value(0).toString().toStdString())
                : from_qstring(QString::fromUtf8(bytes));
}

bool PageVisit::tells(const std::function<bool(const Answer&, View page)>& question, View text) const {
  bool tells = false;
  // While the user passes a check, its answers may have the status of a limit.
  const bool by_status = !text.empty() && !user_acts();
  order_->ask(
      [&] { tells = question && question({.status = by_status ? status_ : 0, .url = address()}, text); });
  return tells;
}

// The page may be the wanted one. Its readers know the text that the site sent, so this is asked for. What
// scripts made of it counts only where the site doesn't send the text again, or where they build what is
// wanted.
void PageVisit::read_as_sent(const QVariantList& seen, Kind kind, Text source) {
  const bool is_ready = kind == Kind::ready;
  const QVariant sent = seen.value(Shown::sent_page);
  if (is_ready) keep(source);
  if (!sent.isValid()) return run(ask_for_sent_page);
  if (sent.toBool()) return;  // It is on its way.
  const QVariantList page = sent.toList();
  Text text = text_of(page);
  if (counts(text)) return end(End::ready, std::move(text), true);
  if (Clock::now() < loads_until_) return;
  if (kind == Kind::check) return ask_user(Asked::check);
  // Some sites show the page, but answer this question with nothing or a check. The view of the source takes
  // the window from the user, so he must be through.
  if (is_ready ? is_bare(text) : page.isEmpty() && !user_acts()) return view_source();
  if (!is_ready) return end_without_page(seen, source, text + source);
  if (is_built(seen)) end(End::ready, std::move(ready_page_));
}

// Another page than the wanted one may tell why. While scripts build a whole page, it may hold such words
// hidden. One that holds little may be a check that nobody has met yet.
void PageVisit::end_without_page(const QVariantList& seen, View source, Text told) {
  const PageProfile& profile = order_->request.profile;
  if (!stands_for(seen, most_building)) return;
  const bool is_finished = comes_at_once() || stands_for(seen, slow_building);
  const bool may_tell = is_finished || (profile.is_for_people && is_bare(source));  // Lists may come late.
  if (may_tell && tells_why(told)) return end(End::timed_out, std::move(told));
  if (!is_finished) return;
  // What the user sees may turn out to be a login later.
  const bool may_be_check = is_bare(source) && offers_something(source);
  if (user_acts() || (may_be_check && (profile.is_for_people || !profile.hint.empty())))
    return ask_user(Asked::maybe_check, source);
  if (profile.is_for_people) end(End::timed_out);
}

void PageVisit::view_source() {
  viewed_ = address();
  look_at_ = limit_;
  window_->conceal();
  window_->page().setUrl(QUrl(QStringLiteral("view-source:") + window_->page().url().toString()));
}

void PageVisit::judge_viewed(Text source) {
  if (counts(source)) return end(End::ready, std::move(source), true);
  ready_page_.empty() ? end(End::timed_out) : end(End::ready, std::move(ready_page_));
}

// Who has signed in may land on the site's front page, or on his own. Once the site gives the wanted page,
// the window goes there, but a single time: it would take the user's pages from him again and again.
bool PageVisit::lead_back(const QVariantList& seen) {
  const PageProfile& profile = order_->request.profile;
  const QUrl shown = window_->page().url();
  QUrl wanted = QUrl::fromUserInput(to_qstring(order_->request.address));
  wanted.setScheme(shown.scheme());  // Links say http where pages say https.
  // A page can't ask other hosts, and nobody asks for one that shows its own login.
  const bool can_ask = wanted.host() == shown.host() && !wanted.matches(shown, QUrl::RemoveFragment);
  if (is_led_back_ || closed_ || !can_ask || !profile.ready) return false;
  if (const QVariant came = seen.value(Shown::wanted_page); came.isValid()) {
    const Answer answer{.status = came.toInt()};  // of an error
    const Text text = text_of(came.toList());
    const bool is_there = counts(text);
    order_->ask(
        [&] { is_led_back_ = is_there || (profile.asks_for_rest && profile.asks_for_rest(answer, text)); });
    if (is_there) window_->page().setUrl(wanted);
    if (is_led_back_) return is_there;
    run(QStringLiteral("wanted_page = undefined"));  // Each answer is read only once.
  }
  if (Clock::now() > question_at_) {
    question_at_ = Clock::now() + (pause_ *= 2);
    run(with_text(ask_for_wanted_page, wanted.toEncoded().toStdString()));
  }
  return false;
}

bool PageVisit::counts(View text) const {
  bool is_ready = false;
  order_->ask([&] { is_ready = !text.empty() && order_->request.profile.ready(text); });
  return is_ready;
}

// Whether the page has neither grown nor shrunk for so long.
bool PageVisit::stands_for(const QVariantList& seen, std::chrono::milliseconds time) {
  if (const QVariant extent = seen.value(Shown::extent); extent != extent_) {
    extent_ = extent;
    stands_since_ = Clock::now();
  }
  return Clock::now() >= stands_since_ + time;
}

void PageVisit::keep(Text source) {
  if (ready_page_.empty()) ready_since_ = Clock::now();
  ready_page_ = std::move(source);
}

bool PageVisit::is_whole(View page) const {
  bool is_whole = false;
  order_->ask([&] { is_whole = !order_->request.profile.lacks_part(page); });
  return is_whole;
}

// Scripts may add the last parts of a page for people later than what tells that it is there. Who has
// scrolled it to its end has waited for them. Adverts may change it for ever: where no part is missed, some
// time is enough.
bool PageVisit::is_built(const QVariantList& seen) {
  const PageProfile& profile = order_->request.profile;
  if (!profile.is_for_people || profile.scrolls) return true;
  const bool is_late = Clock::now() > ready_since_ + slow_building;
  bool is_sure = comes_at_once() || (is_late && !profile.needs_all);
  order_->ask([&] { is_sure |= profile.has_all && profile.has_all(ready_page_); });
  return stands_for(seen, is_sure ? 1s : most_building);
}

// Whether what is wanted stands in the text that the site sends, or in one value of the page's scripts. Else
// these may add it piece by piece.
bool PageVisit::comes_at_once() const {
  const PageProfile& profile = order_->request.profile;
  return profile.is_for_people && (profile.decode || !profile.script_value.empty());
}

Text PageVisit::address() const {
  return viewed_.empty() ? window_->page().url().toEncoded().toStdString() : viewed_;
}

Text PageVisit::held_by_scripts() const {
  QString value = held_.value(1).toString();
  value.replace(QStringLiteral("</"), QStringLiteral("<\\/"));  // "</script>" in a value would end the script
  return "<script>window." + order_->request.profile.script_value + "=" + from_qstring(value) + "</script>";
}

// Scrolls down like a reader, until the page grows no longer. Where its scripts need long for the next part,
// the time for that isn't taken from the steps: these are needed for all parts.
bool PageVisit::scrolls_on(const QVariantList& seen) {
  const auto now = Clock::now();
  const PageProfile& profile = order_->request.profile;
  const std::chrono::milliseconds usual = steps_at_end * limits_.step;
  const bool is_at_end = seen.value(Shown::is_at_end).toBool(), is_slow = profile.settle > usual;
  int& steps = is_at_end && is_slow ? waited_ : scrolled_;
  if (!profile.scrolls || steps == most_steps) return false;
  if (!is_at_end) {
    extent_.clear();
    waited_ = 0;
  }
  if (stands_for(seen, is_slow ? profile.settle : usual)) return false;
  ++steps;
  limit_ = is_slow ? std::max(limit_, now + limits_.hidden) : limit_ + limits_.step;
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

void PageVisit::ask_user(Asked what, View source) {
  const PageProfile& profile = order_->request.profile;
  if (closed_) return end(End::closed);
  // Who scans a code with his phone touches nothing here.
  if (asked_ != Asked::check && tells(profile.wants_scan, source)) what = Asked::check;
  const bool is_check = what == Asked::check;
  if (asked_ >= what) return;
  if (!is_check && (profile.hint.empty() || tells(profile.was_let_by, source)))
    return end(End::timed_out, Text(source));
  if (profile.hint.empty()) return end(End::unreachable);
  limit_ = Clock::now() + (is_check ? limits_.user : limits_.unknown);
  if (std::exchange(asked_, what) != Asked::nothing) return;
  if (order_->request.number > 1) number_ = 0;
  items_before_.clear();
  question_at_ = Clock::time_point::max();  // not before he has gone on from here
  if (told_.waits_for_user) told_.waits_for_user(true);
  window_->reveal();
  if (!is_check) qApp->installEventFilter(this);
}

// Who touches an unknown page gets as much time for it as for a check.
bool PageVisit::eventFilter(QObject* object, QEvent* event) {
  constexpr QEvent::Type touches[] = {QEvent::KeyPress, QEvent::MouseButtonPress, QEvent::Wheel,
                                      QEvent::TouchBegin};
  const auto* touched = qobject_cast<QWidget*>(object);
  if (asked_ == Asked::maybe_check && std::ranges::find(touches, event->type()) != std::end(touches) &&
      touched && touched->window() == window_.get())
    limit_ = Clock::now() + limits_.user;
  return false;
}

bool PageVisit::reload() {
  if (user_acts() || reloads_left_ == 0) return false;
  --reloads_left_;
  look_at_ = limit_;
  window_->page().triggerAction(QWebEnginePage::Reload);
  return true;
}

void PageVisit::end(End end, Text source, bool is_whole) {
  if (!ticks_.isActive()) return;
  ticks_.stop();
  window_->when_closed = {};
  window_->hide();
  if (end == End::closed && asked_ == Asked::maybe_check) end = End::let_by;
  leaves_list_ = end == End::ready && !order_->request.profile.pager.next.empty();
  order_->answer({end, std::move(source), address(), status_, is_whole});
  told_.over();
}
