// Sina's albums: one page lists them, and an interface gives the pictures of each.
#include "albums/common/album.h"

namespace {

Text site_of(const AlbumRun& run) {
  return run.host("site", "aipai.sina.com.cn");
}

void list_albums(AlbumRun& run) {
  const Text address = run.typed_address();
  const Text home = site_of(run) + "/space/album/";
  if (!contains(address, home))
    return run.refuse("请输入正确的新浪爱拍相册用户首页地址！\r\n\r\n如：http://" + home + "1234567890/");
  const Text page = run.ask_page(address, {"listContainer", "userName\">"});
  const Text owner = text_between_markers(page, "userName\">", "</span");
  std::vector<Album> albums;
  for (const Text& block : entries(page, "listContainer", "")) {
    const Text cover = piece(block, "img=http", "'");
    if (cover.empty()) continue;
    const Text id = before(before(piece(block, "/album/detail/", "'"), "\""), " ");
    const Text title = piece(block, "left_link'>", "</");
    albums.push_back({.title = title.empty() ? id : title,
                      .count = piece(block, "img_album'>", "</"),
                      .url = id,
                      .cover = url_decode("http" + cover),
                      .owner = owner});
  }
  run.add_rows(albums);
}

void fetch_album(AlbumRun& run, Album& album) {
  run.open(album, {"新浪爱拍 " + album.owner + " 的相册",
                   std::to_string(run.album_number()) + "_" + name_of(album)});
  const Text pictures =
      "http://" + site_of(run) + "/api/album/images/" + album.url + "?format=json&type=1&page=";
  for (int number = 1; run.has_page(number); ++number) {
    std::vector<Shot> shots;
    const Text page = run.ask(pictures + std::to_string(number) + "&count=20", {"\"img_url\"", "[]"});
    for (const Text& picture : json_values(page, "img_url"))
      shots.push_back({.url = picture, .ending = ".jpg"});
    run.save(shots);
  }
}

}  // namespace

extern const AlbumSite download_sina_albums{.key = "sina",
                                            .list = list_albums,
                                            .bottom_row_first = true,
                                            .fetch = fetch_album,
                                            .words = {.nothing_to_do = "还未选择要下载的相册呢？"}};
