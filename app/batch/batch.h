#pragma once
// Works off the link list: one link at a time on a thread of its own, the next one when it has ended.
// Everything here is called on the thread that the window lives on.
#include <functional>
#include <future>
#include <map>
#include <memory>

#include "app/batch/history.h"
#include "platform/desktop.h"
#include "sites/routes.h"
#include "visit/disk_check.h"
#include "visit/helpful_user.h"
#include "visit/network.h"

enum class BatchState { idle, running, stopping };  // 按钮2: 立即下载, 停止, 正在停止中……

struct AfterBatch {
  bool close_program = false;  // 选择框14
  bool power_off = false;      // 选择框15. It wins when both are ticked.
};

// What the batch shows in its window and asks it. Called only on the window's thread.
class BatchWindow {
 public:
  virtual ~BatchWindow() = default;
  virtual void state(BatchState) = 0;       // The link box is locked unless the batch is idle.
  virtual void status(const Text&) = 0;     // 标签1
  virtual void remark(const Text&) = 0;     // It stands behind the status until the next batch starts.
  virtual void counter(const Text&) = 0;    // 透明标签4
  virtual void progress(int position) = 0;  // 进度条1, 0 to 100
  virtual void message(const Text&) = 0;    // A box with OK. The batch doesn't wait for it.
  // The batch has tidied the list that it began with, and left out known links. The user can undo this edit.
  virtual void list(const Text& tidied, const Text& without_known) = 0;
  virtual void remove_line(const Text&) = 0;  // The link on this line is finished.
  virtual void mark_lines(const std::vector<Text>& failed) = 0;
  // Asked when the list is done. A window where other work goes on wants nothing yet, and calls `close_down`
  // later.
  virtual AfterBatch after_batch() = 0;
  virtual void quit() = 0;  // Closes the program, as 关闭程序 does.
};

// The event loop of the window's thread.
class EventLoop {
 public:
  virtual ~EventLoop() = default;
  // May be called on any thread. The tasks run soon, in the order of posting.
  virtual void post(std::function<void()>) = 0;
  virtual void after(std::chrono::milliseconds, std::function<void()>) = 0;
};

class Batch {
 public:
  struct World {
    BatchWindow& window;
    EventLoop& loop;
    Http& http;
    Pages& pages;
    Desktop& desktop;
    Path data_folder;  // Holds the history, and which folder belongs to which link.
  };
  explicit Batch(World);
  ~Batch();  // Waits for the running item; `finish` waits only for a time.

  void use(Settings);            // Called at first, and whenever the user has changed a setting.
  void start(const Text& list);  // A message tells when there is nothing to do or nowhere to write.
  void stop();                   // Takes effect between two files.
  void close_down();             // Closes the program or the computer, as the window wishes.
  // Called before the program ends: stops the batch, and waits for the running item. Returns false when that
  // is still at work.
  bool finish(std::chrono::milliseconds most);

  BatchState state() const { return state_; }
  FolderBook& folders() { return folders_; }  // The program has only this one.

 private:
  class Host;
  struct Plan;

  using Then = std::function<void()>;

  // Runs the task on a thread of its own, after the tasks before it.
  void in_turn(std::function<void()> task);
  // Runs the next step of the batch in the same way. What the task returns is then called on the window's
  // thread.
  void work(std::function<Then()> task);

  void begin(const Plan&, const Settings&);
  void go_on(int pause);
  void next_line();
  void leave_line();  // Its work has thrown. When the list is done, the batch ends.
  void begin_subfolder(const Text& name);
  void begin_link(const Text& line);
  void end_of_list();
  void list_ended();
  void hear_from_disk();
  void end_early(const Path& full_disk = {});
  void end(View how);
  Text failures() const;
  void set_state(BatchState);

  // These run on the worker's thread.
  Plan plan(const Text& list, const Settings&) const;
  void leave_out_known(Plan&) const;
  Then leave_album(const Text& line);
  Outcome try_item(Text& link, const std::stop_token&);
  HelpfulUser& user_of(const Job&);
  bool follow(Text& link, const std::stop_token&);
  Then item_ended(const Outcome&, const Text& line, const Text& link, bool stopped);
  void await_disk(Outcome, const Text& line, const Text& link, bool known);
  bool is_known(const Text& link) const;
  void note_problem(View problem);

  World world_;
  std::shared_ptr<Host> host_;  // What is posted to the window is dropped once the host is gone.
  Network network_;
  History history_;
  FolderBook folders_;
  std::shared_ptr<BatchTables> tables_;
  std::shared_ptr<DiskCheck> disk_;  // The links that have ended are here until the disk has their files.
  std::vector<Text> lost_;           // The lines of links whose files the disk has lost.
  std::vector<Text> saved_;          // Links that the disk has, and the history doesn't yet.
  // One for each shop: a user who doesn't sign in there is not asked again for each link.
  std::map<const Route*, HelpfulUser> users_;
  std::shared_ptr<KnownSites> sites_;
  BatchState state_ = BatchState::idle;
  std::shared_ptr<void> awake_;  // Held until the batch is idle again.
  int pause_ = 0;                // The number of the latest pause. An older pause no longer counts.
  bool at_work_ = false;         // The worker has the fields below now; else the window's thread has them.
  std::vector<Text> lines_;      // The batch works off these lines …
  Text link_count_;              // … and so many of them are links.
  BatchRunState run_;
  // The names of items that the user has already, when he wants none of them twice.
  std::unordered_set<Text> known_items_;
  int known_ = 0;             // Links that were left out because their items are known.
  std::vector<Text> failed_;  // The lines of links that failed.
  int with_gaps_ = 0;         // Finished links that lack something.
  int left_undone_ = 0;       // Pictures without the marks or the width that the user wants.
  Path problems_;             // The table that tells what went wrong …
  Text problems_table_;       // … and its name, which may have a number.
  Text latest_problem_;
  std::vector<Text> albums_;
  std::stop_source stop_;
  std::future<void> worker_;  // The last member, so that the worker ends before the things that it uses.
};
