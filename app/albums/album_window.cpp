/*
 * Runs the window of an album site, whose form says through dynamic properties what its controls
 * do: "work" names an action, "option" a value the work reads, "shows" what a control displays. A
 * press leads through start(), which collects the options and ticked albums into an order and
 * hands it to a background worker. The worker reports through methods that post() their changes to
 * the window's thread. pressed_ is both the button that began the work and the sign that work is
 * running; ended() clears it, and show_work() locks and renames the controls to match.
 */
#include "app/albums/album_window.h"

#include <QCalendarWidget>
#include <QCheckBox>
#include <QClipboard>
#include <QCloseEvent>
#include <QComboBox>
#include <QDateEdit>
#include <QGuiApplication>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QSpinBox>
#include <QTreeWidget>

#include "app/common/background.h"
#include "app/common/link_box.h"
#include "app/common/messages.h"
#include "platform/gui/text.h"

namespace {

// A control without the property gives an empty text, so callers needn't tell missing from empty.
Text told(const QObject* object, const char* name) {
  return from_qstring(object->property(name).toString());
}

Text value_of(const QWidget* control) {
  // A ticked box is "1" and an unticked one empty, the form in which set_value() takes it back.
  // Controls of a kind not listed here give an empty text.
  if (const auto* box = qobject_cast<const QAbstractButton*>(control)) return box->isChecked() ? "1" : "";
  if (const auto* box = qobject_cast<const QSpinBox*>(control)) return std::to_string(box->value());
  if (const auto* box = qobject_cast<const QComboBox*>(control)) return from_qstring(box->currentText());
  if (const auto* box = qobject_cast<const QDateEdit*>(control))
    return from_qstring(box->date().toString(Qt::ISODate));
  if (const auto* box = qobject_cast<const QPlainTextEdit*>(control))
    return list_from_qstring(box->toPlainText());
  if (const auto* label = qobject_cast<const QLabel*>(control)) return from_qstring(label->text());
  const auto* line = qobject_cast<const QLineEdit*>(control);
  return line ? list_from_qstring(line->text()) : Text{};
}

void set_value(QWidget* control, const Text& value) {
  // Any value but "1" unticks. Combo boxes, dates and plain text boxes other than a LinkBox have
  // no case here, so setting them does nothing.
  if (auto* box = qobject_cast<QAbstractButton*>(control)) box->setChecked(value == "1");
  if (auto* box = qobject_cast<QSpinBox*>(control)) box->setValue(static_cast<int>(number(value)));
  if (auto* box = qobject_cast<LinkBox*>(control)) box->set_list(value);
  if (auto* label = qobject_cast<QLabel*>(control)) label->setText(to_qstring(value));
  // An unchanged line is left alone, since setText() would move the cursor. Both sides are
  // compared in the form that value_of() gives.
  if (auto* line = qobject_cast<QLineEdit*>(control); line && value_of(line) != value)
    line->setText(to_qstring(value));
}

}  // namespace

AlbumWindow::AlbumWindow(QWidget* parent, const Program& program, FolderBook& folders, const AlbumSite& site,
                         void (*form)(QDialog*))
    : QDialog(parent), program_(program), folders_(folders), site_(site) {
  // Has to come first: everything after it searches the window's children. list_ stays null for a
  // form without a list.
  form(this);
  setWindowFlag(Qt::WindowMaximizeButtonHint);
  setAttribute(Qt::WA_DeleteOnClose);
  list_ = findChild<QTreeWidget*>();
  connect_buttons();
  connect_boxes();
  if (list_) connect_list();
  // The first call also notes the buttons' idle captions, before any work can replace them, and
  // hides what belongs to running work.
  show_work();
}

AlbumWindow::~AlbumWindow() = default;

// ---- controls

void AlbumWindow::connect_buttons() {
  for (auto* button : findChildren<QAbstractButton*>()) {
    if (const auto work = work_of(button))  // Screen readers toggle a box without a click.
      connect(button, button->isCheckable() ? &QAbstractButton::toggled : &QAbstractButton::clicked, this,
              work);
    if (const Text example = told(button, "example"); !example.empty())
      connect(button, &QAbstractButton::clicked, this, [=, this] {
        // An example is offered only while the address is empty, so it doesn't replace what the
        // user entered.
        if (order().options["address"].empty()) change_option("address", example);
      });
    if (const Text page = told(button, "page"); !page.empty())
      connect(button, &QAbstractButton::clicked, this,
              [=, this] { program_.desktop.open_page(with_own_host(page)); });
  }
  for (auto* action : findChildren<QAction*>())
    if (const auto work = work_of(action)) connect(action, &QAction::triggered, this, work);
}

std::function<void()> AlbumWindow::work_of(QObject* control) {
  // Null for a menu action. "list", "visit" and "download" must therefore sit on widgets: ask()
  // reads the question from the button, and a null pressed_ would mean that no work is running.
  auto* button = qobject_cast<QWidget*>(control);
  const std::pair<View, std::function<void()>> works[] = {
      {"list", [=, this] { ask(AlbumWork::list, button); }},
      {"visit", [=, this] { start(AlbumWork::visit, button); }},
      {"download", [=, this] { start(AlbumWork::download, button); }},
      {"stop", [this] { stop(); }},
      {"tick_all", [this] { tick_all(); }},
      {"open_save_folder",
       [this] {
         if (!program_.desktop.open_folder(program_.preferences.options.save_folder))
           message("无法打开保存位置，请检查这个文件夹是否存在！");
       }},
      {"open_row_page", [this] { program_.desktop.open_page(field("url")); }},
      {"open_row_folder", [this] { program_.desktop.open_folder(path_from_text(field("folder"))); }},
      {"clear_rows", [this] { clear_rows(); }},
      {"clear_address", [this] { change_option("address", {}); }},
      {"select_rows", [this] { list_->selectAll(), list_->setFocus(); }},
      {"invert_selection", [this] { invert_selection(); }},
      {"export_rows", [this] { export_rows(); }},
      {"watermark_settings", [this] { emit watermark_settings_asked(); }},
  };
  const Text name = told(control, "work");
  // The function is returned as a copy, so it doesn't depend on the table, which ends with this
  // call. An unknown name gives an empty function, which the callers test for.
  for (const auto& [work, run] : works)
    if (work == name) return run;
  return {};
}

void AlbumWindow::connect_boxes() {
  for (auto* box : findChildren<QDateEdit*>()) {
    const int months = box->property("monthsBack").toInt();
    // The day after the same date some months ago: on 15 May, one month back gives 16 April. The
    // comparison adds one day when true and none when false, so 0 months is today.
    box->setDate(QDate::currentDate().addMonths(-months).addDays(months > 0));
    // Only the end of a range moves on: posts at its beginning may still lack pictures.
    if (months == 0) keep_at_today(box);
  }
  for (auto* box : findChildren<QComboBox*>())
    if (const auto work = work_of(box)) {
      connect(box, &QComboBox::currentTextChanged, this, work);
      // Posted rather than called, so that it runs after the constructor has finished.
      post(work);  // The choice that stands there at first counts, too.
    }
  for (auto* box : findChildren<QWidget*>()) {
    if (told(box, "option") == "address") box->setFocus();
    if (box->property("doubleClickEmpties").toBool()) {
      // Scroll areas receive mouse events on their viewport, so a filter on the box itself would
      // miss the double click.
      auto* area = qobject_cast<QAbstractScrollArea*>(box);
      (area ? area->viewport() : box)->installEventFilter(this);
    }
    if (const Text file = told(box, "keptIn"); !file.empty())
      keep_in(program_.data_folder / to_path(file), qobject_cast<QPlainTextEdit*>(box));
    if (const Text mark = told(box, "pageMark"); !mark.empty())
      if (auto* line = qobject_cast<QLineEdit*>(box))
        connect(line, &QLineEdit::textEdited, this,
                [=, this](const QString& address) { take_page_number(from_qstring(address), mark); });
    if (auto* ticked = qobject_cast<QAbstractButton*>(box); ticked && !told(box, "copied").empty()) {
      connect(ticked, &QAbstractButton::toggled, this, &AlbumWindow::takes_copied_links);
      // The connections stay for good; take_copied_link() itself returns while the box is
      // unticked.
      const auto take = [=, this] { take_copied_link(ticked); };
      connect(ticked, &QAbstractButton::toggled, this, take);  // What was copied before counts, too.
      connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, ticked, take);
    }
  }
}

// The box follows the days until the user chooses one, be it the one that stands there.
void AlbumWindow::keep_at_today(QDateEdit* box) {
  at_today_.insert(box);
  // dateChanged misses a choice of the date already shown, so typing and clicks in the calendar
  // count as well. Qt gives a date box a calendar only if its calendar popup is on, so forms must
  // turn that on for boxes kept at today.
  const auto chosen = [=, this] { at_today_.erase(box); };
  connect(box, &QDateEdit::dateChanged, this, chosen);
  connect(box->findChild<QLineEdit*>(), &QLineEdit::textEdited, this, chosen);
  connect(box->calendarWidget(), &QCalendarWidget::clicked, this, chosen);
  connect(box->calendarWidget(), &QCalendarWidget::activated, this, chosen);
  // A timer that waits for midnight would be late where the computer sleeps.
  auto* clock = new QTimer(box);
  connect(clock, &QTimer::timeout, this, &AlbumWindow::renew_dates);
  clock->start(std::chrono::minutes(1));
}

void AlbumWindow::renew_dates() {
  for (QDateEdit* box : at_today_) {
    // Without this dateChanged would count as the user's choice and erase the box from the very
    // set that this loop walks.
    const QSignalBlocker not_chosen(box);
    box->setDate(QDate::currentDate());
  }
}

bool AlbumWindow::eventFilter(QObject* object, QEvent* event) {
  if (event->type() != QEvent::MouseButtonDblClick) return QDialog::eventFilter(object, event);
  if (auto* line = qobject_cast<QLineEdit*>(object)) line->clear();
  // For a scroll area the filter sits on the viewport, whose parent is the box. Returning true
  // keeps the double click from selecting a word as well.
  if (auto* box = qobject_cast<LinkBox*>(object->parent())) box->set_list({});
  return true;
}

// Fills only an empty address line. Unlike setText(), insert() emits textEdited, so the page
// number in the address is taken over too.
void AlbumWindow::offer(View address) {
  for (auto* box : findChildren<QLineEdit*>())
    if (told(box, "option") == "address" && box->text().isEmpty())
      box->insert(to_qstring(address));  // as if he had typed it
}

void AlbumWindow::keep_in(const Path& file, QPlainTextEdit* box) {
  auto saved = std::make_shared<SavedList>(file);
  // Loaded before textChanged is connected, so that loading doesn't start a save.
  box->setPlainText(to_qstring(saved->load()));
  auto* timer = new QTimer(box);
  timer->setSingleShot(true);
  // Every change starts the 300 milliseconds again, so the list is saved once the typing pauses.
  connect(box, &QPlainTextEdit::textChanged, timer, [timer] { timer->start(300); });
  const auto save = [=] { saved->save(list_from_qstring(box->toPlainText())); };
  connect(timer, &QTimer::timeout, box, save);
  // Saves what was typed in the last moments before closing, when the timer hasn't run out yet.
  connect(this, &QDialog::finished, box, save);
}

void AlbumWindow::take_copied_link(QAbstractButton* ticked) {
  if (!ticked->isChecked()) return;
  auto* box = findChild<LinkBox*>();
  const Text copied = program_.desktop.clipboard();
  if (!contains(copied, with_own_host(told(ticked, "copied")))) return;
  // The clipboard is emptied only if add_links() reports success. That changes the clipboard and
  // calls this method again, which stops at the empty text.
  if (box->add_links(links_in(copied))) program_.desktop.set_clipboard({});
}

// The next address begins with page 1 again, but for a page that the user has chosen himself.
void AlbumWindow::take_page_number(View address, View mark) {
  // The added "&" closes a number at the very end: with the mark "page=", an address ending in
  // "page=3" gives 3. Results below 1 become 1.
  const Text typed = text_between_markers(Text(address) + "&", mark, "&");
  const int page = std::max(1, static_cast<int>(number(typed)));
  for (auto* box : findChildren<QSpinBox*>()) {
    const Text option = told(box, "option");
    const bool is_page = option == "first_page" || option == "last_page";
    // A page above 1 is taken over. Page 1 replaces only a value that came from the last address:
    // after page 3 the boxes fall back from 3 to 1, but a 5 set by the user stays. taken_page_ may
    // change only after the loop, which needs the old value.
    if (is_page && (page > 1 || box->value() == taken_page_)) box->setValue(page);
  }
  taken_page_ = page;
}

// The address with the host that the user has named for the site in 网址设置, if he did.
Text AlbumWindow::with_own_host(Text address) const {
  const Text own = program_.preferences.service(site_.key + Text(".site"));
  return own.empty() ? address : replace(address, host_of(address), own, Case::any);
}

// ---- work

AlbumOrder AlbumWindow::order() const {
  // Gathers what the work needs from the controls on the window's thread. Where two controls carry
  // the same option name, the one found later wins. Ticked rows are matched to albums by their
  // index.
  AlbumOrder order{.rows = static_cast<int>(albums_.size())};
  for (const auto* box : findChildren<QWidget*>())
    if (const Text option = told(box, "option"); !option.empty()) order.options[option] = value_of(box);
  for (int row = 0; list_ && row < order.rows; ++row)
    if (list_->topLevelItem(row)->checkState(0) == Qt::Checked)
      order.albums.push_back(albums_[static_cast<std::size_t>(row)]);
  return order;
}

// The form gives the question as three texts: its title, what it asks, and an example.
void AlbumWindow::ask(AlbumWork work, QWidget* pressed) {
  const QStringList question = pressed->property("question").toStringList();
  // Without a complete question the work starts at once. While work is running start() is called
  // as well, since it then stops that work.
  if (question.size() < 3 || pressed_) return start(work, pressed);
  auto* dialog = new QInputDialog(this);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowTitle(question[0]);
  dialog->setLabelText(question[1]);
  dialog->setTextValue(to_qstring(with_own_host(from_qstring(question[2]))));
  dialog->resize(dialog->fontMetrics().averageCharWidth() * 80, 0);
  connect(dialog, &QInputDialog::textValueSelected, this, [=, this](const QString& answer) {
    // A blank answer starts nothing.
    if (!answer.trimmed().isEmpty()) start(work, pressed, list_from_qstring(answer.trimmed()));
  });
  dialog->open();
}

void AlbumWindow::start(AlbumWork work, QWidget* pressed, const Text& answer) {
  // A press during work means stop, whichever button it came from.
  if (pressed_) return stop();
  // The dates are brought up to today before they are read, as the timer may be up to a minute
  // behind midnight.
  renew_dates();
  // Filled here because the worker mustn't read widgets. What the user changes later goes into the
  // next order.
  order_ = order();
  order_.options["answer"] = answer;
  settings_ = program_.preferences.snapshot();
  // Must be set before show_work(), which derives the locked state from it.
  pressed_ = pressed;
  awake_ = program_.desktop.stay_awake();
  show_work();
  worker_ = in_background(
      this,
      [=, this](const std::stop_token& stop) {
        // The work hands back true whenever it returns, so the false that brings the error message
        // comes from in_background() and not from the work's own result.
        run_album_work(site_, work, {order_, *this, program_.http, program_.pages, folders_, stop});
        return true;
      },
      [this](bool is_whole) {
        if (!is_whole) status("下载时出错了！");
        ended();
      });
}

void AlbumWindow::stop() {
  // Only asks the worker to stop. The controls stay locked, and the button shows 正在停止, until
  // ended() is called.
  stopping_ = true;
  worker_.request_stop();
  show_work();
}

void AlbumWindow::ended() {
  pressed_ = nullptr;
  awake_.reset();
  stopping_ = false;
  show_work();
  // A hidden window was closed during the work, when closeEvent() had put off its deletion.
  // deleteLater() lets this method finish and emit work_ended first.
  if (isHidden()) deleteLater();
  emit work_ended();
}

// Locks, unlocks and names the controls as the work needs it.
void AlbumWindow::show_work() {
  for (auto* control : findChildren<QWidget*>()) {
    const Text work = told(control, "work");
    const bool changes_what_is_read = !told(control, "option").empty() || work == "clear_address" ||
                                      work == "export_rows" || work == "select_rows" ||
                                      work == "invert_selection";
    // Labels are left out, as disabling one would grey its text.
    if (changes_what_is_read && !qobject_cast<QLabel*>(control)) control->setEnabled(!pressed_);
    if (work == "stop") control->setVisible(pressed_);
    if (auto* bar = qobject_cast<QProgressBar*>(control)) {
      QSizePolicy policy = bar->sizePolicy();
      // A hidden bar keeps its room, so the layout doesn't jump when work starts or ends.
      policy.setRetainSizeWhenHidden(true);
      bar->setSizePolicy(policy);
      bar->setVisible(pressed_);
    }
    auto* button = qobject_cast<QPushButton*>(control);
    if (!button || (work != "list" && work != "visit" && work != "download")) continue;
    // Noted once, before the caption is first replaced; later calls would find the running text
    // there.
    if (!button->property("idle").isValid()) button->setProperty("idle", button->text());
    const QString running = button->property("running").toString();
    // A pressed button with a "running" text turns into the stop button. One without is simply
    // locked, like the other work buttons.
    const bool stops = button == pressed_ && !running.isEmpty();
    button->setEnabled(!pressed_ || (stops && !stopping_));
    button->setText(!stops      ? button->property("idle").toString()
                    : stopping_ ? QStringLiteral("正在停止")
                                : running);
  }
}

void AlbumWindow::showEvent(QShowEvent* event) {
  QDialog::showEvent(event);
  for (const auto* box : findChildren<QAbstractButton*>())
    if (!told(box, "copied").empty()) emit takes_copied_links();
}

// The window closes at once, but lives on unseen until the worker has ended.
void AlbumWindow::closeEvent(QCloseEvent* event) {
  // QDialog's own closeEvent(), which goes through reject(), isn't called, so finished() is
  // emitted here; keep_in() saves on it.
  emit finished(0);
  // During work the window has to survive, because the worker still reports to it; ended() deletes
  // it then.
  setAttribute(Qt::WA_DeleteOnClose, !pressed_);
  worker_.request_stop();
  event->accept();
}

void AlbumWindow::reject() {
  // Escape closes the window only while no work is running and no albums are listed, so a stray
  // key doesn't lose them.
  if (!pressed_ && albums_.empty()) close();
}

// ---- what the worker shows

void AlbumWindow::post(std::function<void()> work) {
  // Queued even on the window's own thread: callers go on at once, and changes run in the order in
  // which they were posted. Qt drops calls still waiting when the window is deleted.
  QMetaObject::invokeMethod(this, std::move(work), Qt::QueuedConnection);
}

void AlbumWindow::show_text(const char* where, const Text& text) {
  // The copy holds the pointer, not the characters behind it, so where must be a literal or
  // otherwise outlive the queued call. The same goes for what in show_bar().
  post([=, this] {
    for (auto* label : findChildren<QLabel*>())
      if (told(label, "shows") == where) label->setText(to_qstring(text)), label->setToolTip(label->text());
  });
}

void AlbumWindow::status(const Text& text) {
  show_text("status", text);
}

void AlbumWindow::counter(const Text& text) {
  show_text("counter", text);
}

void AlbumWindow::show_bar(const char* what, int position) {
  post([=, this] {
    for (auto* bar : findChildren<QProgressBar*>())
      if (told(bar, "shows") == what) bar->setValue(position);
  });
}

void AlbumWindow::progress(int position) {
  show_bar("pictures", position);
}

void AlbumWindow::overall(int position) {
  show_bar("albums", position);
}

void AlbumWindow::pages(int position) {
  show_bar("pages", position);
}

void AlbumWindow::change_option(const Text& option, const Text& text) {
  // Changes the controls but not the order of work that is already running, which was filled at
  // its start.
  post([=, this] {
    for (auto* box : findChildren<QWidget*>())
      if (told(box, "option") == option) set_value(box, text);
  });
}

void AlbumWindow::log(const Text& line) {
  post([=, this] {
    for (auto* box : findChildren<QPlainTextEdit*>())
      if (told(box, "shows") == "log") box->appendPlainText(to_qstring(line));
  });
}

void AlbumWindow::open_page(const Text& address) {
  post([=, this] { program_.desktop.open_page(address); });
}

void AlbumWindow::show_browser(const Text& address) {
  post([=, this] { program_.show_browser(address); });
}

void AlbumWindow::message(const Text& text) {
  // The caller doesn't wait for the user to close the box, so the worker can report something and
  // carry on.
  post([=, this] { tell(this, QStringLiteral("Tarnell提醒您："), to_qstring(text)); });
}
