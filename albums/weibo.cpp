// Weibo: the photos on a user's wall and in his albums, asked for as the site's own pages do.
#include "albums/common/album.h"

namespace {

Address site_of(const AlbumRun& run) {
  return "https://" + run.host("site", "weibo.com") + "/";
}

// Opens the site's start page, which also gives guests their cookie. The user sees the page only when it asks
// for a login.
bool log_in(AlbumRun& run) {
  run.status("正在检查微博登录……");
  const BrowserPage page =
      run.browser({site_of(run), {.hint = "先登录新浪微博再操作", .settle = std::chrono::seconds(3)}});
  if (page.end == BrowserPage::End::ready) return true;
  run.status({});
  run.refuse(page.end == BrowserPage::End::unreachable ? "新浪微博没有响应，请稍后再试。"
                                                       : "没有登录新浪微博，无法下载相册。");
  return false;
}

std::vector<Album> walls(AlbumRun& run) {
  const Text site = run.host("site", "weibo.com");
  std::vector<Album> walls;
  for (const Album& typed : run.typed_albums({site + "/u/", site + "/p/100505"}))
    if (const Text user = id_in_link(typed.url, site + "/u/", site + "/p/100505"); !user.empty())
      walls.push_back({.title = user, .url = site_of(run) + "u/" + user + "?tabtype=album"});
  if (walls.empty()) {
    run.refuse("请输入正确的新浪微博相册地址！\r\n\r\n如：" + site_of(run) + "u/1234567890?tabtype=album");
  } else if (log_in(run)) {
    run.log_time("开始下图");
  }
  return walls;
}

Text ask(AlbumRun& run, const Album& wall, const Text& question, const Text& mark) {
  return run.ask({.url = site_of(run) + "ajax/profile/" + question,
                  .headers = {"Referer: " + wall.url, "X-Requested-With: XMLHttpRequest"}},
                 {mark});
}

std::vector<Shot> photos_in(AlbumRun& run, const Text& page) {
  std::vector<Text> ids = json_values(page, "pid");
  for (const Text& more : json_values(page, "pic_ids"))
    for (const Text& id : json_items(more)) ids.push_back(id);
  std::vector<Shot> photos;
  for (const Text& id : ids) {
    const Text address = "https://" + run.host("pictures", "wx1.sinaimg.cn") + "/large/" + id + ".jpg";
    if (!id.empty() && run.is_new(address))
      photos.push_back({.url = address, .name = id, .headers = picture_headers(site_of(run))});
  }
  return photos;
}

// Saves page after page: each one names the next. Returns the first page.
Text save_photos(AlbumRun& run, const Album& wall, const Text& question) {
  const int pages = run.number("pages");
  Text first, next = "0";
  for (int number = 1; run.going(); ++number) {
    if (number > pages) {
      run.log("只下载了前 " + std::to_string(pages) + " 页，后面还有。");
      break;
    }
    run.status("正在下图中……（ " + std::to_string(number) + " / " + std::to_string(pages) + " ）");
    const Text page = ask(run, wall, question + next, "\"list\"");
    if (number == 1) first = page;
    run.save(photos_in(run, page));
    next = json_value(json_value(page, "data"), "since_id");
    const bool is_last =
        json_items(json_value(page, "list")).empty() || next.empty() || next == "0" || next == "-1";
    if (is_last || !run.is_new(question + next)) break;
  }
  return first;
}

void fetch_wall(AlbumRun& run, Album& wall) {
  if (run.album_number() > 1) run.wait(std::chrono::seconds(1));
  const Text user = id_in_link(wall.url, "/u/");
  const Text owner = json_value(ask(run, wall, "info?uid=" + user, "\"screen_name\""), "screen_name");
  if (!owner.empty()) wall.title = owner;
  run.open(wall, {"新浪微博（" + wall.title + "）的相册"});
  const Text page = save_photos(run, wall, "getImageWall?uid=" + user + "&has_album=true&sinceid=");
  const std::vector<Text> albums = json_items(json_value(page, "album_list"));
  for (int done = 0; const Text& album : albums) {
    run.pages_done(++done, static_cast<int>(albums.size()) + 1);
    save_photos(run, wall, "getAlbumDetail?containerid=" + json_value(album, "containerid") + "&since_id=");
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

const Gate login{
    .stands = [](View answer) { return contains(answer, "\"ok\":-100"); },
    .show =
        [](View answer) {
          const Text page = json_value(answer, "url");
          return PageRequest{
              page.empty() ? "https://passport.weibo.com/sso/signin?url=https%3A%2F%2Fweibo.com%2F" : page,
              {.hint = "先登录新浪微博再操作"}};
        }};

}  // namespace

extern const AlbumSite download_weibo_albums{.key = "weibo",
                                             .albums = walls,
                                             .fetch = fetch_wall,
                                             .end = write_end,
                                             .log_line = log_line,
                                             .keeps_files = true,
                                             .gate = login,
                                             .album_marks = {"/u/"},
                                             .words = {.all_done = "已全部下载完毕"}};
