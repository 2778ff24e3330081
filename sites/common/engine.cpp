// One run of one link: the order of the steps.
#include "sites/common/silent_hosts.h"
#include "sites/common/work.h"
#include "toolkit/links.h"
#include "toolkit/records.h"

namespace {

bool show_page(Item& item) {
  Work& work = item.work();
  const BrowserPage shown = item.browser(work.site.page.browser(item));
  work.outcome.page_found = shown.end == BrowserPage::End::ready;
  item.page = shown.source;  // nothing when the user gave up: what came before was no page of an item
  if (work.outcome.page_found) item.page_address = shown.address;
  return work.outcome.page_found;
}

void fetch_page(Item& item) {
  Work& work = item.work();
  const PageFetch& fetch = work.site.page;
  const Request request = fetch.request ? fetch.request(item) : Request{.url = item.link};
  item.page_address = request.url;
  const auto holds = [&](const Text& marker) {
    return !item.page.empty() && (marker.empty() || contains(item.page, marker));
  };
  if (fetch.browser_first && show_page(item)) return;
  const auto latest = latest_try();
  for (int i = 0; i < fetch.tries && !request.url.empty() && Clock::now() < latest && !item.stop_asked();
       ++i) {
    const Answer answer = item.send(request);
    if (!answer.url.empty()) item.page_address = answer.url;
    // An error page may hold the shop's name, too.
    item.page = answer.ok() ? page_bytes_to_text(answer.body, answer.type) : Text{};
    work.outcome.page_found = holds(fetch.marker);
    if (work.outcome.page_found) return;
    work.wait(fetch.pause + (i == 0 ? fetch.first_pause : std::chrono::milliseconds{}));
  }
  work.outcome.page_found = !fetch.will_do.empty() && holds(fetch.will_do);
  if (work.outcome.page_found || !fetch.browser || fetch.browser_first || item.stop_asked()) return;
  show_page(item);
}

void read_page(Item& item) {
  Work& work = item.work();
  if (work.site.read_page) work.site.read_page(item);
  if (item.record_title.empty()) item.record_title = item.title;
  item.title = title_to_file_name(title_to_file_name(item.title));
}

void write_shortcut(Item& item) {
  Work& work = item.work();
  if (!work.settings.store.records.xx9) return;
  const Text name = title_to_file_name(work.site.shortcut_name ? work.site.shortcut_name(item) : item.title);
  const Path file =
      item.place(item.folder(), (name.empty() ? name_without_title(work.names) : name) + ".url");
  if (!write_internet_shortcut(file, http_form(item.link))) work.outcome.try_again = true;
}

struct KindStep {
  Kind kind;
  bool Options::*wanted;
  View status, video_status, video_ending;
  std::vector<Video> (*videos)(Item&);
  std::vector<RemotePicture> (*pictures)(Item&);
};

void save_videos(Item& item, const KindStep& step) {
  Work& work = item.work();
  if (!step.videos || !work.settings.options.videos) return;
  for (const Video& video : step.videos(item)) {
    if (video.url.empty() || !work.going()) continue;
    item.counter(step.video_status);
    const Text name = video.name.empty() ? item.title + Text(step.video_ending) : video.name;
    item.save(video.url, item.place(item.folder(step.kind), name + ".mp4"));
  }
}

void save_kind(Item& item, const KindStep& step) {
  Work& work = item.work();
  const bool describe = step.kind == Kind::description && work.site.description;
  if (!step.videos && !step.pictures && !describe) return;
  const bool wanted = work.run.host.settings().options.*step.wanted;
  // The usual kinds are named even where they are left out.
  const bool usual = step.kind == Kind::main || step.kind == Kind::sku || step.kind == Kind::description;
  if (wanted || usual) work.begin_step(step.status);
  if (!wanted || !work.going()) return;
  item.folder(step.kind);  // there even when nothing comes
  save_videos(item, step);
  if (describe) save_description(item);
  if (!step.pictures) return;
  std::vector<RemotePicture> list = step.pictures(item);
  if (step.kind == Kind::other && !work.site.other.plain)
    std::erase_if(list,
                  [&](const RemotePicture& picture) { return is_unwanted(work.settings, picture.url); });
  item.save_pictures(step.kind, list);
}

// Every item has pictures. A page that names none is a login or a check that bears the shop's name.
bool is_no_item(Item& item) {
  const Work& work = item.work();
  const Site& site = work.site;
  const Options& wishes = work.settings.options;
  const bool asked =
      (wishes.main_pictures && site.main_pictures) || (wishes.description_pictures && site.description);
  if (!asked || !work.saved.empty() || !work.local_description.empty() || work.run.stop.stop_requested())
    return false;
  // Who wants only descriptions meets items without one.
  return !site.main_pictures || site.main_pictures(item).empty();
}

void run_steps(Item& item) {
  Work& work = item.work();
  const Site& site = work.site;
  work.begin_step("正在下载，请稍等……");
  work.advance(1);
  if (site.prepare) site.prepare(item);
  work.advance(1);
  fetch_page(item);
  if (item.page.empty()) return;
  read_page(item);
  if (!work.going()) return;

  open_folder(item);
  if (!work.going()) return;
  const KindStep steps[] = {
      {Kind::main, &Options::main_pictures, "正在下载主图，请稍等……", "正在下载主图视频…", "A",
       site.main_videos, site.main_pictures},
      {Kind::sku, &Options::sku_pictures, "正在下载属性图，请稍等……", "", "", nullptr, site.sku_pictures},
      {Kind::mobile, &Options::mobile_description, "正在下载手机详情页……", "正在下载手机详情视频…", "C",
       site.mobile_videos, site.mobile_pictures},
      {Kind::description, &Options::description_pictures, "正在下载描述页，请稍等……", "正在下载描述视频…",
       "B", site.description_videos, nullptr},
      {Kind::other, &Options::other_pictures, "正在下载其他图中，请稍等……", "", "", nullptr,
       site.other_pictures},
  };
  for (const KindStep& step : steps) save_kind(item, step);
  save_reviews(item);
  if (is_no_item(item)) {
    work.not_found = "没有找到商品图片，链接已保留！";
    return item.give_up();
  }
  if (site.extra && work.going()) site.extra(item);
  write_shortcut(item);
  write_records(item);
}

// A link that led nowhere leaves no empty folders.
void remove_if_empty(const Path& folder) {
  std::error_code ignored;
  for (const auto& entry : std::filesystem::directory_iterator(folder, ignored))
    if (entry.is_directory(ignored)) std::filesystem::remove(entry, ignored);
  std::filesystem::remove(folder, ignored);
}

// What the user must know about this link; "" when all is well.
Text last_word(const Work& work) {
  const Outcome& outcome = work.outcome;
  if (outcome.disk_full) return "磁盘空间不足，无法继续保存！";
  if (work.folder_refused) return "文件夹无法创建，请更换保存位置！";
  if (work.run.stop.stop_requested()) return {};
  if (!outcome.page_found) return Text(work.not_found);
  if (outcome.failed > 0) return "有" + std::to_string(outcome.failed) + "个文件下载失败！";
  return outcome.try_again ? "部分内容下载失败，链接已保留！" : "";
}

}  // namespace

Outcome run_worker(const Site& site, const ItemRun& given, void (*steps)(Item&)) {
  WithoutSilentHosts http(given.http);
  const ItemRun run{given.batch, given.host, http, given.pages, given.folders, given.tables, given.stop};
  Work work{site, run};
  try {
    Item item(work);
    steps(item);
  } catch (const std::exception&) {
    work.outcome.try_again = true;
  }
  if (work.given_up) work.outcome.page_found = false;
  work.earlier.write();
  if (!work.outcome.page_found && !work.beside_others && !work.folder.empty()) remove_if_empty(work.folder);
  if (const Text word = last_word(work); !word.empty()) work.status(word);
  run.host.progress(100);
  return work.outcome;
}

Outcome run_item(const Site& site, const ItemRun& run) {
  return run_worker(site, run, run_steps);
}
