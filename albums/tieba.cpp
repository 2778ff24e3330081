// Baidu Tieba: the pictures and videos of posts, page by page.
#include "albums/common/album.h"
#include "toolkit/clock.h"

namespace {

Text site_of(const AlbumRun& run) {
  return run.host("site", "tieba.baidu.com");
}

// Adds the posts that a forum's page lists to the box.
void list_posts(AlbumRun& run) {
  const Text forum = run.ask(gbk_to_utf8(run.text("answer")), {"\"/p/"});  // as browsers send what was typed
  Text links = run.text("address");
  for (const Text& link : lines(links)) run.is_new(trim(link));
  if (!links.empty() && !links.ends_with('\n')) links += "\r\n";
  int found = 0;
  for (const Text& id : entries(forum, "\"/p/")) {
    const Text link = "http://" + site_of(run) + "/p/" + before(id, "?");
    if (run.is_new(link)) links += link + "\r\n", ++found;
  }
  if (found > 0) run.change("address", links);
  run.status("新获取 " + std::to_string(found) + " 个贴子");
}

std::vector<Album> posts(AlbumRun& run) {
  std::vector<Album> posts;
  const Text typed = remove_duplicate_lines(run.text("address"));
  run.change("address", typed);
  for (const Text& line : lines(typed))
    if (const std::size_t scheme = line.find("://"); scheme != Text::npos)
      posts.push_back({.url = trim(line.substr(address_begin(line, scheme + 1)))});
    else if (contains(line, site_of(run)))
      posts.push_back({.url = "http://" + trim(line)});
  return posts;
}

constexpr View page_count = "共<span class=\"red\">";

Text post_page(AlbumRun& run, const Text& address) {
  return run.ask({.url = address,
                  .headers = {"Accept: */*", "Accept-Language: zh-cn", "Referer: " + address,
                              "User-Agent: okhttp/3.7.0.6"}},
                 {Text(page_count)});
}

// The preview's address holds its width and a signature.
Text original(const Text& picture) {
  const Text sign = text_between_markers(picture, "sign=", "/");
  return replace(replace(picture, "sign=" + sign + "/", ""), "w%3D580", "pic/item");
}

std::vector<Text> pictures_in(const Text& page) {
  std::vector<Text> pictures;
  for (const Text& tag : entries(page, "<img ", ">"))
    if (const Text address = text_between_markers(" " + tag, " src=\"", "\"");
        contains(tag, "BDE_Image") && !address.empty())
      pictures.push_back(address);
  return pictures;
}

void note(AlbumRun& run, const Text& text) {
  run.log(datetime_to_text() + " " + text);
}

// Returns how many didn't come.
int save(AlbumRun& run, const std::vector<Text>& addresses, int page, bool videos) {
  note(run, "共获得：" + std::to_string(addresses.size()) + (videos ? " 个视频" : " 张图片"));
  std::vector<Shot> shots;
  for (const Text& address : addresses) {
    if (!run.ticked("folders") && !run.is_new(address)) continue;
    const Text place = std::to_string(page) + "_" + std::to_string(shots.size() + 1);
    const Text file(last_part(address));
    shots.push_back({.url = !videos && run.ticked("originals") ? original(address) : address,
                     .name = run.ticked("folders") ? place : file.substr(0, file.rfind('.')),
                     .ending = videos ? video_extension_from_url(address) : Text{},
                     .video = videos});
  }
  return run.save(shots);
}

void open_folder(AlbumRun& run, Album& post, const Text& page) {
  post.title = text_between_markers(page, "<title>", "</title>");
  for (const View part : {"【图片】", "【视频】", "_百度贴吧"}) post.title = replace(post.title, part, "");
  if (run.ticked("folders")) return run.open(post, {"贴吧", name_of(post)});
  run.open({.url = "http://" + site_of(run) + "/"}, {"贴吧"});  // one folder for all posts
}

void fetch_post(AlbumRun& run, Album& post) {
  note(run, "开始下载：" + post.url);
  const bool range = run.ticked("some_pages");
  const int typed_page = std::max(1, static_cast<int>(number(piece(post.url, "pn=", "&"))));
  const auto [first, last] = range ? run.page_range() : AlbumRun::PageRange{typed_page, typed_page};
  const Text base = before(post.url, "?");
  int missing = 0, pages = 0;
  int end = first;
  for (int number = first; number <= end && (number == first || run.has_page_of(number, end)); ++number) {
    const Text place = number > 1 ? "?pn=" + std::to_string(number) : Text{};
    const Text page = post_page(run, range ? base + place : post.url);
    if (page.empty()) continue;
    pages = static_cast<int>(::number(text_between_markers(page, page_count, "</")));
    end = std::min(last, pages);
    if (run.folder().empty()) open_folder(run, post, page);
    missing += save(run, pictures_in(page), number, false);
    if (run.ticked("videos"))
      missing += save(run, cut_all_between_markers(page, "data-video=\"", "\""), number, true);
  }
  const Text more = pages > last ? "（共 " + std::to_string(pages) + " 页，其余的请指定页码）" : "";
  note(run, "链接：" + post.url +
                (run.stop_asked()         ? " 已停止"
                 : missing > 0            ? " " + std::to_string(missing) + " 个下载失败"
                 : !run.read_to_its_end() ? " 有网页打不开"
                                          : " 下载完成" + more));
}

Text log_line(const SavedShot& saved) {
  return saved.end == SavedShot::End::missing ? saved.shot.url + " 下载失败" : Text{};
}

}  // namespace

extern const AlbumSite download_tieba_pictures{.key = "tieba",
                                               .list = list_posts,
                                               .albums = posts,
                                               .fetch = fetch_post,
                                               .log_line = log_line,
                                               .album_marks = {"/p/"},
                                               .words = {.nothing_to_do = "请先输入贴子网址，一行一个。",
                                                         .all_done = "已下载完成",
                                                         .all_stopped = "已停止下载",
                                                         .list_lacks = "列表页打不开，请检查网址！"}};
