// Albums of a 1688 shop: an interface lists them by the shop's member id.
#include "albums/common/album.h"
#include "toolkit/clock.h"

namespace {

Text member_in(const Text& page) {
  const Text id = text_between_markers(page, "winport/b2b-", ".");
  return id.size() > 5 ? "b2b-" + id : text_between_markers(page, "member_id: \"", "\"");
}

Text shop_name(const Text& page) {
  Text name = text_between_markers(page, "<title>", "</title>");
  for (const View part : {"的相册图片_阿里巴巴旺铺", "_阿里巴巴旺铺", " "}) name = replace(name, part, "");
  return replace(name, "-", "_");
}

std::vector<Album> albums_in(const Text& list, const Text& shop, const Text& owner) {
  std::vector<Album> albums;
  for (const Text& entry : entries(list, "\"cover\":\"", "")) {
    const Text address =
        shop + "/event/app/albumGuide/imageList.htm?albumId=" + json_value(entry, "id") + "&pageNum=1";
    albums.push_back({.title = json_value(entry, "title"),
                      .count = json_value(entry, "count"),
                      .url = address,
                      .cover = json_value(entry, "coverSumm"),
                      .owner = owner});
  }
  return albums;
}

void list_albums(AlbumRun& run) {
  const Text address = run.typed_address("https://");
  if (!contains(address, run.host("domain", "1688.com"))) return run.refuse("请输入1688店铺首页地址！");
  run.clear_rows();
  const Text host = host_of(address), shop = "https://" + host;
  const Text page = run.ask_page(shop, {"winport/b2b-", "member_id: \""});
  const Text name = shop_name(page), member = member_in(page);
  if (member.size() <= 5) return run.lacks_something({});
  const auto [first, last] = run.ticked("some_pages") ? run.page_range() : AlbumRun::PageRange{1, 999};
  for (int number = first; number <= last && run.has_page(number); ++number) {
    const Text list = run.ask("https://" + run.host("albums", "picman.1688.com") +
                                  "/open/ajax/RecommendAlbumDetailList.json?memberId=" + member +
                                  "&jsResponseDataName=albumList" + std::to_string(current_time_millis()) +
                                  "&hasAlbums=true&start=" + std::to_string((number - 1) * 20 + 1) +
                                  "&end=" + std::to_string(number * 20),
                              {"\"cover\":\"", "[]"});
    run.add_rows(albums_in(list, shop, name.empty() ? host : name));
  }
}

void fetch_album(AlbumRun& run, Album& album) {
  const Text id = piece(album.url, "albumId=", "&");
  run.open(album, {album.owner, id + "_" + name_of(album)});
  const Text pages = replace(album.url, "&pageNum=1", "&pageNum=");
  for (int number = 1; run.has_page(number); ++number) {
    const Text page = run.ask(pages + std::to_string(number), {"\"src64\":\"", "\"list\":[]"});
    std::vector<Shot> shots;
    for (const Text& entry : entries(page, "\"src64\":\"", "")) {
      Text name = run.ticked("original_names") ? json_value(entry, "title") : Text{};
      if (names_picture(name)) name.resize(name.rfind('.'));
      shots.push_back({.url = replace(replace(json_string(entry), ".webp", ".jpg"), ".64x64", ""),
                       .name = strip_file_name_characters(name)});
    }
    run.save(shots);
  }
}

void log_in(AlbumRun& run) {
  run.show_browser(run.typed_address("https://"));
}

}  // namespace

extern const AlbumSite download_company_albums{
    .key = "1688",
    .list = list_albums,
    .visit = log_in,
    .bottom_row_first = true,
    .fetch = fetch_album,
    .album_marks = {"albumId="},
    .words = {.list_lacks = "有网页打不开，相册列表不完整！请点“登录1688”，登录后再获取。"}};
