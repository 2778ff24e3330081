// Yupoo: pages of albums, and pages of an album's pictures. An owner's own host shows the same as the
// gallery.
#include "albums/common/album.h"
#include "toolkit/records.h"

namespace {

bool is_album(const Text& address) {
  return number(id_in_link(address, "/albums/")) > 0;
}

// "https://anna.x.yupoo.com/albums" → "https://x.yupoo.com/photos/anna/albums"
Text gallery_address(const AlbumRun& run, const Text& address) {
  if (is_album(address) || contains_any(address, {"?uid=", "/collections/", "/categories/", "/search/"}))
    return address;
  for (const Text& host : {run.host("gallery", "x.yupoo.com"), run.host("second_gallery", "v.yupoo.com")}) {
    const Text user = text_between_markers(address, "//", "." + host);
    if (!user.empty()) return before(address, "//") + "//" + host + "/photos/" + user + "/albums";
  }
  return address;
}

Text without_page(Text address) {
  const Text number = text_between_markers(address + "&", "page=", "&");
  address = replace(replace(address, "page=" + number, "", Case::any), "&&", "&");
  if (address.ends_with('?') || address.ends_with('&')) address.pop_back();
  return address;
}

Text with_page(const Text& address, int number) {
  return address + (contains(address, "?") ? "&page=" : "?page=") + std::to_string(number);
}

Text list_address(const AlbumRun& run, const Text& typed) {
  Text address = gallery_address(run, typed);
  if (address.ends_with("/albums")) address += "?tab=gallery";
  if (contains(address, "?from=")) address = before(address, "?from=") + "?tab=gallery";
  return contains(address, "page=", Case::any) ? without_page(address) : address;
}

int page_count(const Text& page) {
  const Text most = contains(page, " max=\"") ? piece(page, " max=\"", "\"") : piece(page, ">共", "页<");
  return std::max(1, static_cast<int>(number(most)));
}

Text owner_of(const Text& page) {
  const std::pair<View, View> marks[] = {
      {"alert__title\">", "</"}, {"又拍图片管家\">", " |"}, {"name\" content=\"", "\""}};
  for (const auto& [begin, end] : marks)
    if (const Text owner = piece(page, begin, end); !owner.empty()) return owner;
  return "又拍相册";
}

void list_album(AlbumRun& run, const Text& address) {
  const Text page = run.ask(address, {"gallerytitle\">"});
  if (page.empty()) return;
  run.add_rows({{.title = text_between_markers(page, "gallerytitle\">", "</"),
                 .count = text_between_markers(page, "separator\"></i>", "</"),
                 .url = address,
                 .owner = "又拍相册"}});
}

void list_albums(AlbumRun& run) {
  Text address = run.typed_address();
  if (!contains(address, "." + run.host("domain", "yupoo.com")))
    return run.refuse("请输入正确的又拍相册地址");
  address = list_address(run, address);
  run.change("address", address);
  if (is_album(address)) return list_album(run, address);

  run.clear_rows();
  const auto [first, last] = run.page_range();
  Text owner;
  int pages = last;
  for (int number = first, end = last; run.has_page_of(number, end); ++number) {
    run.status("正在分析第 " + std::to_string(number) + " 页的相册");
    run.progress(100 * (number - first) / (end - first + 1));
    const Text second = "." + run.host("second_gallery", "v.yupoo.com") + "/";
    const Text user = text_between_markers(address, "//", second);
    const Marks marks{"album__main", "alert__title\">"};
    Text page = run.ask(with_page(address, number), marks, user.empty() ? Lacking::holds : Lacking::is_fine);
    if (!user.empty() && !contains(page, "album__main")) {
      address = replace(address, "//" + user + second,
                        "//" + run.host("gallery", "x.yupoo.com") + "/photos/" + user + "/", Case::any);
      page = run.ask(with_page(address, number), marks);
    }
    if (owner.empty() && !page.empty()) {
      owner = owner_of(page);
      pages = page_count(page);
      end = std::min(last, pages);
    }
    std::vector<Album> albums;
    for (const Text& album : entries(page, "album__main", ""))
      albums.push_back({.title = text_between_markers(album, "title\">", "</"),
                        .count = text_between_markers(album, "photonumber\">", "</"),
                        .url = text_between_markers(album, "href=\"", "\""),
                        .owner = owner});
    run.add_rows(albums);
  }
  if (pages > last)
    run.remark("共有" + std::to_string(pages) + "页，要分析全部，请填第1到" + std::to_string(pages) + "页。");
}

// Without its ending, and a point that stays would be taken for the begin of one.
Text picture_name(const Text& picture) {
  Text name = text_between_markers(picture, "text_overflow\">", "</");
  if (name.empty()) name = text_between_markers(picture, "<h3 title=\"", "\"");
  if (name.empty()) name = text_between_markers(picture, "data-album-id=\"", "\"");
  for (const View ending : {".jpg", ".png", ".gif", ".jpeg"}) name = replace(name, ending, "", Case::any);
  return replace(name, ".", "_");
}

std::vector<Shot> shots_of(const AlbumRun& run, const Text& page, int page_number,
                           const Text& album_address) {
  std::vector<Shot> shots;
  for (int place = 0; const Text& picture : entries(page, "data-origin-src=\"", "")) {
    ++place;
    Text name = picture_name(picture);
    if (name.empty()) name = std::to_string(page_number) + "_" + std::to_string(place);
    const Text video = text_between_markers(picture, "data-path=\"", "\"");
    if (contains(picture, "data-videoformats=\"v") && contains(video, "/"))
      shots.push_back(
          {.url = "http://" + run.host("videos", "uvd.yupoo.com") + video, .name = name, .video = true});
    if (const Text address = before(picture, "\""); !address.empty())
      shots.push_back({.url = address,
                       .name = name,
                       .numbered = run.ticked("number_files"),
                       .headers = picture_headers(album_address)});
  }
  return shots;
}

void add_to_table(AlbumRun& run, const Album& album, const Text& addresses, const Text& description) {
  const Text name = run.dated_name(album.owner);
  run.add_to_table(
      to_path(run.dated_folder(album.owner)) / to_path(name + ".csv"), "序号,标题,网址,图片,描述",
      std::to_string(album.row + 1) + "," + quoted_field(name_of(album)) + "," + quoted_field(album.url) +
          "," + quoted_field(addresses) + "," + quoted_field(description));
}

void fetch_album(AlbumRun& run, Album& album) {
  const Text name = (run.ticked("number_folders") ? std::to_string(run.place()) + "_" : "") + name_of(album);
  run.open(album, {run.dated_folder(album.owner), name});
  const Marks marks{"data-origin-src=\"", "gallerytitle\">"};
  Text page = run.ask(album.url, marks);
  const Text description = decode_entities(piece(page, "description\" content=\"", "\""));
  if (!page.empty())
    run.write_text(album, to_text(run.folder().filename()) + ".txt",
                   replace(replace(description, "\r", ""), "\n", "\r\n"));
  Text addresses;
  for (int number = 1, last = page_count(page); run.has_page_of(number, last); ++number) {
    if (number > 1) page = run.ask(with_page(album.url, number), marks);
    const std::vector<Shot> shots = shots_of(run, page, number, album.url);
    for (const Shot& shot : shots)
      if (!shot.video) addresses += complete_address(album.url, shot.url) + ";";
    run.save(shots);
  }
  if (run.ticked("table")) add_to_table(run, album, addresses, description);
}

}  // namespace

extern const AlbumSite download_yupoo_albums{.key = "yupoo",
                                             .list = list_albums,
                                             .fetch = fetch_album,
                                             .album_marks = {"/albums/"},
                                             .words = {.nothing_to_do = "请先分析相册，再选择相册下载！",
                                                       .running = "正在下载…",
                                                       .done = "下载完成！",
                                                       .stopped = "已取消下载"}};
