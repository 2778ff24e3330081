#pragma once
// The window of an album site. Its form tells what each control does, by the properties that
// docs/new-album-site.md lists.
#include <QDialog>
#include <QTimer>
#include <thread>

#include "albums/common/album.h"
#include "app/batch/link_list.h"
#include "app/common/program.h"

class QAbstractButton;
class QDateEdit;
class QPlainTextEdit;
class QTreeWidget;
class QTreeWidgetItem;

class AlbumWindow : public QDialog, private AlbumHost {
  Q_OBJECT
 public:
  AlbumWindow(QWidget* parent, const Program&, FolderBook&, const AlbumSite&, void (*form)(QDialog*));
  ~AlbumWindow() override;
  bool is_working() const { return pressed_; }
  void offer(View address);  // Puts the address into the address box if that is empty.

 signals:
  void takes_copied_links();  // This window takes copied links now, so no other one does.
  void watermark_settings_asked();
  void work_ended();

 protected:
  void showEvent(QShowEvent*) override;
  void closeEvent(QCloseEvent*) override;
  void reject() override;  // Escape closes the window only when nothing would be lost.
  bool eventFilter(QObject*, QEvent*) override;

 private:
  Settings settings() override { return settings_; }
  void status(const Text&) override;
  void counter(const Text&) override;
  void progress(int position) override;
  void overall(int position) override;
  void pages(int position) override;
  void add_row(const Album&, const Bytes& cover) override;
  void change_row(int row, const Text& column, const Text&) override;
  void clear_rows() override;
  void change_option(const Text& option, const Text&) override;
  void log(const Text& line) override;
  void message(const Text&) override;
  void open_page(const Text& address) override;
  void show_browser(const Text& address) override;
  void post(std::function<void()>);
  void show_text(const char* where, const Text&);
  void show_bar(const char* what, int position);

  void connect_buttons();
  void connect_boxes();
  void connect_list();
  std::function<void()> work_of(QObject* control);
  // Asks the question that the form gives the button, if any, then starts.
  void ask(AlbumWork, QWidget* pressed);
  void start(AlbumWork, QWidget* pressed, const Text& answer = {});
  void stop();
  void ended();
  void show_work();
  AlbumOrder order() const;

  void keep_at_today(QDateEdit*);
  void renew_dates();
  void keep_in(const Path& file, QPlainTextEdit*);
  void take_copied_link(QAbstractButton* box);
  void take_page_number(View address, View mark);
  Text with_own_host(Text address) const;

  int column(View name) const;  // -1: the list has no such column.
  void insert_row(const Album&, const QImage& cover);
  void tick_all();
  void show_row_menu(const QPoint&);
  Text field(const char* name) const;  // A column of the selected row.
  void invert_selection();
  void export_rows();
  void write_table(const Path& file);

  const Program program_;
  FolderBook& folders_;
  const AlbumSite& site_;
  QTreeWidget* list_;
  QSize cover_size_{1, 1};  // The worker scales the covers down to this size.
  std::vector<Text> columns_;
  std::vector<Album> albums_;  // The albums in the list, row by row.
  Settings settings_;          // The settings, like the order, are those from when the work began.
  AlbumOrder order_;
  int taken_page_ = 1;             // The page that the latest address named.
  std::set<QDateEdit*> at_today_;  // The dates that are today's because nobody has chosen another.
  QWidget* pressed_ = nullptr;     // The control that started the work; null: no work runs.
  std::shared_ptr<void> awake_;    // Held while work runs.
  bool stopping_ = false;
  std::jthread worker_;  // The last member, so that the worker ends before the things that it uses.
};
