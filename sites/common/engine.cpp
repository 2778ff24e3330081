// One run of one link: the order of the steps.
#include <algorithm>

#include "sites/common/work.h"
#include "toolkit/html.h"
#include "toolkit/records.h"

namespace {

View why_missing(const Work& work, const Reading& reading, bool is_interface = false) {
  const bool is_gone = reading.refusal == Refusal::gone || reading.answer.gone();
  if (is_gone && work.site.page.is_there) return work.not_found;  // It is no item's page.
  switch (reading.refusal) {
    case Refusal::too_often:
    case Refusal::may_be_check:
      return held_by_limit;
    case Refusal::gone:
      return "商品已下架，链接已保留！";
    case Refusal::hidden:
      return "网站没有显示这个商品，可能已下架，也可能是访问太频繁，链接已保留！";
    case Refusal::none:
      break;
  }
  const Answer& answer = reading.answer;
  if (answer.gone() && !is_interface) return "商品页不存在，可能已下架或链接有误，链接已保留！";
  if (work.kept_out() || answer.refused() || asks_for_login(answer))
    return "这个商店要求登录或验证，链接已保留！";
  return work.not_found;
}

// What the browser shows is judged on the window's thread, while the item's own one waits.
bool shows_item(Work& work, View page, bool is_interface) {
  const PageFetch& fetch = work.site.page;
  if (is_interface && trim(page).starts_with('<')) return false;  // a login or a check
  if (!fetch.marks.empty()) return holds(page, fetch.marks);
  work.page = page;
  return fetch.is_there ? fetch.is_there(work) : !work.site.main_pictures(work).empty();
}

void fetch_page(Work& work) {
  const PageFetch& fetch = work.site.page;
  Request request = fetch.request ? fetch.request(work) : Request{.url = work.link, .is_page = true};
  request.url.is_own = true;  // No page has named it yet.
  const bool is_interface = !request.is_page;
  request.is_page |= fetch.browser != nullptr;
  request.has_own_data = fetch.marks.empty();
  const AnswerTest is_item = [&](View page) { return shows_item(work, page, is_interface); };
  Gate gate;
  if (fetch.browser) gate.show = [&](View) { return fetch.browser(work); };
  if (request.url.empty()) {  // The shop may have found the page in the link itself.
    work.outcome.page_found = is_item(work.page);
    return;
  }
  Reading page = work.Visit::read(request, is_item, gate);
  if (page.text.empty() && fetch.login && page.refusal == Refusal::none) {
    work.browser(fetch.login(work));  // Who closes the window may have signed in all the same.
    page = work.Visit::read(request, is_item, gate);
  }
  if (page.text.empty() && fetch.relay) page.text = work.request_page_via_relay(request.url);
  work.page = std::move(page.text);
  work.outcome.page_found = !work.page.empty();
  if (!page.answer.url.empty()) work.page_address = page.answer.url;
  if (work.page.empty()) work.not_found = why_missing(work, page, is_interface);
  work.look_whether_whole(page);
}

void read_page(Work& work) {
  if (work.site.read_page) work.site.read_page(work);
  work.record_title = decode_entities(work.record_title.empty() ? work.title : work.record_title);
  work.shop_name = decode_entities(work.shop_name);
  work.title = replace(title_to_file_name(title_to_file_name(work.title)), "  ", " ");
}

void write_shortcut(Work& work) {
  if (!work.site.shortcut || !work.settings().store.records.title_and_link) return;
  const Text name = title_to_file_name(work.site.shortcut_name ? work.site.shortcut_name(work) : work.title);
  work.write(work.folder(), safe_name(name, name_without_title(work.names)) + ".url",
             internet_shortcut(http_form(work.link)));
}

struct KindStep {
  Kind kind;
  bool Options::*wanted;
  View status, video_status, video_letter;
  std::vector<Video> (*videos)(Item&);
  std::vector<RemotePicture> (*pictures)(Item&);
};

void save_videos(Work& work, const KindStep& step) {
  if (!step.videos || !work.settings().options.videos) return;
  const std::vector<Video> videos = work.ask_shop(step.kind, step.videos).value;
  for (const Video& video : videos) {
    if (video.url.empty() || !work.going()) continue;
    if (contains(video.url, ".m3u8", Case::any)) {  // only a list of the film's pieces
      work.count_missing("视频（是分段播放的，无法下载）");
      continue;
    }
    work.counter(step.video_status);
    const Text name = video.name.empty() ? work.title + Text(step.video_letter) : video.name;
    work.save({video.url, work.folder(step.kind), name + video_extension_from_url(video.url)});
  }
}

ListedPictures listed(Work& work, const KindStep& step) {
  if (step.kind == Kind::main) return work.listed_main_pictures();
  ListedPictures list = work.ask_shop(step.kind, step.pictures);
  if (step.kind == Kind::other && !work.site.plain_other_pictures)
    std::erase_if(list.value,
                  [&](const RemotePicture& picture) { return is_unwanted(work.settings(), picture.url); });
  return list;
}

void save_kind(Work& work, const KindStep& step) {
  const bool describe = step.kind == Kind::description && work.site.description;
  if (!step.videos && !step.pictures && !describe) return;
  const bool of_article = work.site.article && (step.kind == Kind::main || describe);
  const bool wanted = of_article || work.run.host.settings().options.*step.wanted;
  // The status line names the usual kinds even where the user leaves them out.
  const bool usual = step.kind == Kind::main || step.kind == Kind::sku || step.kind == Kind::description;
  if (wanted || usual) work.begin_step(step.status);
  if (!wanted || !work.going()) return;
  work.folder(step.kind);  // makes the folder, which stays when nothing comes
  save_videos(work, step);
  if (describe) save_description(work);
  if (!step.pictures) return;
  const auto [list, whole] = listed(work, step);
  if (work.leaves_as_it_was(step.kind, list.size(), whole)) return;
  const std::vector<SavedPicture> saved = work.save_pictures(step.kind, list);
  // A product without main pictures isn't whole, even where its server says that all of them are gone.
  if (step.kind == Kind::main && std::ranges::all_of(saved, &Path::empty, &SavedPicture::file))
    work.outcome.try_again = true;
  if (step.kind == Kind::sku && work.site.colour_gallery) save_galleries(work, list);
}

// A page that lists no pictures is a login or a check that bears the shop's name, whatever the user wants.
bool is_item(Work& work) {
  return work.site.article || !work.site.main_pictures || !work.listed_main_pictures().value.empty();
}

bool is_empty_article(const Work& work) {
  return work.site.article && work.saved.empty() && work.local_description.empty() && !work.stop_asked();
}

// A page that has its marks may still say that the item is gone, or that the site is asked too often.
void note_refusal(Work& work) {
  const Refusal told = refusal_of({}, work.page);
  if (told != Refusal::none) work.not_found = why_missing(work, {.refusal = told});
  if (is_limit(told)) work.run.sites->note_limit(work.link, told == Refusal::may_be_check);
}

void give_up_without_pictures(Work& work) {
  // Some pages are empty shells, and another answer holds the item.
  if (work.missed_answers.empty() && work.outcome.page_found)
    work.not_found = "没有找到商品图片，链接已保留！";
  for (const Reading* missed : work.missed_answers) work.not_found = why_missing(work, *missed);
  note_refusal(work);
  work.give_up();
}

// Whether the shop has any kind of pictures that the user has ticked. An item may still lack them.
bool has_ticked_kind(const Site& site, const Options& ticks) {
  return site.article || (ticks.main_pictures && site.main_pictures) ||
         (ticks.sku_pictures && site.sku_pictures) || (ticks.description_pictures && site.description) ||
         (ticks.mobile_description && site.mobile_pictures) || (ticks.review_pictures && site.reviews.page) ||
         (ticks.other_pictures && site.other_pictures);
}

// The user may take back his ticks while the page comes, too.
bool gives_up_unticked(Work& work) {
  work.take_settings();
  if (has_ticked_kind(work.site, work.settings().options)) return false;
  work.not_found = work.site.if_unticked;
  work.give_up();
  return true;
}

void run_steps(Work& work) {
  const Site& site = work.site;
  work.begin_step("正在下载，请稍等……");
  work.advance(1);
  if (gives_up_unticked(work)) {
    work.outcome.pauses = 0;  // Nothing was asked.
    return;
  }
  if (site.prepare) site.prepare(work);
  if (work.given_up()) return;
  work.advance(1);
  fetch_page(work);
  if (work.page.empty()) return;
  read_page(work);
  if (!work.going()) return note_refusal(work);
  if (!is_item(work)) return give_up_without_pictures(work);
  if (gives_up_unticked(work)) return;

  open_folder(work);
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
  for (const KindStep& step : steps) save_kind(work, step);
  if (is_empty_article(work)) return give_up_without_pictures(work);
  if (site.extra && work.going()) site.extra(work);
  write_shortcut(work);
  write_records(work);
  save_reviews(work);  // the longest step: a stop there loses nothing of the others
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
  if (work.stop_asked()) return {};
  if (!outcome.page_found) return Text(work.not_found);
  const Text gaps = outcome.failed > 0  ? "有" + std::to_string(outcome.failed) + "个文件下载失败！"
                    : outcome.try_again ? "部分内容下载失败，链接已保留！"
                                        : "";
  return gaps + work.last_remark;
}

// When the user moves the folder away during a run, what comes later lies in a new folder.
void look_for_lost_files(Work& work) {
  const auto lost = std::ranges::count_if(work.saved, [](const SavedPicture& picture) {
    return !picture.file.empty() && !file_exists(picture.file);
  });
  work.outcome.failed += static_cast<int>(lost);
  work.outcome.try_again |= lost > 0;
}

}  // namespace

Outcome run_worker(const Site& site, const ItemRun& run, void (*steps)(Work&)) {
  Work work{site, run};
  try {
    steps(work);
  } catch (const std::exception&) {
    work.outcome.try_again = true;
  }
  look_for_lost_files(work);
  if (work.given_up()) work.outcome.page_found = false;
  if (!work.outcome.page_found && !work.beside_others && !work.item_folder.empty())
    remove_if_empty(work.item_folder);
  if (const Text word = last_word(work); !word.empty()) work.status(word);
  work.progress(100);
  return work.outcome;
}

Outcome run_item(const Site& site, const ItemRun& run) {
  return run_worker(site, run, run_steps);
}

MarkWords Work::mark_words() const {
  return {mark_title, run.batch.items_done};
}

// Earlier versions took the folder's name for the title on some shops, also in their notes of pictures on
// which no text is drawn. Such pictures stay as they are.
Text Work::marks_noted(const WatermarkSettings& marks, Kind kind) const {
  const bool by_folder = site.names == Names::taobao && !marks.text_on(kind);
  return marks_digest(marks, kind, {.title = by_folder ? folder_name : mark_title});
}

void Work::advance(int positions) {
  position = std::min(position + positions, 99);
  progress(position);
}

void Work::look_whether_whole(const Reading& page) {
  if (!page.is_whole) lacks_for_now("网页没有完整打开，内容可能不全，链接已保留！");
}

bool Work::leaves_as_it_was(Kind kind, std::size_t listed, bool whole) {
  const bool leaves = !whole && outcome.try_again && files.had_no_fewer(kind, listed);
  left_as_it_was |= leaves;
  return leaves;
}

const ListedPictures& Work::listed_main_pictures() {
  if (!main_pictures) main_pictures = ask_shop(Kind::main, site.main_pictures);
  return *main_pictures;
}
