// Duitang: a user's albums and articles. An article is saved as a page that shows its pictures.
#include "albums/common/album.h"
#include "toolkit/clock.h"
#include "toolkit/html.h"

namespace {

Address site_of(const AlbumRun& run) {
  return "https://" + run.host("site", "www.duitang.com");
}

// The albums and articles in a list of what the user has done on the site.
Text links_in_activities(AlbumRun& run, const Text& page) {
  Text links;
  for (const Text& activity : cut_all_between_markers(page, "{\"type\":", "}}}")) {
    const Text id = json_value(activity, "resource_id");
    const bool album = activity.starts_with('2') && run.ticked("albums");
    const bool article = activity.starts_with('4') && run.ticked("articles");
    const Text link = site_of(run) + (album ? "/atlas?id=" : "/article/?id=") + id;
    if ((album || article) && !id.empty() && run.is_new(link)) links += link + "\r\n";
  }
  return links;
}

void list_links(AlbumRun& run) {
  const Text address = replace(run.typed_address("https://"), "/people/?id=", "/people/?user_id=");
  if (!contains(address, run.host("domain", "duitang.com") + "/people/?user_id="))
    return run.refuse("请输入正确的堆糖生活家主页！");
  if (!run.ticked("albums") && !run.ticked("articles")) return run.refuse("专辑和文章最少要选择一项！");
  const Text home = run.ask_page(address, {"data-userid=\"", "href=\"/people/?user_id="});
  Text user = text_between_markers(home, "data-userid=\"", "\"");
  if (user.empty()) user = text_between_markers(home, "href=\"/people/?user_id=", "\"");
  const double all = number(text_between_markers(home, "专辑</span><u> ", " </u>")) +
                     number(text_between_markers(home, "文章</span><u> ", " </u>"));
  Text links;
  Text next = user.empty() ? Text{} : std::to_string(current_time_millis());
  while (!next.empty() && run.going() && run.is_new("start=" + next)) {
    const Text page = run.ask(
        site_of(run) + "/napi/vienna/useractivity/personal/?user_id=" + user + "&start=" + next + "&limit=10",
        {"\"object_list\""});
    links += links_in_activities(run, page);
    next = json_value(page, "next_start");
    const std::size_t found = lines(links).size();
    run.status("已获取 " + std::to_string(found) + " 个链接");
    run.progress(static_cast<int>(100 * std::min(1.0, static_cast<double>(found) / std::max(all, 1.0))));
  }
  if (links.empty()) return run.status("没有找到专辑或文章。");
  run.change("links", links);
}

std::vector<Album> albums_and_articles(AlbumRun& run) {
  std::vector<Album> albums;
  for (const Text& line : lines(run.text("links")))
    if (contains(line, "." + run.host("domain", "duitang.com") + "/") &&
        contains_any(line, {"/article/", "/atlas"}))
      albums.push_back({.url = replace(trim(line), "/atlas/?", "/atlas?")});  // Older pages write "/atlas/?".
  return albums;
}

Text title_in(const Text& text) {
  return replace(text, " - 堆糖", "");
}

void save_album(AlbumRun& run, Album& album) {
  const Text id = text_between_markers(album.url + "&", "?id=", "&");
  const Text atlas = run.ask(site_of(run) + "/napi/vienna/atlas/detail/?atlas_id=" + id, {"\"path\":", "[]"});
  if (atlas.empty()) return;
  album.title = title_in(json_value(atlas, "desc"));
  if (album.title.empty()) album.title = id;
  run.open(album, {"堆糖", json_value(atlas, "username"), "专辑", name_of(album)});
  std::vector<Shot> shots;
  for (const Text& path : json_values(atlas, "path")) {
    Text address = replace(path, "_webp", "");
    if (run.ticked("custom_width") && names_picture(address))
      address.insert(address.rfind('.'), ".thumb." + run.text("width") + "_0_c");
    shots.push_back({.url = address, .name = std::to_string(shots.size() + 1)});
  }
  run.save(shots);
}

Text article_in(const AlbumRun& run, const Text& page) {
  Text article = replace(text_between_markers(page, "blog-content\">", "</article>"), "_webp", "");
  article = remove_scripts(before(article, "<p class=\"original-tip grey\">"));
  article = remove_parts(remove_parts(article, "<div", ">"), "</div", ">");
  return run.ticked("custom_width") ? replace(article, ".600_0.", "." + run.text("width") + "_0.") : article;
}

void save_article(AlbumRun& run, Album& article) {
  const Text page = run.ask_page(article.url, {"blog-content\">"});
  if (page.empty()) return;
  article.title = title_in(text_between_markers(page, "<title>", "</"));
  run.open(article, {"堆糖", text_between_markers(page, "data-author=\"", "\""), "文章", name_of(article)});
  const Text text = article_in(run, page);
  const std::vector<ShownPicture> pictures = shown_pictures(text);
  std::vector<Shot> shots;
  for (const ShownPicture& picture : pictures)
    shots.push_back({.url = picture.address, .name = std::to_string(shots.size() + 1)});
  run.save(shots);

  Text local;
  std::size_t done = 0;
  for (std::size_t i = 0; i < shots.size(); ++i) {
    const ShownPicture& picture = pictures[i];
    const Text address = complete_address(article.url, picture.address);
    const Path file = run.file_of(address);
    local += text.substr(done, picture.begin - done) + picture.front +
             (file.empty() ? address : to_text(file.filename())) + picture.back;
    done = picture.end;
  }
  if (!text.empty() && !run.stop_asked())
    run.write_text(article, name_of(article) + ".html", saved_page(local + text.substr(done)));
}

void fetch(AlbumRun& run, Album& album) {
  contains(album.url, "/article/") ? save_article(run, album) : save_album(run, album);
}

}  // namespace

extern const AlbumSite download_duitang_pictures{
    .key = "duitang",
    .list = list_links,
    .albums = albums_and_articles,
    .fetch = fetch,
    .album_marks = {"/atlas?id=", "/article/?id="},
    .words = {.nothing_to_do = "没有链接可下载！", .list_lacks = "有网页打不开，链接不完整！"}};
