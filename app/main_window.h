#pragma once
// The main window: the link list, what to save of each item, and the button that starts the batch.
#include <QMainWindow>
#include <QPointer>
#include <QSystemTrayIcon>
#include <QThreadPool>
#include <QTimer>

#include "app/batch/batch.h"
#include "app/batch/link_list.h"
#include "app/common/program.h"
#include "app/updates.h"

class QAbstractButton;
class QLabel;
class StitchWindow;
struct AlbumTool;
namespace Ui {
class MainForm;
}

class MainWindow : public QMainWindow, private BatchWindow, private EventLoop {
  Q_OBJECT
 public:
  explicit MainWindow(const Program&);
  ~MainWindow() override;
  void wait_for_user(bool now);  // Tells whether a window of the built-in browser waits for the user.
  void show_up();                // Brings the window in front of all others, also when it was hidden.
  void quit() override;          // Asks first when links would be lost.
  void save();                   // The list and the settings, as they are now.
  void end();                    // Saves them, and stops the batch.
  // Called after the event loop. Returns false when the running item didn't end in time.
  bool finish();
  const Path& next_program() const { return next_program_; }  // A newer version, which is started at the end.

 protected:
  void closeEvent(QCloseEvent*) override;
  void hideEvent(QHideEvent*) override;
  void showEvent(QShowEvent*) override;
  bool eventFilter(QObject* tool, QEvent*) override;
  void contextMenuEvent(QContextMenuEvent*) override;
  void dragEnterEvent(QDragEnterEvent*) override;
  void dropEvent(QDropEvent*) override;

 private:
  void state(BatchState) override;
  void status(const Text&) override;
  void remark(const Text&) override;
  void counter(const Text&) override;
  void progress(int position) override;
  void message(const Text&) override;
  void list(const Text& tidied, const Text& without_known) override;
  void remove_line(const Text&) override;
  void mark_lines(const std::vector<Text>&) override;
  AfterBatch after_batch() override;
  void post(std::function<void()>) override;
  void after(std::chrono::milliseconds, std::function<void()>) override;

  void restore();
  void show_options();
  void look_for_save_folder();
  void arrange();
  void restore_size();
  void store_size();
  void connect_options();
  void connect_list();
  void connect_tools();
  void connect_menus();
  void show_tray_icon();
  void come_back(QWidget& in_front);
  std::vector<std::pair<QLabel*, View>> page_links();

  std::vector<std::pair<QAbstractButton*, bool*>> option_boxes();
  void box_toggled(QAbstractButton*);
  void couple(const QAbstractButton* changed);
  void read_options();
  void settings_changed();
  bool save_settings();
  void tell_whether_saved(bool saved, View what, const Path& folder);
  void show_pause();
  Text absence() const;  // Tells that the disk of the save folder isn't there.

  void start_or_stop();
  void tidy_links();
  Text repeats() const;  // Tells how many repeated links were removed.
  void empty_list_asked();
  void take_copied_links();
  void withdraw(View remark);  // Takes back a remark that is no longer true.
  void show_status();
  void save_list();
  void save_links_as();

  bool is_working() const;
  template <class Tool>
  void watch_work(const Tool*);
  void work_ended();
  void expect_end(bool now);
  void close_later();
  void ask_how_to_close(bool closing);
  void advanced_settings_asked();
  void open_advanced_settings();
  void open_review_settings();
  void open_stitch_window();
  void open_watermark_settings();
  template <class Tool>
  void open_tool(auto... more);
  void take_links(const Text& lines, bool in_place_of_the_list);
  void tell_of_waiting_links();
  void tell_of_replaced_list();
  void open_antivirus_notice();
  void open_albums(const AlbumTool&);
  void open_address(View service, View query = {});
  void connect_updates();
  void make_shortcut();
  void show_platforms();
  void about();

  std::unique_ptr<Ui::MainForm> form_;
  Program program_;
  Preferences& preferences_;
  SavedList saved_list_;
  QThreadPool list_writer_;  // It has one thread, so the latest list is written last.
  QThreadPool disk_reader_;
  QTimer list_timer_, settings_timer_;
  QString status_;
  QStringList remarks_;
  int repeated_ = 0;  // Repeated links that were removed since the latest batch started.
  QSystemTrayIcon tray_;
  Batch batch_;
  Updates updates_;
  QPointer<StitchWindow> stitch_window_;
  Path next_program_;
  QSize all_options_;  // The room that the options need side by side.
  bool small_ = false;
  // How the window stood before it was hidden, and which control had the keyboard.
  QRect place_;
  Qt::WindowStates state_;
  QPointer<QWidget> focused_;
  bool left_with_tool_ = false;  // It was hidden because a tool was minimized.
  // A batch is done, or the user has closed the window: what is ticked happens once nothing is at work.
  bool end_is_due_ = false;
  bool quitting_ = false;
};
