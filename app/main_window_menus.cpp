// What the main window opens: menus, tool buttons, the other windows.
#include <QActionGroup>
#include <QApplication>
#include <QContextMenuEvent>
#include <QMimeData>
#include <QShortcut>

#include "app/advanced_settings.h"
#include "app/albums/album_tools.h"
#include "app/antivirus_notice.h"
#include "app/collect/category_links.h"
#include "app/collect/link_check.h"
#include "app/collect/page_links.h"
#include "app/collect/search_links.h"
#include "app/collect/shop_links.h"
#include "app/common/file_dialogs.h"
#include "app/common/messages.h"
#include "app/main_window.h"
#include "app/review_settings.h"
#include "app/tools/stitch_window.h"
#include "app/tools/watermark_window.h"
#include "platform/gui/shortcut.h"
#include "platform/gui/text.h"
#include "ui_main_window.h"

// Ties the main window's buttons, menus, drops and tray icon to the work they start and the
// windows they open. A tool button only triggers its menu action, so a click takes the same path
// as the menu entry, and the form's edits reach preferences_ before the work starts. Windows that
// collect links hand them back through take_links, settings windows report through
// settings_changed, and working tools through work_ended. Windows that may stay open beside this
// one are looked up before a new one is made. Buttons copy their action's enabled state once, so
// the actions must have theirs before connect_tools runs.
void MainWindow::connect_tools() {
  const std::pair<QPushButton*, QAction*> tools[] = {
      {form_->按钮3, form_->collect_shop},      {form_->按钮9, form_->collect_page},
      {form_->按钮4, form_->category_download}, {form_->按钮7, form_->yupoo_albums},
      {form_->按钮10, form_->stitch_pictures},  {form_->按钮11, form_->watermark_settings},
      {form_->按钮8, form_->advanced_settings}};
  for (const auto& [button, action] : tools) {
    button->setEnabled(action->isEnabled());
    if (!action->isEnabled()) button->setToolTip(QStringLiteral("这个版本还没有这个功能"));
    connect(button, &QPushButton::clicked, action, &QAction::trigger);
  }
  form_->超级按钮2->setMenu(form_->tools_menu);
  connect(form_->按钮1, &QPushButton::clicked, this, [this] { choose_folder(form_->编辑框2); });
  connect(form_->按钮5, &QPushButton::clicked, this, [this] {
    constexpr View problem = "无法打开保存位置，请检查这个文件夹是否存在！";
    program_.desktop.open_folder(preferences_.options.save_folder) ? withdraw(problem)
                                                                   : remark(Text(problem));
  });
  connect(form_->按钮2, &QPushButton::clicked, this, &MainWindow::start_or_stop);
  // Qt tells the main Return key from the keypad's Enter, so each needs its own shortcut.
  for (const auto key : {Qt::Key_Return, Qt::Key_Enter})
    connect(new QShortcut(Qt::CTRL | key, this), &QShortcut::activated, this, [this] {
      // The button both starts and stops, but the keys only start: pressed again during a batch,
      // they must not stop it.
      if (batch_.state() == BatchState::idle) start_or_stop();
    });
}

// Closing a tool may end its work, too.
template <class Tool>
void MainWindow::watch_work(const Tool* tool) {
  // Both connections are queued, so work_ended runs from the event loop. By then a destroyed tool
  // is completely gone, and findChild no longer finds it.
  connect(tool, &Tool::work_ended, this, &MainWindow::work_ended, Qt::QueuedConnection);
  connect(tool, &QObject::destroyed, this, &MainWindow::work_ended, Qt::QueuedConnection);
}

// Opens a tool's window only once: a second click brings it to the front.
template <class Tool>
void MainWindow::open_tool(auto... more) {
  // The window is made as a child of this one, so the list of children serves as the record of
  // what is open. The arguments in more are used only when a window is made.
  auto* tool = findChild<Tool*>();
  if (!tool) {
    tool = new Tool(this, program_, more...);
    connect(tool, &Collector::links_taken, this, &MainWindow::take_links);
    watch_work<Collector>(tool);
    if constexpr (std::is_same_v<Tool, CategoryLinks>) tool->installEventFilter(this);
  }
  // Unlike show(), showNormal() also brings back a window that was minimized.
  tool->showNormal();
  tool->raise();
  tool->activateWindow();
}

// Adds links to the list or replaces it, as the settings say. While a batch runs, its links always stay.
void MainWindow::take_links(const Text& lines, bool in_place_of_the_list) {
  const bool replaces = in_place_of_the_list && batch_.state() == BatchState::idle;
  const Text before = form_->编辑框4->list();
  const Text list = list_with(replaces ? View() : before, lines);
  // An unchanged list is not set again, and an empty result never wipes out what the user has.
  // Neither case brings a message.
  if (list.empty() || list == before) return;
  form_->编辑框4->set_list(list);
  tell_of_waiting_links();
  // If tidy_list leaves nothing of the old text, no links were lost and there is nothing to tell.
  if (!replaces || tidy_list(before).empty()) return;
  tell_of_replaced_list();
  // Ctrl+Z goes to the widget with the focus, so the box needs it for the advice in the message to
  // work.
  form_->编辑框4->setFocus();
}

// A batch works off the list that it began with.
void MainWindow::tell_of_waiting_links() {
  if (batch_.state() != BatchState::idle) remark("下载开始后新加的链接要等下一次下载。");
}

// The promise of Ctrl+Z holds only as long as set_list keeps the undo history of the box.
void MainWindow::tell_of_replaced_list() {
  status("地址框里原来的链接已被替换，按 Ctrl+Z 可以找回。");
}

void MainWindow::connect_menus() {
  const std::pair<QAction*, std::function<void()>> entries[] = {
      {form_->save_links, [this] { save_links_as(); }},
      {form_->log_in_first, [this] { program_.show_browser(""); }},
      {form_->open_site, [this] { open_address("官方网站"); }},
      {form_->open_help, [this] { open_address("官方网站"); }},
      {form_->check_updates, [this] { updates_.check(); }},
      {form_->antivirus_notice, [this] { open_antivirus_notice(); }},
      {form_->make_shortcut, [this] { make_shortcut(); }},
      {form_->quit_program, [this] { quit(); }},
      {form_->advanced_settings, [this] { advanced_settings_asked(); }},
      {form_->watermark_settings, [this] { open_watermark_settings(); }},
      {form_->stitch_pictures, [this] { open_stitch_window(); }},
      {form_->review_settings, [this] { open_review_settings(); }},
      {form_->collect_shop, [this] { open_tool<ShopLinks>(); }},
      {form_->collect_page, [this] { open_tool<PageLinks>(); }},
      {form_->collect_search, [this] { open_tool<SearchLinks>(); }},
      {form_->category_download, [this] { open_tool<CategoryLinks>(); }},
      {form_->check_links, [this] { open_tool<LinkCheck>([this] { return form_->编辑框4->list(); }); }},
      {form_->close_options, [this] { ask_how_to_close(false); }},
      {form_->about, [this] { about(); }},
      {form_->supported_platforms, [this] { show_platforms(); }},
  };
  // The table is gone when this method returns, so each connection keeps its own copy of the
  // function.
  for (const auto& [action, work] : entries)
    connect(action, &QAction::triggered, this, [this, work = work] {
      // Edits still standing in the form are taken first, so that the work and the windows it
      // opens see the current values.
      preferences_.take_edits();
      work();
    });
  // The entry must be the exact object name of a menu action, or nothing gets connected. The
  // handler keeps a reference to the tool, so the table from album_tools() must live as long as
  // this window.
  for (const AlbumTool& tool : album_tools())
    connect(findChild<QAction*>(QStringView(tool.entry).toString()), &QAction::triggered, this,
            [this, &tool] { open_albums(tool); });

  // The group is exclusive, so the state of one action tells the state of both. Its triggered
  // signal comes from the user's choice and not from setChecked, so setting the first state does
  // not count as a change of settings.
  auto* modes = new QActionGroup(this);
  modes->addAction(form_->old_aliexpress_mode);
  modes->addAction(form_->new_aliexpress_mode);
  const bool old = preferences_.store.batch.old_aliexpress_mode;
  (old ? form_->old_aliexpress_mode : form_->new_aliexpress_mode)->setChecked(true);
  connect(modes, &QActionGroup::triggered, this, [this] {
    preferences_.store.batch.old_aliexpress_mode = form_->old_aliexpress_mode->isChecked();
    settings_changed();
  });
  for (const auto& [label, service] : page_links()) {
    label->setTextFormat(Qt::RichText);
    // The href is only there to make the text clickable; linkActivated does the work. The text
    // must begin with "<a", because colour_links in app/skins.cpp finds the labels by that when
    // the look changes.
    label->setText(QStringLiteral("<a href=\"#\">%1</a>").arg(label->text()));
    connect(label, &QLabel::linkActivated, this, [this, service = service] { open_address(service); });
  }
}

// The labels that open the maker's pages. Their addresses are settings; a label without an address is hidden.
std::vector<std::pair<QLabel*, View>> MainWindow::page_links() {
  // The names are string literals, so the views that connect_menus keeps in its handlers stay
  // valid.
  return {{form_->透明标签9, "交流群1"}, {form_->透明标签2, "交流群2"}, {form_->透明标签7, "官方网站"}};
}

void MainWindow::connect_updates() {
  connect(&updates_, &Updates::page_asked, this, [this] {
    Text version = KOLVANE_VERSION;
    // The page gets the version without its dots: a.b.c is sent as abc.
    std::erase(version, '.');
    open_address("下载页面", "?var=" + version);
    quit();
  });
  connect(&updates_, &Updates::program_ready, this, [this](const Path& program) {
    // Set before quit(), so that whatever runs on the way out can already see which program comes
    // next.
    next_program_ = program;
    quit();
  });
  // Comes last, because a signal sent before its handler is connected would be lost.
  updates_.check_at_start();
}

void MainWindow::open_antivirus_notice() {
  auto* notice =
      new AntivirusNotice(this, program_.http, program_.desktop, preferences_, program_.data_folder);
  notice->setAttribute(Qt::WA_DeleteOnClose);
  connect(notice, &QDialog::accepted, this, &MainWindow::settings_changed);
  // open() returns at once and blocks this window until the dialog closes. The answer therefore
  // arrives through accepted, and the dialog deletes itself.
  notice->open();
}

void MainWindow::open_address(View service, View query) {
  const Text address = preferences_.service(service);
  // An unknown service and one without an address both come back empty. The two texts go into one
  // call of arg, so a percent sign in the path is not mistaken for a place to fill in.
  if (address.empty())
    return tell(this, QStringLiteral("Tarnell提醒您："),
                QStringLiteral("还没有设置%1的地址。\n\n请在设置文件的[网址设置]下面加一行“%1=https://……”，"
                               "保存后再点一次。设置文件是：\n%2")
                    .arg(to_qstring(service), path_to_qstring(preferences_.file.path())));
  if (!program_.desktop.open_page(address + Text(query))) message("无法打开网页：" + address);
}

void MainWindow::show_tray_icon() {
  QApplication::setWindowIcon(QIcon(QStringLiteral(":/kolvane.png")));
  // This window's icon falls back to the application's, so that one must be set first.
  tray_.setIcon(windowIcon());
  tray_.setToolTip(windowTitle());
  // The same menu opens on a right click in the window; see contextMenuEvent.
  tray_.setContextMenu(form_->program_menu);
  connect(&tray_, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
    // Trigger is a plain click. The other reasons, such as the one for the context menu, must not
    // show or hide the window.
    if (reason != QSystemTrayIcon::Trigger) return;
    // Qt counts a minimized window as visible, so both questions are needed to bring it back
    // instead of hiding it.
    !isVisible() || isMinimized() ? show_up() : hide();
  });
  tray_.show();  // The icon also comes when the desktop's panel starts after the program.
}

void MainWindow::contextMenuEvent(QContextMenuEvent* event) {
  form_->program_menu->popup(event->globalPos());
}

void MainWindow::dragEnterEvent(QDragEnterEvent* event) {
  // Qt delivers a drop only if the drag was accepted here, which is why dropEvent does not test
  // the data again.
  if (form_->编辑框4->takes(event->mimeData())) event->acceptProposedAction();
}

void MainWindow::dropEvent(QDropEvent* event) {
  form_->编辑框4->take(event->mimeData());
}

void MainWindow::save_links_as() {
  const Text list = form_->编辑框4->list();
  // Blanks and line breaks alone count as no links. Otherwise the list is copied into the handler,
  // so the file gets the links as they stood when the user asked.
  if (list.find_first_not_of(" \r\n") == Text::npos) return message("当前没有网址呢？！");
  choose_new_file(this, {.title = form_->save_links->text(), .filter = QStringLiteral("TXT文档 (*.txt)")},
                  QStringLiteral(".txt"), [this, list](const Path& file) {
                    const bool saved = SavedList(file).save(list);
                    message(saved ? "保存成功！" : "保存失败，请检查磁盘空间和文件夹权限！");
                  });
}

// Titles of one's own need the option that shows titles. Ticking that option asks whether to open the window.
void MainWindow::advanced_settings_asked() {
  if (form_->选择框7->isChecked()) return open_advanced_settings();
  // The box is unticked here, so this is a real change and sends the signal that brings the
  // question.
  form_->选择框7->setChecked(true);
}

void MainWindow::open_advanced_settings() {
  // Repeated here so that the window starts from current values even when it is not opened through
  // the menu.
  preferences_.take_edits();
  auto* window = new AdvancedSettings(this, preferences_.store);
  window->setAttribute(Qt::WA_DeleteOnClose);
  connect(window, &QDialog::accepted, this, [this] {
    settings_changed();
    if (save_settings()) tell(this, QStringLiteral("恭喜您："), QStringLiteral("保存设置成功！"));
  });
  // The window itself is the context, so the connection ends with it and the captured pointer
  // cannot outlive it.
  connect(window, &AdvancedSettings::history_asked, window, [this, window] {
    const std::optional<Bytes> history = read_file(program_.data_folder / to_path("历史下图.txt"));
    if (!history)
      return tell(window, QStringLiteral("Tarnell提醒您："), QStringLiteral("暂无历史下图记录可查询的！"));
    show_text(window, QStringLiteral("历史下图"), to_qstring(text_from_file(*history)));
  });
  window->open();
}

// Opens the window only once: a second one would save old values over those that the first one has changed.
void MainWindow::open_review_settings() {
  // ReviewSettings has no Q_OBJECT of its own, so a search by type would match any dialog. The
  // object name that setupUi gives it tells it apart, and must stay the same as the form's.
  auto* window = findChild<QDialog*>(QStringLiteral("ReviewSettingsForm"));
  if (!window) {
    window = new ReviewSettings(this, preferences_.store);
    // A closed window is deleted, so the next one copies the settings afresh.
    window->setAttribute(Qt::WA_DeleteOnClose);
    connect(window, &QDialog::accepted, this, &MainWindow::settings_changed);
  }
  window->show();
  window->raise();
  window->activateWindow();
}

void MainWindow::open_watermark_settings() {
  auto* window = new WatermarkWindow(this, preferences_.file);
  window->setAttribute(Qt::WA_DeleteOnClose);
  connect(window, &QDialog::accepted, this, &MainWindow::settings_changed);
  window->open();
}

// The stitch window stands beside this one, so it has no parent.
void MainWindow::open_stitch_window() {
  // Relies on stitch_window_ reading as null once the window has deleted itself on closing.
  if (!stitch_window_) {
    auto* window = new StitchWindow(preferences_.file, program_.desktop, preferences_.options.save_folder);
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->installEventFilter(this);
    watch_work(window);
    // This connection is direct and runs while the window is being destroyed; the queued
    // work_ended follows later.
    connect(window, &QObject::destroyed, this, &MainWindow::settings_changed);
    stitch_window_ = window;
  }
  stitch_window_->show();
  stitch_window_->raise();
  stitch_window_->activateWindow();
}

// Each site has only one window: two would write the same files.
void MainWindow::open_albums(const AlbumTool& tool) {
  preferences_.take_edits();
  const QString name = QStringView(tool.entry).toString();
  // The menu action has the same object name, so the type in the search matters. Links from the
  // list are offered only to a newly made window, not to one that is already open.
  auto* window = findChild<AlbumWindow*>(name);
  if (!window) {
    window = new AlbumWindow(this, program_, batch_.folders(), tool.site, tool.form);
    window->setObjectName(name);
    watch_work(window);
    connect(window, &AlbumWindow::takes_copied_links, this, [this] { form_->选择框19->setChecked(false); });
    // Goes through the menu action, so the form's edits are taken before the watermark window
    // opens.
    connect(window, &AlbumWindow::watermark_settings_asked, form_->watermark_settings, &QAction::trigger);
    // The batch refuses the links of Yupoo's albums, so the window for Yupoo begins with the first one in the
    // list.
    if (name == form_->yupoo_albums->objectName())
      for (const Text& line : lines(form_->编辑框4->list()))
        if (job_for(line, false).route.album) window->offer(line);
  }
  window->show();
  window->raise();
  window->activateWindow();
}

void MainWindow::make_shortcut() {
  const Path icon = program_.data_folder / "kolvane.png";
  // A shortcut needs a real file, not a resource inside the program. copy() does not overwrite, so
  // on later calls it fails and the existing icon is used.
  QFile::copy(QStringLiteral(":/kolvane.png"), path_to_qstring(icon));
  const bool made = make_shortcuts("Kolvane", "KolvaneV" KOLVANE_VERSION "正式版", icon);
  tell(this, QStringLiteral("Tarnell提醒您："),
       made ? QStringLiteral("发送桌面快捷方式成功！程序菜单里也有。")
            : QStringLiteral("发送桌面快捷方式失败！部分防毒软件会误报，请添加信任区后再重试！"));
}

void MainWindow::show_platforms() {
  Text list;
  int number = 0;
  // Numbers count from 1, so the third route's line begins with "3、". Each line ends with a break,
  // and trimmed() removes the last one.
  for (const Route& route : routes())
    list += std::to_string(++number) + "、" + route.platform +
            (route.album ? "（请用又拍相册下图功能）\n" : "\n");
  show_text(this, QStringLiteral("【Kolvane】暂时支持下图的平台"), to_qstring(list).trimmed());
}

void MainWindow::about() {
  tell(this, QStringLiteral("关于Kolvane"),
       QStringLiteral(
           "《Kolvane》把网店商品的图片、视频和详情页批量下载到本地电脑上并分类保存，也可以下载整本相册。"
           "\n\n当前版本 V" KOLVANE_VERSION));
}
