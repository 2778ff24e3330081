#include "app/main_window.h"

#include <QApplication>
#include <QClipboard>
#include <QCloseEvent>
#include <QDir>
#include <QMessageBox>
#include <QStandardPaths>
#include <QToolTip>
#include <QWindow>
#include <cmath>
#include <ranges>
#include <unordered_set>

#include "app/albums/album_window.h"
#include "app/close_prompt.h"
#include "app/collect/link_check.h"
#include "app/common/file_dialogs.h"
#include "app/common/messages.h"
#include "app/skins.h"
#include "app/tools/stitch_window.h"
#include "platform/gui/text.h"
#include "toolkit/text.h"
#include "ui_main_window.h"

namespace {
constexpr std::chrono::milliseconds list_pause{300}, settings_pause{100}, desktop_pause{100}, patience{5000};

// Whether the program was started inside an archive: archive programs then run it from a folder like
// "Rar$EX01", and delete that afterwards.
bool runs_in_archive() {
  return QDir::currentPath().contains(u'$');
}

// The folder where pictures are saved until the user chooses another one.
Path first_save_folder() {
  return path_from_qstring(QStandardPaths::writableLocation(QStandardPaths::PicturesLocation));
}

void show_tip(QWidget* control, const QString& tip) {
  if (!tip.isEmpty()) QToolTip::showText(QCursor::pos(), tip, control);
}
}  // namespace

MainWindow::MainWindow(const Program& program)
    : form_(std::make_unique<Ui::MainForm>()),
      program_(program),
      preferences_(program.preferences),
      saved_list_(program.data_folder / "url.txt"),
      batch_({*this, *this, program.http, program.pages, program.desktop, program.data_folder}),
      updates_(this, program.http, program.preferences, program.data_folder) {
  form_->setupUi(this);
  list_writer_.setMaxThreadCount(1);
  form_->options_area->when_resized = [this] { arrange(); };
  restore();
  connect_options();
  connect_list();
  connect_tools();
  connect_menus();
  connect_updates();
  show_tray_icon();
  read_options();
}

MainWindow::~MainWindow() {
  delete stitch_window_;
  qDeleteAll(findChildren<AlbumWindow*>());  // They use members of this window, which go next.
}

// Which box shows which option. The options' keys and defaults stand where they are declared.
std::vector<std::pair<QAbstractButton*, bool*>> MainWindow::option_boxes() {
  Options& options = preferences_.options;
  return {{form_->选择框1, &options.main_pictures},
          {form_->选择框11, &options.sku_pictures},
          {form_->选择框5, &options.description_pictures},
          {form_->选择框13, &options.mobile_description},
          {form_->选择框12, &options.review_pictures},
          {form_->选择框6, &options.other_pictures},
          {form_->选择框18, &options.videos},
          {form_->选择框2, &options.folder_for_each_kind},
          {form_->选择框7, &options.show_title},
          {form_->选择框8, &options.filter_duplicates},
          {form_->选择框4, &options.remove_description_links},
          {form_->选择框10, &options.remove_finished_links},
          {form_->选择框3, &options.csv_package},
          {form_->单选框1, &options.independent_package},
          {form_->单选框2, &options.compound_package},
          {form_->选择框9, &options.sale_properties},
          {form_->选择框16, &options.category_properties},
          {form_->选择框17, &options.remote_description}};
}

void MainWindow::restore() {
  show_options();
  form_->编辑框4->setPlainText(to_qstring(saved_list_.load()));
  restore_size();
  preferences_.edited = [this] {
    show_options();
    read_options();
  };
  if (runs_in_archive()) post([this] { message("请解压后再使用本软件，否则软件容易出错哦！"); });
}

// The controls send no signals meanwhile: each would store the old state of the controls that don't show
// their option yet.
void MainWindow::show_options() {
  std::vector<QSignalBlocker> quiet;
  for (QWidget* control : findChildren<QWidget*>()) quiet.emplace_back(control);
  Options& options = preferences_.options;
  for (const auto& [box, on] : option_boxes()) box->setChecked(*on);
  form_->组合框1->setCurrentText(to_qstring(options.price_operation));
  form_->编辑框6->setText(to_qstring(number_text(options.price_operand)));
  form_->滑块条1->setValue(options.pause);
  if (options.save_folder.empty()) options.save_folder = first_save_folder();
  form_->编辑框2->setText(path_to_qstring(options.save_folder));
  look_for_save_folder();
  const int skin = static_cast<int>(number(preferences_.file.read("Kolvane", "皮肤")));
  form_->编辑框77->setValue(skin >= 1 && skin <= skin_count ? skin : standard_skin);
  apply_skin(form_->编辑框77->value());
  for (const auto& [label, service] : page_links()) label->setVisible(!preferences_.service(service).empty());
  couple(nullptr);
  show_pause();
}

// Looks for the save folder on a thread of its own, since a network drive may take its time.
void MainWindow::look_for_save_folder() {
  // This folder is made when it is missing.
  if (preferences_.options.save_folder == first_save_folder()) return;
  disk_reader_.start([this, folder = preferences_.options.save_folder] {
    std::error_code ignored;
    if (std::filesystem::is_directory(folder, ignored)) return;
    post([this, folder] {
      // The user has chosen another folder meanwhile.
      if (preferences_.options.save_folder != folder) return;
      form_->编辑框2->setText(path_to_qstring(first_save_folder()));
      preferences_.absent_folder = folder;
      remark(absence());
    });
  });
}

// Where there is no room for the options side by side, they scroll, and the start button stands beside the
// links.
void MainWindow::arrange() {
  if (!small_) all_options_ = form_->options->minimumSizeHint();
  const QSize room = form_->options_area->maximumViewportSize();
  const bool is_small = all_options_.width() > room.width() || all_options_.height() > room.height();
  if (is_small == std::exchange(small_, is_small)) return;
  const int columns = is_small ? 2 : 3;
  int place = 0;
  for (QWidget* part : std::initializer_list<QWidget*>{form_->分组框1, form_->分组框2, form_->分组框3,
                                                       form_->分组框4, form_->分组框5, form_->start_panel}) {
    form_->options_grid->addWidget(part, place / columns, place % columns);
    ++place;
  }
  form_->options_grid->setColumnStretch(2, is_small ? 0 : 1);
  if (is_small)
    form_->list_row->insertWidget(2, form_->按钮2);
  else
    form_->start_row->insertWidget(0, form_->按钮2, 3);
  form_->按钮2->show();  // A control that gets another parent is hidden.
}

void MainWindow::restore_size() {
  const auto stored = [this](View key) {
    return static_cast<int>(number(preferences_.file.read("Kolvane窗口", key)));
  };
  const int width = stored("宽度"), height = stored("高度");
  if (width == -1 || height == -1) return setWindowState(Qt::WindowMaximized);
  QSize size(width, height);
  if (width == 0 || height == 0)
    size = QSize(1073, std::max(screen()->availableSize().height() - 100, 700)).expandedTo(sizeHint());
  else if (width < 800 || height < 500)
    size = {1073, 758};
  resize(size);
}

void MainWindow::store_size() {
  const QSize size = isMaximized() ? QSize(-1, -1) : this->size();
  preferences_.file.write("Kolvane窗口", "宽度", std::to_string(size.width()));
  preferences_.file.write("Kolvane窗口", "高度", std::to_string(size.height()));
}

void MainWindow::connect_options() {
  for (const auto& [box, on] : option_boxes())
    connect(box, &QAbstractButton::toggled, this, [this, box = box] { box_toggled(box); });
  connect(form_->组合框1, &QComboBox::currentTextChanged, this, &MainWindow::read_options);
  take_copied_files(form_->编辑框2);
  connect(form_->编辑框2, &QLineEdit::textChanged, this, [this] {
    withdraw(absence());
    preferences_.absent_folder.clear();
    read_options();
  });
  connect(form_->编辑框2, &QLineEdit::editingFinished, this, [this] {
    if (form_->编辑框2->text().isEmpty()) form_->编辑框2->setText(path_to_qstring(first_save_folder()));
  });
  connect(form_->编辑框6, &QLineEdit::textChanged, this, &MainWindow::read_options);
  connect(form_->编辑框6, &QLineEdit::editingFinished, this,
          [this] { form_->编辑框6->setText(to_qstring(number_text(preferences_.options.price_operand))); });
  connect(form_->滑块条1, &QSlider::valueChanged, this, [this] {
    show_pause();
    show_tip(form_->滑块条1, form_->滑块条1->toolTip());
    read_options();
  });
  connect(form_->编辑框77, &QSpinBox::valueChanged, this, [this](int skin) {
    apply_skin(skin);
    preferences_.file.write("Kolvane", "皮肤", std::to_string(skin));
    settings_changed();
  });
  for (const QAbstractButton* box : {form_->选择框14, form_->选择框15})
    connect(box, &QAbstractButton::toggled, this, &MainWindow::show_status);
  settings_timer_.setSingleShot(true);
  connect(&settings_timer_, &QTimer::timeout, this, &MainWindow::save_settings);
}

void MainWindow::box_toggled(QAbstractButton* box) {
  couple(box);
  read_options();
  const bool on = box->isChecked();
  show_tip(box, on ? box->toolTip() : box->property("untickedTip").toString());
  if (box == form_->选择框7 && on)
    ask(this, QStringLiteral("Tarnell提醒您："),
        QStringLiteral("如果下载失败，建议不要勾选此项！\n\n是否启动标题自定义设置功能？"),
        [this] { open_advanced_settings(); });
}

// Ticks and unticks options that make no sense without each other. At the start most boxes stay as they were
// stored.
void MainWindow::couple(const QAbstractButton* changed) {
  Ui::MainForm& form = *form_;
  const auto on = [](const QAbstractButton* box) { return box->isChecked(); };
  const auto turned = [&](const QAbstractButton* box, bool now) { return changed == box && on(box) == now; };
  if (turned(form.选择框3, true) || turned(form.选择框4, true)) form.选择框5->setChecked(true);
  if (turned(form.选择框7, true)) form.选择框2->setChecked(true);
  if (turned(form.选择框5, false)) form.选择框4->setChecked(false);
  if (!on(form.选择框5)) form.选择框3->setChecked(false);  // A data package needs the description.
  if (turned(form.选择框2, false)) form.选择框3->setChecked(false), form.选择框7->setChecked(false);
  const bool has_videos = on(form.选择框1) || on(form.选择框5) || on(form.选择框12) || on(form.选择框13);
  if (turned(form.选择框18, true) && !has_videos) form.选择框18->setChecked(false);
  for (QWidget* part :
       std::initializer_list<QWidget*>{form.单选框1, form.单选框2, form.选择框9, form.选择框16, form.选择框17,
                                       form.组合框1, form.编辑框6})
    part->setEnabled(on(form.选择框3));
}

void MainWindow::read_options() {
  Options& options = preferences_.options;
  for (const auto& [box, on] : option_boxes()) *on = box->isChecked();
  options.price_operation = from_qstring(form_->组合框1->currentText());
  options.price_operand = std::abs(number(from_qstring(form_->编辑框6->text())));
  options.pause = form_->滑块条1->value();
  options.save_folder = with_home(path_from_qstring(form_->编辑框2->text()));
  settings_changed();
}

void MainWindow::settings_changed() {
  batch_.use(preferences_.snapshot());
  settings_timer_.start(settings_pause);
}

bool MainWindow::save_settings() {
  settings_timer_.stop();
  const bool saved = preferences_.save();
  tell_whether_saved(saved, "设置", preferences_.file.path().parent_path());
  return saved;
}

void MainWindow::tell_whether_saved(bool saved, View what, const Path& folder) {
  const Text problem = Text(what) + "无法保存，请检查这个文件夹的磁盘空间和权限：" + to_text(folder);
  saved ? withdraw(problem) : remark(problem);
}

void MainWindow::show_pause() {
  form_->分组框5->setTitle(QStringLiteral("批量下载速度：%1毫秒").arg(form_->滑块条1->value()));
}

Text MainWindow::absence() const {
  return "保存位置“" + to_text(preferences_.absent_folder) +
         "”现在打不开，图片会保存到您的图片文件夹。请检查磁盘是否接好，再重新启动软件。";
}

void MainWindow::connect_list() {
  LinkBox* box = form_->编辑框4;
  setAcceptDrops(true);
  // Dropped links go to the list.
  for (QLineEdit* field : findChildren<QLineEdit*>()) field->setAcceptDrops(false);
  list_timer_.setSingleShot(true);
  connect(&list_timer_, &QTimer::timeout, this, &MainWindow::save_list);
  // The timer isn't started anew at each change: a quick batch changes the list all the time, so the list
  // would never be saved.
  connect(box, &LinkBox::textChanged, this, [this] {
    if (!list_timer_.isActive()) list_timer_.start(list_pause);
  });
  connect(box, &LinkBox::left, this, &MainWindow::tidy_links);
  connect(box, &LinkBox::double_clicked, this, &MainWindow::empty_list_asked);
  connect(box, &LinkBox::replaced, this, &MainWindow::tell_of_replaced_list);
  connect(form_->按钮12, &QPushButton::clicked, this, [box] {
    box->set_list({});
    box->setFocus();  // Here Ctrl+Z brings the links back.
  });
  connect(form_->选择框19, &QAbstractButton::toggled, this, &MainWindow::take_copied_links);
  connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, &MainWindow::take_copied_links);
}

void MainWindow::tidy_links() {
  LinkBox* box = form_->编辑框4;
  const Text list = box->list();
  box->set_list(tidy_list(list));
  const int repeated = repeated_links(list);
  if (repeated == 0) return;
  withdraw(repeats());
  repeated_ += repeated;
  remark(repeats());
}

Text MainWindow::repeats() const {
  return "去掉了" + std::to_string(repeated_) + "个重复的链接，每个链接只下载一次。";
}

void MainWindow::empty_list_asked() {
  const auto empty = [this] { form_->编辑框4->set_list({}); };
  if (preferences_.store.batch.double_click_empties || form_->编辑框4->toPlainText().isEmpty())
    return empty();
  ask(this, QStringLiteral("Tarnell提醒您："), QStringLiteral("是否清空现有的网址？"), empty);
}

void MainWindow::take_copied_links() {
  // What the user has just cut from the list doesn't come back. Links that he copies in the built-in browser
  // do come.
  const bool own = QGuiApplication::clipboard()->ownsClipboard() && isActiveWindow();
  if (!form_->选择框19->isChecked() || own) return;
  if (form_->编辑框4->add_links(links_in(program_.desktop.clipboard()))) tell_of_waiting_links();
}

// Saves the list on a thread of its own: the disk may be slow, and the user types on.
void MainWindow::save_list() {
  list_timer_.stop();
  list_writer_.start([this, list = form_->编辑框4->toPlainText()] {
    const bool saved = saved_list_.save(list_from_qstring(list));
    post([this, saved] { tell_whether_saved(saved, "网址列表", program_.data_folder); });
  });
}

void MainWindow::state(BatchState state) {
  const bool idle = state == BatchState::idle;
  if (idle) expect_end(false);  // Only a batch that has done its list asks for it anew.
  if (state == BatchState::running) {
    remarks_.clear();
    if (repeated_ > 0) remark(repeats());  // Starting the batch also tidies the list, at the same moment.
    repeated_ = 0;
    show_status();
    mark_lines({});
  }
  QWidget* const focused = focused_ ? focused_.data() : focusWidget();
  // The keyboard's focus goes to the stop button while a batch runs, then back to the list.
  const bool follows = focused == this || focused == form_->编辑框4 || focused == form_->按钮2;
  if (follows) focused_.clear(), setFocus();
  for (QWidget* control :
       std::initializer_list<QWidget*>{form_->编辑框4, form_->按钮12, form_->编辑框2, form_->按钮1})
    control->setEnabled(idle);
  form_->按钮2->setEnabled(state != BatchState::stopping);
  form_->按钮2->setText(idle                           ? QStringLiteral("立即下载")
                        : state == BatchState::running ? QStringLiteral("停止")
                                                       : QStringLiteral("正在停止中……"));
  if (follows) (idle ? static_cast<QWidget*>(form_->编辑框4) : form_->按钮2)->setFocus();
}

void MainWindow::status(const Text& text) {
  status_ = to_qstring(text);
  show_status();
}

void MainWindow::remark(const Text& text) {
  const QString remark = to_qstring(text);
  if (!remarks_.contains(remark)) remarks_ += remark;
  show_status();
}

void MainWindow::wait_for_user(bool now) {
  constexpr View text = "如果弹出的网页窗口要求登录或验证，请完成，下载会自动继续。";
  now ? remark(Text(text)) : withdraw(text);
}

void MainWindow::withdraw(View text) {
  if (remarks_.removeAll(to_qstring(text)) > 0) show_status();
}

void MainWindow::show_status() {
  QString all = (QStringList(status_) + remarks_).join(u' ');
  if (end_is_due_ && form_->选择框15->isChecked())
    all += QStringLiteral(" 所有窗口都完成后自动关闭电脑。");
  else if (end_is_due_ && form_->选择框14->isChecked())
    all += QStringLiteral(" 所有窗口都完成后自动关闭软件。");
  form_->标签1->setText(all);
  form_->标签1->setToolTip(all);
}

void MainWindow::counter(const Text& text) {
  form_->透明标签4->setText(to_qstring(text));
}

void MainWindow::progress(int position) {
  form_->进度条1->setValue(position);
}

void MainWindow::message(const Text& text) {
  tell(this, QStringLiteral("Tarnell提醒您："), to_qstring(text));
}

// Links that came while a slow disk was asked stay in the box.
void MainWindow::list(const Text& tidied, const Text& without_known) {
  const std::vector<Text> lines = ::lines(tidied);
  const std::unordered_set<View> at_start(lines.begin(), lines.end());
  const Text since = without_links(tidy_list(form_->编辑框4->list()),
                                   [&](const Text& line) { return at_start.contains(line); });
  form_->编辑框4->set_list(list_with(without_known, since));
}

// Only the removed line is noted on the disk: else the whole list would be written anew for each link.
void MainWindow::remove_line(const Text& link) {
  const QSignalBlocker no_change_of_the_user(form_->编辑框4);
  const Text line = form_->编辑框4->remove_link(link);
  if (line.empty()) return;
  list_writer_.start([this, line] {
    const bool saved = saved_list_.remove(line);
    post([this, saved] { tell_whether_saved(saved, "网址列表", program_.data_folder); });
  });
}

void MainWindow::mark_lines(const std::vector<Text>& failed) {
  form_->编辑框4->mark_links(failed);
}

AfterBatch MainWindow::after_batch() {
  expect_end(is_working());
  if (end_is_due_) return {};
  const AfterBatch after{.close_program = form_->选择框14->isChecked(),
                         .power_off = form_->选择框15->isChecked()};
  if (after.close_program || after.power_off)  // Nobody may be here to take the links that were gathered.
    for (Collector* tool : findChildren<Collector*>())
      if (!qobject_cast<LinkCheck*>(tool)) take_links(tool->take_links(), false);  // The user had those.
  return after;
}

bool MainWindow::is_working() const {
  return batch_.state() != BatchState::idle || (stitch_window_ && stitch_window_->is_saving()) ||
         std::ranges::any_of(findChildren<AlbumWindow*>(), &AlbumWindow::is_working) ||
         std::ranges::any_of(findChildren<Collector*>(), &Collector::runs);
}

void MainWindow::work_ended() {
  if (end_is_due_ && !is_working()) batch_.close_down();
}

void MainWindow::expect_end(bool now) {
  end_is_due_ = now;
  show_status();
}

void MainWindow::close_later() {
  form_->选择框14->setChecked(true);
  expect_end(true);
}

void MainWindow::post(std::function<void()> work) {
  QMetaObject::invokeMethod(this, std::move(work), Qt::QueuedConnection);
}

void MainWindow::after(std::chrono::milliseconds pause, std::function<void()> work) {
  QTimer::singleShot(pause, this, std::move(work));
}

void MainWindow::start_or_stop() {
  if (batch_.state() != BatchState::idle) return batch_.stop();
  preferences_.take_edits();
  batch_.start(form_->编辑框4->list());
}

void MainWindow::closeEvent(QCloseEvent* event) {
  event->setAccepted(quitting_);
  if (quitting_) return;
  const Text& way = preferences_.store.batch.关闭方式;
  if (way.empty()) return ask_how_to_close(true);
  way == "a" && is_working() ? close_later() : quit();
}

void MainWindow::ask_how_to_close(bool closing) {
  auto* prompt = new ClosePrompt(this, preferences_.store.batch.关闭方式, is_working());
  prompt->setAttribute(Qt::WA_DeleteOnClose);
  connect(prompt, &QDialog::accepted, this, [this, prompt, closing] {
    preferences_.store.batch.关闭方式 = prompt->remembered();
    settings_changed();
    if (!prompt->waits() || (closing && !is_working())) return quit();
    closing ? close_later() : form_->选择框14->setChecked(true);
  });
  prompt->open();
}

void MainWindow::quit() {
  list_writer_.waitForDone();
  if (quitting_ || saved_list_.save(list_from_qstring(form_->编辑框4->toPlainText()))) return end();
  show_up();
  auto* question = ask(
      this, QStringLiteral("Tarnell提醒您："),
      QStringLiteral("网址列表无法保存，现在关闭会丢失新加的链接！请先清理磁盘，或者把链接复制到别处。\n\n仍"
                     "然要关闭吗？"),
      [this] { end(); });
  question->setDefaultButton(QMessageBox::No);  // Enter then loses nothing.
}

void MainWindow::save() {
  if (!isHidden()) store_size();
  save_list();
  preferences_.save();
  list_writer_.waitForDone();
}

void MainWindow::end() {
  if (std::exchange(quitting_, true)) return;
  delete stitch_window_;
  save();
  batch_.stop();
  hide();
  QCoreApplication::exit();
}

bool MainWindow::finish() {
  const bool ended = batch_.finish(patience) && disk_reader_.waitForDone(static_cast<int>(patience.count()));
  save_list();
  list_writer_.waitForDone();
  return ended;
}

void MainWindow::hideEvent(QHideEvent* event) {
  if (event->spontaneous()) return;  // The window is minimized.
  store_size();                      // Some desktops forget that a hidden window was maximized.
  place_ = normalGeometry();
  // Of a window that was maximized from the start, Qt knows no place, and its title would be out of sight.
  place_.moveTop(std::max(place_.top(), geometry().top()));
  state_ = windowState();
  focused_ = focusWidget();
}

// The desktop would give the window a new place. It may also have given it the keyboard when it was just
// hidden, and then the control that had it has lost it.
void MainWindow::showEvent(QShowEvent* event) {
  if (event->spontaneous() || place_.isNull()) return;
  setGeometry(place_);
  windowHandle()->setPosition(place_.topLeft());  // Else the desktop would choose the place.
  setWindowState(state_);
  if (focused_) focused_->setFocus();
  focused_.clear();
  left_with_tool_ = false;
}

// A tool that stands in the task bar takes this window along when it is minimized, and brings it back.
bool MainWindow::eventFilter(QObject* object, QEvent* event) {
  auto& tool = *static_cast<QWidget*>(object);
  if (event->type() == QEvent::Close && tool.isMinimized() && left_with_tool_) show_up();
  if (event->type() != QEvent::WindowStateChange) return false;
  const bool was_minimized = static_cast<QWindowStateChangeEvent*>(event)->oldState() & Qt::WindowMinimized;
  if (was_minimized == tool.isMinimized()) return false;
  if (was_minimized && left_with_tool_) come_back(tool);
  if (!was_minimized && isVisible() && !isMinimized()) hide(), left_with_tool_ = true;
  return false;
}

void MainWindow::show_up() {
  setWindowState(windowState() & ~Qt::WindowMinimized);
  come_back(*this);
}

// Some desktops keep a question in front of its window only if it comes after it. They also give the keyboard
// to each window that comes, and only then let the program choose.
void MainWindow::come_back(QWidget& in_front) {
  const bool was_hidden = isHidden();
  show();
  in_front.raise();
  QTimer::singleShot(desktop_pause, &in_front, [&in_front, was_hidden] {
    std::vector<QWidget*> questions;
    while (was_hidden && QApplication::activeModalWidget()) {
      questions.push_back(QApplication::activeModalWidget());
      questions.back()->hide();
    }
    for (QWidget* question : std::views::reverse(questions)) question->show();
    QWidget* question = QApplication::activeModalWidget();
    (question ? question : &in_front)->activateWindow();
  });
}
