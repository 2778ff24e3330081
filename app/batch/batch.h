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
#include "visit/helpful_user.h"
#include "visit/network.h"

enum class BatchState { idle, running, stopping };  // 按钮2: 立即下载, 停止, 正在停止中……

struct AfterBatch {
  bool close_program = false;  // 选择框14
  bool power_off = false;      // 选择框15; wins when both are ticked
};

// What the batch shows and asks. Only called on the window's thread.
class BatchWindow {
 public:
  virtual ~BatchWindow() = default;
  virtual void state(BatchState) = 0;         // the link box is locked unless idle
  virtual void status(const Text&) = 0;       // 标签1
  virtual void remark(const Text&) = 0;       // behind the status, until the next batch starts
  virtual void counter(const Text&) = 0;      // 透明标签4
  virtual void progress(int position) = 0;    // 进度条1, 0 to 100
  virtual void message(const Text&) = 0;      // a box with OK; the batch doesn't wait for it
  virtual void list(const Text&) = 0;         // tidied, or without known links: an undoable edit
  virtual void remove_line(const Text&) = 0;  // of a finished link
  virtual void mark_lines(const std::vector<Text>& failed) = 0;
  virtual AfterBatch after_batch() = 0;  // asked when the list is done
  virtual void quit() = 0;               // as 关闭程序
};

// The event loop of the window's thread.
class EventLoop {
 public:
  virtual ~EventLoop() = default;
  virtual void post(std::function<void()>) = 0;  // from any thread; runs soon, in the order of posting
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
    Path data_folder;  // the history, and which folder belongs to which link
  };
  explicit Batch(World);
  ~Batch();  // waits for the running item; see finish

  void use(Settings);            // at first, and whenever the user changed something
  void start(const Text& list);  // refuses with a message when there is nothing to do or nowhere to write
  void stop();                   // takes effect between two files
  // Before the program ends: stops, and waits for the running item. False: it is still at work.
  bool finish(std::chrono::milliseconds most);

  BatchState state() const { return state_; }
  FolderBook& folders() { return folders_; }  // the program's one book

 private:
  class Host;
  struct Plan;

  using Then = std::function<void()>;

  void in_turn(std::function<void()> task);  // on a thread of its own, after what it does already
  // The same for the next step of the batch. What it returns is done on the window's thread.
  void work(std::function<Then()> task);

  void begin(const Plan&, const Settings&);
  void go_on(int pause);
  void next_line();
  void begin_subfolder(const Text& name);
  void begin_link(const Text& line);
  void end_of_list();
  void list_ended();
  void end_for_disk(const Text& folder, bool has_failed);
  void end(View how);
  Text failures() const;
  void set_state(BatchState);

  // Called at work.
  Plan plan(const Text& list, const Settings&) const;
  void leave_out_known(Plan&) const;
  Then leave_album(const Text& line);
  Outcome try_item(Text& link, const std::stop_token&);
  bool follow(Text& link, const std::stop_token&);
  Then item_ended(const Outcome&, const Text& line, const Text& link, bool stopped);
  bool is_known(const Text& link) const;
  void remember(const std::vector<Text>& links);
  void note_problem(View problem);

  World world_;
  std::shared_ptr<Host> host_;  // what is posted is dropped once this is gone
  Network network_;
  History history_;
  FolderBook folders_;
  std::unique_ptr<BatchTables> tables_;
  std::map<const Route*, HelpfulUser> users_;  // whoever doesn't sign in to a shop is not asked for each link
  BatchState state_ = BatchState::idle;
  int pause_ = 0;         // number of the latest one: an older one no longer counts
  bool at_work_ = false;  // what follows belongs to the worker now, else to the window's thread
  BatchRunState run_;
  std::unordered_set<Text> known_items_;  // by their names, where the user wants none of them twice
  int known_ = 0;                         // links that were left out for it
  std::vector<Text> failed_;              // lines of the list
  int with_gaps_ = 0;                     // finished links that lack files
  int left_undone_ = 0;                   // pictures without the marks or the width that the user wants
  Path problems_;                         // the table that tells what went wrong …
  Text problems_table_;                   // … and its name, which may have a number
  Text latest_problem_;
  std::vector<Text> albums_;
  std::stop_source stop_;
  std::future<void> worker_;  // the last member: nothing that it uses goes before it
};
