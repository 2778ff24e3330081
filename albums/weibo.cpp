// Weibo: the photos of album pages, behind the user's own login. Each page names the one that follows.
#include "albums/common/album.h"
#include "toolkit/clock.h"

namespace {

Text site_of(const AlbumRun& run) {
  return run.host("site", "weibo.com");
}

bool is_logged_in(View page) {
  return !contains(page, ">登录</a></li>") && contains(page, "http:\\/\\/ww");
}

// Nobody sees the page when the login still holds.
bool log_in(AlbumRun& run) {
  run.status("正在检查微博登录……");
  const BrowserPage page = run.browser(
      {"https://" + site_of(run) + "/",
       {.ready = is_logged_in, .hint = "先登录新浪微博再操作", .settle = std::chrono::seconds(3)}});
  if (page.end == BrowserPage::End::ready) return true;
  run.status({});
  run.refuse(page.end == BrowserPage::End::unreachable ? "新浪微博没有响应，请稍后再试。"
                                                       : "没有登录新浪微博，无法下载相册。");
  return false;
}

std::vector<Album> album_pages(AlbumRun& run) {
  const Text mark = site_of(run) + "/p/";
  std::vector<Album> albums;
  for (const Text& line : lines(replace(run.text("address"), " ", "")))
    if (const Text id = before(replace(piece(line, mark, "/"), "#", "?"), "?"); !id.empty())
      albums.push_back({.title = id, .url = "https://" + mark + id + "/photos"});
  if (albums.empty()) {
    run.refuse("请输入正确的新浪微博相册地址！\r\n\r\n如：http://" + mark + "1005051234567890/photos");
  } else if (log_in(run)) {
    run.log_time("开始下图");
  }
  return albums;
}

Text first_page(AlbumRun& run, const Album& album) {
  const Text redirect = "location.replace(\"", owner = "onick']=", title = "的微博_微博",
             photo = "photo_pict";
  const Text page = run.ask(album.url, {redirect, owner, title, photo});
  const Text elsewhere = text_between_markers(page, redirect, "\"");
  return elsewhere.empty() ? page : run.ask(replace(elsewhere, "\\", ""), {owner, title, photo});
}

// How a page asks for the one behind it: "type=photo&owner_uid=…&since_id=…".
Text question_in(const Text& page) {
  for (const Text& data : entries(page, "action-data=\""))
    if (contains(data, "since_id=")) return replace(data, "&amp;", "&");
  return {};
}

Text next_page(AlbumRun& run, const Text& id, const Text& question, int number) {
  return run.ask("https://" + site_of(run) + "/p/aj/album/loading?ajwvr=6&" + question + "&page_id=" + id +
                     "&page=" + std::to_string(number) +
                     "&ajax_call=1&__rnd=" + std::to_string(current_time_millis()),
                 {"\"code\":\"100000\""});
}

Text owner_in(const Text& page) {
  const Text owner = piece(page, "onick']='", "'");
  return owner.empty() ? replace(piece(page, "<title>", "</title>"), "的微博_微博", "") : owner;
}

// Photos are marked as such, or have nothing but an address in front.
std::vector<Shot> photos_in(AlbumRun& run, const Text& page) {
  std::vector<Shot> photos;
  for (const Text& tag : entries(page, "<img ", ">")) {
    if (!contains(tag, "photo_pict", Case::any) && !tag.starts_with("src=\"")) continue;
    Text address = before(text_between_markers(" " + tag, " src=\"", "\""), "?");
    for (const View small : {"thumb300", "mw1024"}) address = replace(address, small, "large", Case::any);
    const View name = last_part(address);
    if (run.is_new(address))
      photos.push_back({.url = address, .name = Text(name.substr(0, name.rfind('.')))});
  }
  return photos;
}

void fetch_album(AlbumRun& run, Album& album) {
  if (run.place() > 1) run.wait(std::chrono::seconds(1));
  const Text id = text_between_markers(album.url, "/p/", "/");
  const int pages = run.number("pages");
  Text question;
  for (int number = 1; number <= pages && run.has_page(number); ++number) {
    run.status("正在下图中……（ " + std::to_string(number) + " / " + std::to_string(pages) + " ）");
    Text page = number == 1 ? first_page(run, album) : next_page(run, id, question, number);
    if (page.empty()) return;
    if (number == 1) {
      if (const Text owner = owner_in(page); !owner.empty()) album.title = owner;
      run.open(album, {"新浪微博（" + album.title + "）的相册"});
    }
    page = replace(page, "\\", "");
    run.save(photos_in(run, page));
    run.pages_done(number, pages);
    question = question_in(page);
    if (question.empty()) return;
    if (number == pages) run.log("只下载了前 " + std::to_string(pages) + " 页，后面还有。");
  }
}

Text log_line(const SavedShot& saved) {
  using End = SavedShot::End;
  return to_text(saved.file.filename()) + (saved.end == End::kept    ? " 已存在，自动跳过！"
                                           : saved.end == End::saved ? " 下图成功！"
                                                                     : " 下图失败！");
}

void write_end(AlbumRun& run) {
  run.log_time("下图完毕");
}

}  // namespace

extern const AlbumSite download_weibo_albums{.key = "weibo",
                                             .albums = album_pages,
                                             .fetch = fetch_album,
                                             .end = write_end,
                                             .log_line = log_line,
                                             .keeps_files = true,
                                             .words = {.all_done = "已全部下载完毕"}};
