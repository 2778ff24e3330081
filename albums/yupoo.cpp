// Yupoo: pages that list albums, and albums of several pages. Each owner has a host of his own.
#include "albums/common/album.h"
#include "toolkit/html.h"
#include "toolkit/records.h"

namespace {

bool is_album(const Text& address) {
  return number(id_in_link(address, "/albums/")) > 0;
}

Text without_page(Text address) {
  const Text number = text_between_markers(address + "&", "page=", "&");
  address = replace(replace(address, "page=" + number, "", Case::any), "&&", "&");
  if (address.ends_with('?') || address.ends_with('&')) address.pop_back();
  return address;
}

Text with_value(const Text& address, View value) {
  return address + (contains(address, "?") ? "&" : "?") + Text(value);
}

Text with_page(const Text& address, int number) {
  return with_value(address, "page=" + std::to_string(number));
}

// The address of a list as the site wants it: without "uid=1" it says that there is no such page.
Text list_address(const AlbumRun& run, Text address) {
  const Text gallery = run.host("gallery", "x.yupoo.com"), older = "//" + gallery + "/photos/";
  if (const Text owner = id_in_link(address, older); !owner.empty())
    address = replace(address, older + owner, "//" + owner + "." + gallery);
  address = replace(address, "." + run.host("second_gallery", "v.yupoo.com"), "." + gallery);
  if (!is_album(address) && !contains_any(address, {"/collections/", "/categories/", "/search/"}))
    // This list holds all albums.
    return before(address, "//") + "//" + host_of(address) + "/albums?tab=gallery";
  address = without_page(address);
  return contains(address, "uid=") ? address : with_value(address, "uid=1");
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

bool is_locked(View page) {
  return contains_any(page, {"indexlock__main", "主页已加密"});
}

// An owner may have no albums, and a search may find none. The page then still has the menu that leads to all
// albums, which the site's notices lack.
bool is_empty_list(View page) {
  return contains(page, "又拍图片管家") && contains(page, "/albums") && !is_locked(page);
}

void list_album(AlbumRun& run, const Text& address) {
  const Text page = run.ask_page(address, {"gallerytitle\">"});
  if (page.empty()) return;
  run.add_rows({{.title = text_between_markers(page, "gallerytitle\">", "</"),
                 .count = text_between_markers(page, "separator\"></i>", "</"),
                 .url = address,
                 .owner = "又拍相册"}});
}

std::vector<Album> albums_in(const Text& page, const Text& owner) {
  std::vector<Album> albums;
  for (const Text& link : entries(page, "<a ", "")) {
    const Text tag = " " + before(link, ">");
    if (!contains_any(tag, {"album__main", "album3__main"})) continue;
    Text title = text_between_markers(tag, " title=\"", "\"");
    if (title.empty()) title = text_between_markers(link, "title\">", "</");
    albums.push_back({.title = title,
                      .count = text_between_markers(link, "photonumber\">", "</"),
                      .url = text_between_markers(tag, " href=\"", "\""),
                      .owner = owner});
  }
  return albums;
}

void list_albums(AlbumRun& run) {
  Text address = run.typed_address("https://");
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
    const bool may_be_empty = owner.empty() || number == pages;  // The pages in between have albums.
    const auto is_list = [&](View page) {
      return contains_any(page, {"album__main", "album3__main", "暂停访问"}) ||
             (may_be_empty && is_empty_list(page));
    };
    const Text page = run.ask({.url = with_page(address, number), .is_page = true}, is_list);
    if (contains(page, "暂停访问")) return run.refuse("这个又拍相册已暂停访问。");
    if (owner.empty() && !page.empty()) {
      owner = owner_of(page);
      pages = page_count(page);
      end = std::min(last, pages);
    }
    run.add_rows(albums_in(page, owner));
  }
  if (pages > last)
    run.remark("共有" + std::to_string(pages) + "页，要分析全部，请填第1到" + std::to_string(pages) + "页。");
}

// The picture's name without its ending. A point in it would be taken for the beginning of an ending, so it
// becomes "_".
Text picture_name(const Text& picture) {
  Text name = text_between_markers(picture, "text_overflow\">", "</");
  if (name.empty()) name = text_between_markers(picture, "<h3 title=\"", "\"");
  if (name.empty()) name = text_between_markers(picture, " alt=\"", "\"");
  if (name.empty()) name = text_between_markers(picture, "data-album-id=\"", "\"");
  for (const View ending : {".jpg", ".png", ".gif", ".jpeg"}) name = replace(name, ending, "", Case::any);
  return replace(name, ".", "_");
}

// What the page tells of each picture: its frame, and the texts beside it.
std::vector<Text> pictures_in(const Text& page) {
  const View frame = "image__imagewrap";
  if (!contains(page, frame)) return entries(page, "<img ", "");
  std::vector<Text> pictures;
  for (const Text& part : entries(page, "<div", "")) {
    if (contains(before(part, ">"), frame)) pictures.emplace_back();
    if (!pictures.empty()) pictures.back() += "<div" + part;
  }
  // Further below, the page shows all pictures once more, so each one ends with the element around it.
  for (Text& picture : pictures) picture = inside_div(picture, "");
  return pictures;
}

std::vector<Shot> shots_of(const AlbumRun& run, const Text& page, int page_number,
                           const Text& album_address) {
  std::vector<Shot> shots;
  const std::vector<Text> headers = picture_headers(album_address);
  for (int place = 0; const Text& picture : pictures_in(page)) {
    const Text address = text_between_markers(picture, "data-origin-src=\"", "\"");
    const Text video = text_between_markers(picture, "data-path=\"", "\"");
    const bool is_video =
        contains_any(picture, {"data-type=\"video\"", "data-videoformats=\"v"}) && contains(video, "/");
    if (address.empty() && !is_video) continue;
    ++place;
    Text name = picture_name(picture);
    if (name.empty()) name = std::to_string(page_number) + "_" + std::to_string(place);
    if (is_video)
      shots.push_back({.url = "https://" + run.host("videos", "uvd.yupoo.com") + video,
                       .name = name,
                       .headers = headers,
                       .video = true});
    if (!address.empty())
      shots.push_back(
          {.url = address, .name = name, .numbered = run.ticked("number_files"), .headers = headers});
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
  const auto page_at = [&](const Text& address) {
    return run.ask_page(address, {"data-origin-src=\"", "gallerytitle\">"});
  };
  Text page = page_at(album.url);
  if (page.empty()) return;
  if (album.title == "1" || album.title == ".") {  // Some lists show "1" or "." in place of the title.
    album.title = decode_entities(text_between_markers(page, "gallerytitle\">", "</"));
    run.change_row(album, "title", album.title);
  }
  const Text name =
      (run.ticked("number_folders") ? std::to_string(run.album_number()) + "_" : "") + name_of(album);
  run.open(album, {run.dated_folder(album.owner), name});
  const Text description = decode_entities(piece(page, "description\" content=\"", "\""));
  run.write_text(album, to_text(run.folder().filename()) + ".txt",
                 replace(replace(description, "\r", ""), "\n", "\r\n"));
  Text addresses;
  for (int number = 1, last = page_count(page); run.has_page_of(number, last); ++number) {
    if (number > 1) page = page_at(with_page(album.url, number));
    const std::vector<Shot> shots = shots_of(run, page, number, album.url);
    for (const Shot& shot : shots)
      if (!shot.video) addresses += complete_address(album.url, shot.url) + ";";
    run.save(shots);
  }
  if (run.ticked("table")) add_to_table(run, album, addresses, description);
}

const Gate password{.stands = is_locked, .show = [](View) {
                      return PageRequest{{}, {.hint = "请输入相册主人给您的密码"}};
                    }};

}  // namespace

extern const AlbumSite download_yupoo_albums{.key = "yupoo",
                                             .list = list_albums,
                                             .fetch = fetch_album,
                                             .gate = password,
                                             .album_marks = {"/albums/"},
                                             .words = {.nothing_to_do = "请先分析相册，再选择相册下载！",
                                                       .running = "正在下载…",
                                                       .done = "下载完成！",
                                                       .stopped = "已取消下载"}};
