/*
 * Runs one piece of work at a time for a window that gathers links, and keeps its buttons, status
 * and box in step with it. A derived window calls `use` first, which stores the controls and joins
 * them to the worker's reports. `start` then locks the controls and launches the work, whose
 * lines, progress and status arrive as signals of `host_`. `ended` unlocks the window before it
 * calls the follow-up. `stop_button_` is the mark that something runs, and the links leave through
 * `take_links` or `hand_over`.
 */
#include "app/collect/collector.h"

#include <QAbstractButton>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QSlider>
#include <algorithm>

#include "app/common/background.h"
#include "app/common/messages.h"
#include "collect/routes.h"
#include "platform/gui/text.h"

Collector::Collector(QWidget* parent, const Program& program) : QDialog(parent), program_(program) {
  // Closing also deletes the window, so it has to be created with `new`, and plain pointers to it
  // are void afterwards.
  setAttribute(Qt::WA_DeleteOnClose);
}

Collector::~Collector() = default;

void Collector::use(const Controls& controls) {
  controls_ = controls;
  controls_.links->setUndoRedoEnabled(false);
  // The hidden bar keeps its place in the layout, so the other controls don't jump when it comes
  // and goes.
  controls_.progress->setSizePolicy([policy = controls_.progress->sizePolicy()]() mutable {
    policy.setRetainSizeWhenHidden(true);
    return policy;
  }());
  controls_.progress->hide();
  connect(&host_, &WorkerHost::lines_found, this, &Collector::add_lines);
  connect(&host_, &WorkerHost::progress_shown, controls_.progress, &QProgressBar::setValue);
  connect(&host_, &WorkerHost::status_shown, this, [this](const Text& text) {
    status_ = to_qstring(text);
    show_status();
  });
  connect(&host_, &WorkerHost::counter_shown, this, [this](const Text& text) {
    counter_ = to_qstring(text);
    show_status();
  });
  if (controls_.address) connect_address();
  if (!controls_.slider) return;
  // A slider at 3 with a step of 1000 gives a pause of 3000 milliseconds.
  const auto read_slider = [this] {
    host_.set_page_pause(controls_.slider->value() * controls_.slider_step);
  };
  connect(controls_.slider, &QAbstractSlider::valueChanged, this, read_slider);
  // `valueChanged` comes only when the slider moves, so its first position is read here.
  read_slider();
}

void Collector::connect_address() {
  // Opens the page where the user signs in, so that the site shows its lists.
  connect(controls_.visit, &QAbstractButton::clicked, this, [this] {
    const Text address = from_qstring(controls_.address->text().trimmed());
    program_.show_browser(login_page(program_.preferences.services, address));
  });
  connect(controls_.clear, &QAbstractButton::clicked, this, [this] {
    controls_.address->clear();
    controls_.links->clear();
    controls_.status->clear();
  });
}

void Collector::show_status() {
  if (controls_.counter) controls_.counter->setText(counter_);
  // Without a label for the counter, status `a` and counter `3` share one label as `a 3`.
  controls_.status->setText(controls_.counter || counter_.isEmpty() ? status_ : status_ + u' ' + counter_);
}

// Nothing may be running yet: a second start would store 停止 as the text to put back on the button.
void Collector::start(QAbstractButton* button, Work work, std::function<void()> then) {
  stop_button_ = button;
  button_text_ = button->text();
  button->setText(QStringLiteral("停止"));
  awake_ = program_.desktop.stay_awake();
  for (QWidget* control : controls_.locked) control->setEnabled(control == button);
  controls_.progress->setValue(5);
  controls_.progress->show();
  status_.clear(), counter_.clear();
  show_status();
  host_.use(program_.preferences.snapshot());
  worker_ = in_background(
      this,
      [this, work = std::move(work)](std::stop_token stop) {
        work({host_, program_.http, program_.pages, stop});
        // Work that returns early after a stop request gives true as well, so `then` must cope
        // with partial results.
        return true;
      },
      [this, then = std::move(then)](bool is_whole) { ended(is_whole, then); });
}

void Collector::stop() {
  worker_.request_stop();
  // The button is enabled again by `ended`, which goes through `locked`, so a button that starts
  // work must be listed there.
  stop_button_->setEnabled(false);
}

void Collector::ended(bool is_whole, const std::function<void()>& then) {
  // `runs()` must be false before `then` is called, because `then` may start the next work, as the
  // follow-up for shared links in `ShopLinks` does.
  std::exchange(stop_button_, nullptr)->setText(button_text_);
  awake_.reset();
  for (QWidget* control : controls_.locked) control->setEnabled(true);
  controls_.progress->hide();
  if (!is_whole) {
    status_ = QStringLiteral("出错了，结果不完整！");
    show_status();
  } else if (then) {
    then();
  }
  // `then` may have started new work by now, so this signal doesn't mean that the window is idle.
  emit work_ended();
}

void Collector::search(QAbstractButton* button, std::vector<Search> searches,
                       std::function<void(const std::vector<bool>& whole)> then) {
  const auto whole = std::make_shared<std::vector<bool>>();
  // The text of the box is copied here, on the window's thread, since the worker must not touch
  // widgets.
  start(
      button,
      [searches = std::move(searches), list = links(), whole](const CrawlRun& run) {
        *whole = collect_links(run, searches, list);
      },
      [whole, then = std::move(then)] {
        if (then) then(*whole);
      });
}

// `appendPlainText` begins a new paragraph by itself, so breaks go only between the lines: a and b
// become `a\nb`.
void Collector::add_lines(const std::vector<Text>& lines) {
  Text text;
  for (const Text& line : lines) text += (text.empty() ? "" : "\n") + line;
  controls_.links->appendPlainText(to_qstring(text));
}

Text Collector::links() const {
  return from_qstring(controls_.links->toPlainText());
}

Text Collector::take_links() {
  const Text taken = links();
  controls_.links->clear();
  return taken;
}

// The Escape key must not throw away links that took long to gather.
void Collector::keyPressEvent(QKeyEvent* event) {
  const bool would_lose_links = runs() || !controls_.links->document()->isEmpty();
  if (!event->matches(QKeySequence::Cancel) || !would_lose_links) QDialog::keyPressEvent(event);
}

void Collector::refuse(const QString& why) {
  tell(this, QStringLiteral("Tarnell提醒您："), why);
}

void Collector::hand_over() {
  const Text found = links();
  // Lines that only name a subfolder don't count as links. An empty box is refused by the same
  // test.
  if (std::ranges::all_of(lines(found), is_subfolder_line))
    return refuse(QStringLiteral("您还未获取一个链接呢！"));
  emit links_taken(found, !program_.preferences.store.batch.adds_collected_links);
  close();
}
