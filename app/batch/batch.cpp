#include "app/batch/batch.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "app/batch/link_list.h"
#include "platform/memory.h"
#include "toolkit/clock.h"
#include "toolkit/item_links.h"
#include "toolkit/links.h"
#include "toolkit/marks.h"
#include "toolkit/names.h"
#include "toolkit/records.h"
#include "visit/shared_links.h"

namespace {

constexpr View welcome = "欢迎使用\r\n\r\nKolvane", problems_head = "文件夹\t网址\t问题";

bool wants_pictures(const Options& o) {
  return o.main_pictures || o.description_pictures || o.other_pictures || o.sku_pictures ||
         o.review_pictures || o.mobile_description;
}

// Names each kind of missing thing once, with how many there are.
Text lacking(const std::vector<Text>& things) {
  Text text;
  for (auto thing = things.begin(); thing != things.end(); ++thing) {
    if (std::find(things.begin(), thing, *thing) != thing) continue;
    const auto count = std::count(thing, things.end(), *thing);
    text +=
        (text.empty() ? "缺少：" : "、") + *thing + (count > 1 ? "（" + std::to_string(count) + "个）" : "");
  }
  return text;
}

// A plainer name, for a file system that refuses the name as it is.
Text plainest_name(View name) {
  Text plain(name);
  std::erase_if(plain, [](unsigned char c) { return c < '0' || (c > 'z' && c < 0x80); });
  return title_to_file_name(plain);
}

}  // namespace

// What a batch has to do, and where.
struct Batch::Plan {
  Text problem{};  // Why the batch can't start.
  Text list{};     // "": all links are known.
  std::unordered_set<Text> known_items{};
  int known = 0;  // How many links were left out because they are known.
  Text subfolder{};
  std::shared_ptr<const HeldDisk> disk{};  // The save folder's, from before anything is saved.
};

// Brings what a worker shows to the window, in the order in which it was shown.
class Batch::Host : public VisitHost, public std::enable_shared_from_this<Host> {
 public:
  explicit Host(const World& world) : window_(world.window), loop_(world.loop) {}

  void use(Settings settings) {
    const std::lock_guard lock(mutex_);
    settings_ = std::move(settings);
  }
  Settings settings() override {
    const std::lock_guard lock(mutex_);
    return settings_;
  }
  void use_number(Text number) {
    const std::lock_guard lock(mutex_);
    number_ = std::move(number);
  }
  // How far the batch is, as in "（3/12）". It stands in front of what is told about the link.
  Text number() {
    const std::lock_guard lock(mutex_);
    return number_;
  }
  void status(const Text& text) override { tell(number() + text); }
  void tell(const Text& text) {  // The same without the link's number.
    const std::lock_guard lock(mutex_);
    told_ = text;
    post([this, text] { window_.status(text); });
  }
  Text told() {  // The latest status. An item that failed has said there why.
    const std::lock_guard lock(mutex_);
    return told_;
  }
  void counter(const Text& text) override {
    post([this, text] { window_.counter(text); });
  }
  void progress(int position) override {
    post([this, position] { window_.progress(position); });
  }

  std::function<void()> while_here(std::function<void()> work) {
    return [here = weak_from_this(), work = std::move(work)] {
      if (here.lock()) work();
    };
  }
  void post(std::function<void()> work) { loop_.post(while_here(std::move(work))); }

 private:
  BatchWindow& window_;
  EventLoop& loop_;
  std::mutex mutex_;
  Settings settings_;
  Text number_, told_;
};

Batch::Batch(World world)
    : world_(std::move(world)),
      host_(std::make_shared<Host>(world_)),
      network_(world_.http, world_.pages, *host_),
      history_(world_.data_folder / to_path("历史下图.txt")),
      folders_(world_.data_folder / "folders.txt") {}

Batch::~Batch() {
  stop_.request_stop();
}

void Batch::use(Settings settings) {
  host_->use(std::move(settings));
}

// ---- the two threads

void Batch::in_turn(std::function<void()> task) {
  worker_ = std::async(std::launch::async, [before = std::move(worker_), task = std::move(task)]() mutable {
    before = {};  // This waits for the task before it.
    task();
  });
}

void Batch::work(std::function<Then()> task) {
  at_work_ = true;
  in_turn([this, task = std::move(task)] {
    Then then = [this] { leave_line(); };
    try {
      then = task();
    } catch (...) {  // Nobody would hear of it, and the batch would wait for ever.
    }
    host_->post([this, then] {
      at_work_ = false;
      then();
    });
  });
}

// ---- the way through the list

void Batch::start(const Text& list) {
  if (state_ != BatchState::idle) return;
  const Settings settings = host_->settings();
  const Text pending = tidy_list(list);
  if (!wants_pictures(settings.options))
    return world_.window.message("您还未选择要下载的是主图、细节图、属性图、评论图或其他图片呢！？");
  if (!contains(pending, ".")) return world_.window.message("宝贝链接还未输入！");

  run_ = {};
  host_->use_number({});
  known_ = with_gaps_ = left_undone_ = 0;
  failed_.clear();
  lost_.clear();
  albums_.clear();
  latest_problem_.clear();
  users_.clear();
  sites_ = std::make_shared<KnownSites>();
  stop_ = {};
  set_state(BatchState::running);
  in_turn([=, this, pause = ++pause_] {
    Plan plan{.problem = "准备下载时出错了！"};
    try {
      plan = this->plan(pending, settings);
    } catch (...) {  // Nobody would hear of it, and the batch would wait for ever.
    }
    host_->post([=, this] {
      if (pause != pause_) return;  // The user stopped while a slow disk was asked.
      begin(plan, settings);
      if (state_ == BatchState::running && lines_ != lines(list)) world_.window.list(pending, plan.list);
    });
  });
}

void Batch::leave_out_known(Plan& plan) const {
  plan.known_items = history_.items();
  plan.list = without_links(plan.list, [&](const Text& link) {
    const bool known = plan.known_items.contains(item_name(item_address(link)));
    plan.known += known;
    return known;
  });
  if (plan.known > 0 && std::ranges::all_of(lines(plan.list), is_subfolder_line)) plan.list.clear();
}

Batch::Plan Batch::plan(const Text& list, const Settings& settings) const {
  Plan plan{.list = list};
  const Path& save_folder = settings.options.save_folder;
  const bool can_write = can_write_in(save_folder);
  plan.problem = can_write ? missing_logo(settings.watermark) : "保存位置无法写入，请更换保存位置！";
  if (!plan.problem.empty()) return plan;
  plan.disk = std::make_shared<HeldDisk>(save_folder);
  if (settings.store.batch.skips_history) leave_out_known(plan);
  remove_temporary_files_in(save_folder);
  if (plan.list.empty() || settings.store.batch.no_dated_folder) return plan;
  const auto links = std::ranges::count_if(lines(plan.list), std::not_fn(is_subfolder_line));
  plan.subfolder = time_stamp("%Y%m%d_%H%M%S") + "共下图" + std::to_string(links) + "个地址";
  if (!make_folders(save_folder / to_path(plan.subfolder)))
    plan.problem = "文件夹：《" + plan.subfolder + "》无法创建，请更换保存位置！";
  return plan;
}

void Batch::begin(const Plan& plan, const Settings& settings) {
  if (!plan.problem.empty() || plan.list.empty()) {
    set_state(BatchState::idle);
    return plan.problem.empty()
               ? world_.window.status(
                     "这些链接以前都已下载过了！要再次下载，请在高级设置中关闭历史下载过滤。")
               : world_.window.message(plan.problem);
  }
  known_ = plan.known;
  known_items_ = plan.known_items;
  lines_ = lines(plan.list);
  std::vector<Text> links;
  for (const Text& line : lines_)
    if (!is_subfolder_line(line)) links.push_back(item_address(line));
  network_.begin(links);
  link_count_ = std::to_string(links.size());
  run_.position_width = static_cast<int>(link_count_.size());
  run_.batch_subfolder = plan.subfolder;
  if (plan.subfolder.empty())
    run_.compound_package_suffix = time_stamp("%Y%m%d%H%M%S");
  else
    world_.window.status("文件夹：《" + plan.subfolder + "》已创建成功！");
  problems_ = run_.folder(settings.options.save_folder) / to_path("缺少文件.xls");
  problems_table_.clear();
  tables_ = std::make_shared<BatchTables>();
  disk_ = std::make_shared<DiskCheck>(plan.disk, [this] {
    host_->post([this] {
      hear_from_disk();
      if (!lost_.empty()) stop();
    });
  });
  go_on(settings.options.pause);
}

void Batch::go_on(int pause) {
  if (state_ == BatchState::stopping) return end_early();
  world_.loop.after(std::chrono::milliseconds(std::max(1, pause)),
                    host_->while_here([this, pause = ++pause_] {
                      if (pause == pause_) next_line();
                    }));
}

void Batch::next_line() {
  const auto next = static_cast<std::size_t>(run_.items_done++);
  if (next >= lines_.size()) return end_of_list();
  const Text& line = lines_[next];
  if (const auto name = subfolder_name(line)) {
    begin_subfolder(*name);
  } else {
    begin_link(line);
  }
}

void Batch::leave_line() {
  latest_problem_ = host_->number() + "下载时出错了！";
  const auto line = static_cast<std::size_t>(run_.items_done) - 1;
  if (state_ == BatchState::stopping || line >= lines_.size()) return end_early();
  failed_.push_back(lines_[line]);
  go_on(1);
}

void Batch::begin_subfolder(const Text& name) {
  work([this, name] {
    const Options options = host_->settings().options;
    const Text number = std::to_string(run_.items_done);
    run_.links_started = 0;
    run_.category_marker_name = safe_name(title_to_file_name(name), number);
    if (!make_folders(run_.items_folder(options.save_folder)))
      run_.category_marker_name = safe_name(plainest_name(run_.category_marker_name), number);
    const bool made = make_folders(run_.items_folder(options.save_folder));
    host_->tell("子文件夹：《" + run_.category_marker_name + (made ? "》已创建成功！" : "》无法创建！"));
    return [this, options] { go_on(options.pause); };
  });
}

void Batch::begin_link(const Text& line) {
  ++run_.links_started;
  ++run_.position_number;
  host_->use_number("（" + std::to_string(run_.position_number) + "/" + link_count_ + "）");
  run_.current_link = item_address(line);
  work([this, line, stop = stop_.get_token()] {
    if (job_for(line, false).route.album) return leave_album(line);
    Text link = line;
    const Outcome outcome = try_item(link, stop);
    Then then = item_ended(outcome, line, link, stop.stop_requested());
    if (outcome.disk_full || stop.stop_requested()) disk_->wait(stop);  // No other link follows.
    return then;
  });
}

Batch::Then Batch::leave_album(const Text& line) {
  const Text words = "这是又拍相册，请用又拍相册下图功能";
  host_->status(words);
  note_problem(words);
  albums_.push_back(line);
  return [this] { go_on(1); };
}

Outcome Batch::try_item(Text& link, const std::stop_token& stop) {
  try {
    const BatchBehaviourSettings options = host_->settings().store.batch;
    if (options.frees_memory) release_memory();
    if (!options.keeps_cookies) world_.pages.forget();
    network_.begin_link();
    if (!follow(link, stop)) return {};
    if (is_known(link)) return {.page_found = true};
    const Job job = job_for(link, options.old_aliexpress_mode);
    run_.current_link = job.link;
    HelpfulUser& user = user_of(job);
    const Outcome outcome = job.worker({{*host_, network_, user, stop, sites_}, folders_, *tables_, run_});
    if (!outcome.finished() && !network_.problem().empty()) host_->status(network_.problem());
    return outcome;
  } catch (...) {
    host_->status("下载时出错了！");
    return {};
  }
}

HelpfulUser& Batch::user_of(const Job& job) {
  return users_.try_emplace(&job.route, network_).first->second;
}

// Turns a link that was shared from a phone, or an advert, into the item's own link.
bool Batch::follow(Text& link, const std::stop_token& stop) {
  const Text address = item_address(link);
  if (!is_shared_link(address)) return true;
  host_->status("正在打开分享链接……");
  HelpfulUser& user = user_of(job_for(address, false));
  const SharedLink shared = follow_shared_link({*host_, network_, user, stop, sites_}, address);
  if (shared.problem.empty())
    link = shared.address;
  else
    host_->status(shared.problem);
  return shared.problem.empty();
}

Batch::Then Batch::item_ended(const Outcome& outcome, const Text& line, const Text& link, bool stopped) {
  const Settings settings = host_->settings();
  const bool has_files = outcome.finished() && outcome.failed == 0;
  const bool whole = has_files && outcome.missing.empty(), known = is_known(link);
  const bool failed = !outcome.finished() && !stopped;
  const Path full = outcome.disk_full ? folders_.on_full_disk(settings.options.save_folder) : Path();
  if (outcome.finished() && !known)  // An earlier batch may have told of the line as it stands.
    for (const Text& told : {run_.current_link, item_address(line), line})
      tables_->drop_rows(problems_, problems_head, told);
  // Prices that a page hides are common. They don't cover why another link failed or lacks files.
  if (!whole && !stopped && (!has_files || latest_problem_.empty())) latest_problem_ = host_->told();
  if (failed || (outcome.finished() && !whole)) note_problem(host_->told() + lacking(outcome.missing));
  if (outcome.finished()) await_disk(outcome, line, link, known);
  if (failed) failed_.push_back(line);
  with_gaps_ += outcome.finished() && !whole;
  left_undone_ += outcome.left_undone;
  known_ += known;
  return [=, this, pause = settings.options.pause * outcome.pauses] {
    world_.window.progress(0);
    full.empty() ? go_on(pause) : end_early(full);
  };
}

// The link leaves the list and enters the history when the disk has its files.
void Batch::await_disk(Outcome outcome, const Text& line, const Text& link, bool known) {
  const Settings settings = host_->settings();
  const bool leaves = settings.options.remove_finished_links || known;
  std::vector<Text> news;
  if (settings.store.batch.skips_history)
    for (const Text& address : {item_address(link), item_address(line)})
      if (known_items_.insert(item_name(address)).second) news.push_back(address);
  outcome.files.merge(tables_->files());
  disk_->add(outcome, [=, this](bool has_all) {
    if (!has_all) return lost_.push_back(line);
    if (leaves) world_.window.remove_line(line);
    saved_.insert(saved_.end(), news.begin(), news.end());
  });
}

bool Batch::is_known(const Text& link) const {
  return known_items_.contains(item_name(item_address(link)));
}

// Notes the problem in a table beside the products: links may leave the list, and the program may end with
// the batch.
void Batch::note_problem(View problem) {
  const Text& link = run_.current_link;
  const Path items = run_.items_folder(host_->settings().options.save_folder);
  const Path place = folders_.find_below(items, link).value_or(Path());
  const Text row = table_row({to_text(place.filename()), http_form(link), Text(problem)});
  if (!tables_->add_rows(problems_, problems_head, row))
    latest_problem_ = "“" + to_text(problems_.filename()) + "”无法写入！";
  problems_table_ = to_text(own_table(problems_, problems_head).filename());
}

void Batch::end_of_list() {
  work([this, stop = stop_.get_token()] {
    host_->tell(Text(disk_writes));
    disk_->wait(stop);
    if (!stop.stop_requested()) tables_.reset();  // A table that is replaced waits for the disk, too.
    return [this] { state_ == BatchState::stopping ? end_early() : list_ended(); };
  });
}

void Batch::list_ended() {
  end(failed_.empty() && with_gaps_ == 0 && albums_.empty() ? "全部下载完毕！" : "");
  close_down();
}

void Batch::close_down() {
  const AfterBatch after = world_.window.after_batch();
  if (after.power_off) {
    world_.desktop.power_off([this] { world_.window.remark("电脑没有关闭！"); });
  } else if (after.close_program) {
    world_.window.quit();
  }
}

void Batch::hear_from_disk() {
  if (disk_) disk_->tell();
  if (!saved_.empty()) in_turn([this, links = std::exchange(saved_, {})] { history_.add(links); });
}

void Batch::end_early(const Path& full_disk) {
  hear_from_disk();
  const bool has_failed = !lost_.empty();
  if (!has_failed && full_disk.empty()) return end("已停止下载！");
  const Text folder = to_text(has_failed ? host_->settings().options.save_folder : full_disk);
  end((has_failed ? "磁盘出错（" : "磁盘已满（") + folder + "），已停止下载！");
  world_.window.message(
      (has_failed
           ? "磁盘出错，刚才保存的文件可能已丢失，已停止下载！未完成的链接仍在地址框中。请检查这个文件夹"
             "所在的磁盘，或更换保存位置：\r\n"
           : "磁盘空间不足，已停止下载！未完成的链接仍在地址框中。请清理这个文件夹所在的磁盘：\r\n") +
      folder);
}

void Batch::end(View how) {
  ++pause_;
  in_turn([tables = std::move(tables_), disk = std::move(disk_)]() mutable {
    tables.reset();
    disk.reset();
  });
  const Text skipped = known_ > 0 ? "跳过" + std::to_string(known_) + "个以前下载过的链接。" : Text();
  world_.window.status(host_->number() + Text(how) + failures() + skipped +
                       (latest_problem_.empty() ? "" : "最近的问题：" + latest_problem_));
  lost_.insert(lost_.end(), failed_.begin(), failed_.end());
  world_.window.mark_lines(lost_);
  world_.window.counter(Text(welcome));
  if (!host_->settings().store.batch.silent_end) world_.desktop.play_sound();
  set_state(BatchState::idle);
  if (albums_.empty()) return;
  constexpr std::size_t most_shown = 10;
  Text links;
  for (std::size_t i = 0; i < std::min(albums_.size(), most_shown); ++i) links += albums_[i] + "\r\n";
  if (albums_.size() > most_shown) links += "等" + std::to_string(albums_.size()) + "个链接\r\n";
  world_.window.message(links + "这是又拍相册，请用又拍相册下图功能");
}

Text Batch::failures() const {
  Text text;
  if (!failed_.empty()) text += std::to_string(failed_.size()) + "个链接下载失败，已在地址框中标出。";
  if (with_gaps_ > 0) text += std::to_string(with_gaps_) + "个链接缺少部分文件或信息。";
  if (!text.empty() && !problems_table_.empty())
    text +=
        "原因见文件夹“" + to_text(problems_.parent_path().filename()) + "”里的“" + problems_table_ + "”。";
  if (!albums_.empty()) text += std::to_string(albums_.size()) + "个又拍相册没有下载，请用又拍相册下图功能。";
  if (left_undone_ > 0) text += std::to_string(left_undone_) + "张图片太大或已损坏，没有加水印或缩小。";
  return text;
}

void Batch::set_state(BatchState state) {
  state_ = state;
  if (state == BatchState::running) awake_ = world_.desktop.stay_awake();
  if (state == BatchState::idle) awake_.reset();
  world_.window.state(state);
}

void Batch::stop() {
  if (state_ != BatchState::running) return;
  set_state(BatchState::stopping);
  stop_.request_stop();
  if (at_work_) return;
  if (!disk_) return end_early();
  ++pause_;
  work([this, stop = stop_.get_token()] {
    disk_->wait(stop);
    return [this] { end_early(); };
  });
}

bool Batch::finish(std::chrono::milliseconds most) {
  stop();
  const bool ended = !worker_.valid() || worker_.wait_for(most) == std::future_status::ready;
  if (ended) hear_from_disk();
  return ended;
}
