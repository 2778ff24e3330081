// Baidu Tieba: the pictures and films of threads. The site's pages are empty shells, so the program asks the
// interface that their scripts ask. A whole thread begins with its newest floor; when only some pages are
// wanted, they are counted from the oldest floor.
#include <algorithm>

#include "albums/common/album.h"
#include "toolkit/clock.h"
#include "toolkit/digest.h"

namespace {

Address site_of(const AlbumRun& run) {
  return run.host("site", "tieba.baidu.com");
}

using Values = std::map<Text, Text>;

// The values as a form, signed as the site's own pages sign it.
Text signed_form(const AlbumRun& run, Values values) {
  values.insert({{"subapp_type", "pc"}, {"_client_type", "20"}});
  Text plain, form;
  for (const auto& [name, value] : values) {
    plain += name + "=" + value;
    form += name + "=" + url_encode(value) + "&";
  }
  return form + "sign=" + md5(plain + run.setting("key", "36770b1f34c9bbf2e7d1a99d2b82fa9e"));
}

// `page` is the address of the page whose scripts would ask this question.
Text ask(AlbumRun& run, const Text& page, const Text& question, Values values, const Text& mark) {
  const Address site = "https://" + site_of(run);
  Text& visit = run.value("visit");
  if (visit.empty())
    visit = json_value(run.ask(site + "/c/s/pc/sync?" + signed_form(run, {}), {"\"tbs\""}, Lacking::is_fine),
                       "tbs");
  values["tbs"] = visit;
  return run.ask({.url = site + question,
                  .post = true,
                  .body = signed_form(run, values),
                  .headers = {"Referer: " + page, "X-Requested-With: XMLHttpRequest"}},
                 {mark});
}

// Adds the threads on a forum's page to the address box.
void list_threads(AlbumRun& run) {
  const Text forum = run.text("answer");
  Text name = text_between_markers(forum + "&", "kw=", "&");
  if (!contains(name, "%")) name = url_encode(name);
  // "pn=" counts threads, 50 a page.
  const int page = 1 + static_cast<int>(number(piece(forum, "pn=", "&"))) / 50;
  const Text list = ask(run, "https://" + site_of(run) + "/f?kw=" + name, "/c/f/frs/page_pc",
                        {{"kw", name},
                         {"pn", std::to_string(page)},
                         {"sort_type", "-1"},
                         {"is_newfrs", "1"},
                         {"is_newfeed", "1"},
                         {"rn", "30"},
                         {"rn_need", "10"}},
                        "\"feed_list\"");
  Text links = run.text("address");
  for (const Text& link : lines(links)) run.is_new(trim(link));
  if (!links.empty() && !links.ends_with('\n')) links += "\r\n";
  int found = 0;
  for (const Text& id : json_values(list, "tid")) {
    const Text link = "http://" + site_of(run) + "/p/" + id;
    if (number(id) > 0 && run.is_new(link)) links += link + "\r\n", ++found;
  }
  if (found > 0) run.change("address", links);
  run.status("新获取 " + std::to_string(found) + " 个贴子");
}

std::vector<Album> threads(AlbumRun& run) {
  std::vector<Album> threads;
  const Text typed = remove_duplicate_lines(run.text("address"));
  run.change("address", typed);
  for (const Text& line : lines(typed))
    if (const std::size_t scheme = line.find("://"); scheme != Text::npos)
      threads.push_back({.url = trim(line.substr(address_begin(line, scheme + 1)))});
    else if (contains(line, site_of(run)))
      threads.push_back({.url = "http://" + trim(line)});
  return threads;
}

void note(AlbumRun& run, const Text& text) {
  run.log(datetime_to_text() + " " + text);
}

Text thread_page(AlbumRun& run, const Text& address, int number, bool whole) {
  return ask(run, address, "/c/f/pb/page_pc",
             {{"kz", id_in_link(address, "/p/")},
              {"pn", std::to_string(number)},
              {"r", whole ? "1" : "2"},
              // "1": only the floors of the thread's author.
              {"lz", contains(address, "see_lz=1") ? "1" : "0"},
              {"mark_type", "0"},
              {"back", "0"},
              {"fr", "frs"},
              {"session_request_times", "1"}},
             "\"post_list\"");
}

// The floors on a page. The thread's first floor doesn't stand in the list with the others.
std::vector<Text> floors_in(const Text& page, int number) {
  std::vector<Text> floors = json_items(json_value(page, "post_list"));
  if (number == 1) floors.insert(floors.begin(), json_value(page, "first_floor"));
  return floors;
}

// `from` are the addresses of one file, the largest size first.
Shot shot_of(const AlbumRun& run, std::vector<Text> from, const Text& name, bool film) {
  // A signature that runs out stands behind "?".
  const Text original = before(from.front(), "?"), copy = before(from.back(), "?");
  if (!run.ticked("originals")) std::ranges::reverse(from);
  const View file = last_part(original);
  return {.url = copy,
          .original = original,
          .from = std::move(from),
          .name = run.ticked("folders") ? name : Text(file.substr(0, file.rfind('.'))),
          .ending = film ? video_extension_from_url(original) : Text{},
          .video = film};
}

std::vector<Shot> shots_in(const AlbumRun& run, const Text& page, int number, bool films) {
  std::vector<Shot> shots;
  for (const Text& floor : floors_in(page, number)) {
    const Text place = json_value(floor, "floor");
    for (int count = 0; const Text& part : json_items(json_value(floor, "content"))) {
      if (json_value(part, "type") != (films ? "5" : "3")) continue;
      const std::vector<Text> from =
          films ? addresses_in(part, {"link"}) : addresses_in(part, {"origin_src", "big_cdn_src", "cdn_src"});
      if (from.empty()) continue;  // The film lies on another site.
      const Text name = (place.empty() ? "1" : place) + "_" + std::to_string(++count);
      shots.push_back(shot_of(run, from, name, films));
    }
  }
  const Text film = json_value(json_value(page, "video_info"), "video_url");
  if (films && number == 1 && shots.empty() && !film.empty()) shots = {shot_of(run, {film}, "1_1", true)};
  return shots;
}

// Returns how many files didn't come.
int save(AlbumRun& run, std::vector<Shot> shots, View kind,
         const std::function<std::vector<Shot>()>& renewed) {
  note(run, "共获得：" + std::to_string(shots.size()) + Text(kind));
  // Where all threads share a folder, a file that several of them show is saved once.
  if (!run.ticked("folders")) std::erase_if(shots, [&](const Shot& shot) { return !run.is_new(shot.url); });
  return run.save(shots, renewed);
}

void open_folder(AlbumRun& run, Album& thread, const Text& page) {
  thread.title = json_value(json_value(page, "thread"), "title");
  if (run.ticked("folders")) return run.open(thread, {"贴吧", name_of(thread)});
  run.open({.url = "http://" + site_of(run) + "/"}, {"贴吧"});
}

// Whether the page is empty because the user isn't logged in: where pages are counted from the oldest floor,
// guests get only the first one.
bool is_for_members(const AlbumRun& run, const Text& page, int number) {
  return number > 1 && !page.empty() && floors_in(page, number).empty() &&
         run.cookie("baidu.com", "BDUSS").empty();
}

bool log_in(AlbumRun& run) {
  run.value("visit").clear();
  return run.browser({"https://passport.baidu.com/v2/?login&u=https%3A%2F%2F" + site_of(run),
                      {.hint = "登录百度帐号后，才能下载第一页后面的贴子"}})
             .end == BrowserPage::End::ready;
}

void fetch_thread(AlbumRun& run, Album& thread) {
  note(run, "开始下载：" + thread.url);
  const int typed = static_cast<int>(::number(piece(thread.url, "pn=", "&")));
  const bool some = run.ticked("some_pages"), whole = !some && typed == 0;
  const auto [first, last] = some    ? run.page_range()
                             : whole ? AlbumRun::PageRange{1, 99999}
                                     : AlbumRun::PageRange{typed, typed};
  int missing = 0, pages = 0;
  int end = first;
  for (int number = first; number <= end && (number == first || run.has_page_of(number, end)); ++number) {
    Text page = thread_page(run, thread.url, number, whole);
    if (!whole && is_for_members(run, page, number) && !run.kept_out() && log_in(run))
      page = thread_page(run, thread.url, number, whole);
    if (!whole && is_for_members(run, page, number)) {
      run.lacks_something("第一页后面的贴子，登录百度帐号后才能下载。");
      break;
    }
    if (page.empty()) continue;
    pages = static_cast<int>(::number(json_value(page, "total_page")));
    end = std::min(last, pages);
    if (run.folder().empty()) open_folder(run, thread, page);
    for (const bool films : {false, true}) {
      if (films && !run.ticked("videos")) break;
      const auto renewed = [&] {
        run.value("visit").clear();
        return shots_in(run, thread_page(run, thread.url, number, whole), number, films);
      };
      missing += save(run, shots_in(run, page, number, films), films ? " 个视频" : " 张图片", renewed);
    }
  }
  const Text more = pages > last ? "（共 " + std::to_string(pages) + " 页，其余的请指定页码）" : "";
  note(run, "链接：" + thread.url +
                (run.stop_asked()         ? " 已停止"
                 : missing > 0            ? " " + std::to_string(missing) + " 个下载失败"
                 : !run.read_to_its_end() ? " 有网页打不开"
                                          : " 下载完成" + more));
}

Text log_line(const SavedShot& saved) {
  return saved.end == SavedShot::End::missing ? before(saved.shot.from[0], "?") + " 下载失败" : Text{};
}

}  // namespace

extern const AlbumSite download_tieba_pictures{.key = "tieba",
                                               .list = list_threads,
                                               .albums = threads,
                                               .fetch = fetch_thread,
                                               .log_line = log_line,
                                               .album_marks = {"/p/"},
                                               .words = {.nothing_to_do = "请先输入贴子网址，一行一个。",
                                                         .all_done = "已下载完成",
                                                         .all_stopped = "已停止下载",
                                                         .list_lacks = "列表页打不开，请检查网址！"}};
