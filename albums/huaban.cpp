// Huaban: boards, whose pages follow the last pin seen, and single pins. Each pin's own page names its
// picture.
#include "albums/common/album.h"

namespace {

std::vector<Album> boards_and_pins(AlbumRun& run) {
  const Text site = run.host("site", "huaban.com");
  std::vector<Album> albums = run.typed_albums({site + "/boards/", site + "/pins/"});
  for (Album& album : albums) album.url = before(album.url, "?");
  return albums;
}

const Marks pins_or_none{"\"pin_id\":", "\"pins\":[]"};

Text pin_page(const AlbumRun& run, const Text& pin) {
  return "http://" + run.host("site", "huaban.com") + "/pins/" + pin + "/";
}

Shot shot_of(AlbumRun& run, const Text& pin, const Text& page, const Text& list) {
  const Text file = json_value(piece(page, "pin_id\":" + pin + ",", ""), "file");
  Text host = json_value(list, "hbimg_http");
  if (host.empty()) host = json_value(page, "hbimg_http");
  const Text key = json_value(file, "key"), kind = piece(json_value(file, "type"), "image/", "");
  if (key.empty() && !page.empty()) run.lacks_something({});
  if (key.empty()) return {};
  return {.url = "http://" + host + "/" + key,
          .name = pin,
          .ending = kind.empty() ? ".jpg" : "." + replace(kind, "jpeg", "jpg")};
}

void save_pins(AlbumRun& run, const std::vector<Text>& pins, const Text& list) {
  std::vector<Text> addresses;
  for (const Text& pin : pins) addresses.push_back(pin_page(run, pin));
  const std::vector<Text> pages = run.ask_each(addresses, {"\"key\":\""});
  std::vector<Shot> shots;
  for (std::size_t i = 0; i < pins.size(); ++i) shots.push_back(shot_of(run, pins[i], pages[i], list));
  run.save(shots);
}

// A chosen cover is named, too, in front of them.
std::vector<Text> pins_in(const Text& list) {
  std::vector<Text> pins;
  for (const Text& pin : json_items(json_value(list, "pins"))) pins.push_back(json_value(pin, "pin_id"));
  return pins;
}

void fetch_board(AlbumRun& run, Album& board) {
  Text list = run.ask(board.url, pins_or_none);
  if (list.empty()) return;
  Text title = text_between_markers(list, "<title>", "</");
  if (title.empty()) title = json_value(list, "title");
  board.title = before(title, "(");
  board.count = json_value(list, "pin_count");
  if (number(board.count) < 1) board.count = find_text_from_end(list, "图)_", "(");
  run.open(board, {name_of(board)});
  run.add_row(board);
  while (run.going()) {
    std::vector<Text> pins = pins_in(list);
    if (pins.empty()) break;
    const Text last = pins.back();
    std::erase_if(pins, [&](const Text& pin) { return !run.is_new(board.url + "#" + pin); });
    if (pins.empty()) break;
    save_pins(run, pins, list);
    list = run.ask(board.url + "?jsuapgjp&max=" + last + "&limit=20&wfl=1", pins_or_none);
  }
}

void fetch_pin(AlbumRun& run, Album& album) {
  const Text pin = before(piece(album.url, "/pins/", "/"), "#");
  const Text page = run.ask(pin_page(run, pin), {"\"key\":\""});
  if (page.empty()) return;
  album.title = before(json_value(page, "raw_text"), "\n");
  album.count = "1";
  run.open(album, {name_of(album)});
  run.add_row(album);
  run.save({shot_of(run, pin, page, page)});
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
