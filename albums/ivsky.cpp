// Ivsky: a page of albums, or one album. The site gives an original only to those who have opened its
// download page.
#include "albums/common/album.h"
#include "toolkit/clock.h"

namespace {

Text site_of(const AlbumRun& run) {
  return run.host("site", "www.ivsky.com");
}

// The site's host without its first part: ".ivsky.com".
Text domain_of(const AlbumRun& run) {
  const Text site = site_of(run);
  return site.substr(std::min(site.find('.'), site.size()));
}

Text page_title(const Text& page) {
  const Text title = replace(piece(page, "<title>", "</title>"), " ", "");
  return replace(replace(title, "(天堂图片网)", ""), "-", "_");
}

std::vector<Album> albums_in(const Text& list, const Text& owner) {
  std::vector<Album> albums;
  for (const Text& album : entries(list, "<img src=\"", "")) {
    Text title = piece(album, "alt=\"", "\"");
    const Text count = find_text_from_end(album, "张)", "(");
    if (title.empty()) title = before(piece(album, "_blank\">", "</a>"), "(" + count + "张)");
    if (title.empty()) title = std::to_string(current_time_millis() / 1000);
    albums.push_back({.title = title,
                      .count = count.empty() ? "未知" : count,
                      .url = before(piece(album, "<a href=\"", "\""), " "),
                      .cover = before(album, "\""),
                      .owner = owner});
  }
  return albums;
}

Text count_of(const Text& page) {
  for (const View mark : {"本图集共有", "共有"})
    if (contains(page, mark)) return replace(piece(page, mark, "张"), " ", "");
  return "未知";
}

void list_albums(AlbumRun& run) {
  const Text address = run.typed_address();
  const Text site = site_of(run);
  if (!contains(address, site + "/"))
    return run.refuse("请输入正确的天堂图片网址！\r\n\r\n如：https://" + site + "/tupian/");
  const Text page = run.ask_page(address, {"<ul class=\"ali\">", "<ul class=\"pli\">"});
  const Text title = page_title(page);
  std::vector<Album> albums = albums_in(piece(page, "<ul class=\"ali\">", "</ul>"), title);
  if (const Text pictures = piece(page, "<ul class=\"pli\">", "</ul>"); albums.empty() && !pictures.empty())
    albums = {{.title = title,
               .count = count_of(page),
               .url = address,
               .cover = piece(pictures, "<img src=\"", "\""),
               .owner = title}};
  std::erase_if(albums, [](const Album& album) { return album.cover.empty(); });
  run.add_rows(albums);
}

Text first_page(const Text& address) {
  if (contains(address, ".html")) return address.substr(0, address.rfind('/') + 1);
  return before(address, "&PageNo=");
}

Text download_page(const AlbumRun& run, const Text& picture) {
  return "http://" + site_of(run) +
         "/download_pic.html?picurl=" + picture.substr(picture.find(domain_of(run)) + domain_of(run).size());
}

Shot shot_of(AlbumRun& run, const Text& thumbnail) {
  const Text copy = complete_address(run.page_address, replace(thumbnail, "/t/", "/pre/", Case::any));
  const Text original = replace(copy, "/pre/", "/pic/", Case::any);
  if (!run.is_new(copy)) return {};
  if (!run.ticked("originals")) return {.url = copy, .original = original};
  if (!contains(original, domain_of(run))) return {};
  return {.url = copy,
          .original = original,
          .from = {original},
          .headers = picture_headers(download_page(run, original))};
}

void fetch_album(AlbumRun& run, Album& album) {
  run.open(album, {"天堂图片_" + album.owner, std::to_string(run.album_number()) + "_" + name_of(album)});
  const Text address = first_page(album.url);
  for (int number = 1; run.has_page(number); ++number) {
    const Text place = std::to_string(number);
    const Text page = run.ask_page(
        contains(address, ".php") ? address + "&PageNo=" + place : address + "index_" + place + ".html",
        {"<ul class=\"pli\">"});
    std::vector<Shot> shots;
    for (const Text& thumbnail : entries(piece(page, "<ul class=\"pli\">", "</ul>"), "<img src=\""))
      shots.push_back(shot_of(run, thumbnail));
    run.save(shots);
  }
}

void open_download_page(AlbumRun& run, const Shot& shot) {
  if (!run.ticked("originals")) return;
  run.send({.url = download_page(run, shot.original)});
  run.wait(std::chrono::milliseconds(500));
}

}  // namespace

extern const AlbumSite download_ivsky_pictures{.key = "ivsky",
                                               .list = list_albums,
                                               .bottom_row_first = true,
                                               .fetch = fetch_album,
                                               .before_picture = open_download_page};
