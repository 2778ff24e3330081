// Uootu: scripts build all its pages, so the browser reads them.
#include "albums/common/album.h"

namespace {

Address site_of(const AlbumRun& run) {
  return run.host("site", "www.uootu.com");
}

int last_page(const Text& page) {
  double last = 0;
  for (const Text& place : entries(page, "<li title=\"", "\"")) last = std::max(last, number(place));
  for (const Text& place : entries(page, "ivu-page-item\"><a>", "<")) last = std::max(last, number(place));
  return static_cast<int>(last);
}

std::vector<Album> albums_in(const Text& page) {
  std::vector<Album> albums;
  for (const Text& block : entries(page, "\"photos-item\"", "")) {
    const Text url = text_between_markers(block, "photos-item-link\" href=\"", "\"");
    const std::vector<Text> title =
        lines(replace(text_between_markers(block, "div title=\"", "\""), "&#10;", "\n"));
    if (url.empty()) continue;
    albums.push_back({.title = title.empty()       ? Text{}
                               : title.size() == 1 ? title[0]
                                                   : title.front() + " " + title.back(),
                      .url = url,
                      .more = {{"category", text_between_markers(block, "<a title=\"", "\"")}}});
  }
  return albums;
}

void list_albums(AlbumRun& run) {
  Text address = run.typed_address();
  const Text account = text_between_markers(address + "/", site_of(run) + "/", "/");
  if (number(account) <= 0)
    return run.refuse("请输入正确的有图相册网址！\r\n\r\n如：https://" + site_of(run) + "/123456");
  const auto [first, last] = run.ticked("some_pages") ? run.page_range() : AlbumRun::PageRange{1, 1000};
  for (int number = first, rows = 0; number <= last && run.has_page(number); ++number) {
    run.status("正在分析第 " + std::to_string(number) + " 页的相册");
    address = "https://" + site_of(run) + "/" + account + "/" + std::to_string(number);
    const Text page = run.ask_browser(address, {"\"photos-item\""});
    const bool is_last = !page.empty() && number >= last_page(page);
    std::vector<Album> albums = albums_in(page);
    for (Album& album : albums) album.more["number"] = std::to_string(++rows);
    run.add_rows(albums);
    if (is_last) break;
  }
}

Text owner_of(const Text& page) {
  Text owner = text_between_markers(page, "name: '", "'");
  if (owner.empty()) owner = json_value(page, "name");
  return owner.empty() ? before(text_between_markers(page, "<title>", "</title>"), " | ") : owner;
}

// Some pages hold the addresses of the pictures, others only those of small ones: "…/a.webp-zMin?…".
std::vector<Shot> shots_in(const Text& page) {
  std::vector<Text> addresses = entries(page, "data-original=\"");
  if (addresses.empty()) {
    const std::vector<Text> pieces = split(page, "zMin?");
    for (std::size_t i = 0; i + 1 < pieces.size(); ++i)
      addresses.push_back(find_text_from_end(pieces[i], "-", "\""));
  }
  std::vector<Shot> shots;
  std::set<Text> seen;
  for (const Text& address : addresses)
    if (!address.empty() && seen.insert(address).second)
      shots.push_back({.url = replace(address, ".webp", ".jpg", Case::any)});
  return shots;
}

void fetch_album(AlbumRun& run, Album& album) {
  const Text page = run.ask_browser(album.url, {"data-original=\"", "zMin?", "title-content\">"});
  if (page.empty()) return;
  const std::vector<Shot> shots = shots_in(page);
  album.count = std::to_string(shots.size());
  Text id = album.url.ends_with('/') ? album.url.substr(0, album.url.size() - 1) : album.url;
  id = last_part(id);
  const Text owner = safe_name(title_to_file_name(owner_of(page)), id);
  run.open(album, {"有图_" + owner, album.more["category"], id + "_" + name_of(album)});
  if (run.ticked("descriptions")) {
    const Text description = text_between_markers(page, "title-content\">", "</div>");
    run.write_text(album, owner + ".txt",
                   decode_entities(replace(replace(description, "<br>", "\r\n"), "??", " ")));
  }
  run.save(shots);
}

}  // namespace

extern const AlbumSite download_uootu_albums{
    .key = "uootu", .list = list_albums, .bottom_row_first = true, .fetch = fetch_album};
