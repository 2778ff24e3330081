// Huaban: boards, page by page, and single pins. The site's pages are empty shells, so the program asks the
// interface that their scripts ask.
#include "albums/common/album.h"

namespace {

std::vector<Album> boards_and_pins(AlbumRun& run) {
  const Text site = run.host("site", "huaban.com");
  std::vector<Album> albums = run.typed_albums({site + "/boards/", site + "/pins/"});
  for (Album& album : albums) album.url = before(album.url, "?");
  return albums;
}

Text answer_of(AlbumRun& run, const Address& address, const Marks& marks) {
  const Address site = "https://" + run.host("site", "huaban.com") + "/";
  return run.ask(
      {.url = address, .headers = {"Accept: application/json", "Referer: " + site}, .is_page = true}, marks);
}

Shot shot_of(const AlbumRun& run, const Text& pin) {
  const Text file = json_value(pin, "file");
  const Text key = "/" + json_value(file, "key");
  const Text whole = "https://" + run.host("pictures", "gd-hbimg.huaban.com") + key;
  const Text older = "https://" + run.host("older_pictures", "hbimg.huaban.com") + key;
  const Text kind = piece(json_value(file, "type"), "image/", "");
  // The first address has a signature that holds only for a day, and the last one is that of a small copy.
  return {.url = whole,
          .from = {json_value(file, "url"), whole, older, whole + "_fw1200"},
          .name = json_value(pin, "pin_id"),
          .ending = picture_extension_from_url(kind == "jpeg" ? "" : "." + kind),
          .headers = picture_headers("https://" + run.host("site", "huaban.com") + "/")};
}

void fetch_board(AlbumRun& run, Album& album) {
  const Address address = "https://" + run.host("interface", "api.huaban.com") + "/v3/boards/" +
                          id_in_link(album.url, "/boards/");
  const Text board = json_value(answer_of(run, address, {"\"board\""}), "board");
  if (board.empty()) return;
  album.title = json_value(board, "title");
  run.open(album, {name_of(album)});
  album.count = json_value(board, "pin_count");  // The site also counts pins that nobody may see any more.
  run.add_row(album);
  for (Text next; run.going();) {
    const Text page = answer_of(run, address + "/pins?limit=100" + next, {"\"pins\""});
    const std::vector<Text> pins = json_items(json_value(page, "pins"));
    std::vector<Shot> shots;
    for (const Text& pin : pins) shots.push_back(shot_of(run, pin));
    run.save(shots);
    if (pins.empty() || !run.is_new(album.url + "#" + shots.back().name)) break;
    next = "&max=" + shots.back().name;
  }
}

void fetch_pin(AlbumRun& run, Album& album) {
  const Address address =
      "https://" + run.host("site", "huaban.com") + "/v3/pins/" + id_in_link(album.url, "/pins/");
  const Text pin = json_value(answer_of(run, address, {"\"pin\""}), "pin");
  if (pin.empty()) return;
  album.title = before(json_value(pin, "raw_text"), "\n");
  album.count = "1";
  run.open(album, {name_of(album)});
  run.add_row(album);
  run.save({shot_of(run, pin)});
}

void fetch(AlbumRun& run, Album& album) {
  contains(album.url, "/boards/") ? fetch_board(run, album) : fetch_pin(run, album);
}

}  // namespace

extern const AlbumSite download_huaban_pictures{.key = "huaban",
                                                .albums = boards_and_pins,
                                                .fetch = fetch,
                                                .album_marks = {"/boards/", "/pins/"},
                                                .words = {.nothing_to_do = "请输入花瓣网的画板或图片网址！",
                                                          .all_done = "已下载完成全部网址。",
                                                          .all_stopped = "已停止下载。"}};
