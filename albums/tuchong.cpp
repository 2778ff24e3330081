// Tuchong: the posts of a photographer or a tag, whose list already names their pictures, and a
// photographer's albums.
#include "albums/common/album.h"

namespace {

Text owner_of(const Text& page) {
  Text owner = piece(page, "<title>", "</title>");
  for (const View part : {"图博 - ", "分享 - ", "相册 - ", "的资料", "收藏夹 - ", "活动 - "})
    owner = replace(owner, part, "");
  owner = before(owner, " - ");
  for (const View part : {" ", "最好的摄影师都在这", "图虫网"}) owner = replace(owner, part, "");
  return replace(owner, "-", "_");
}

Text full_picture(const Text& address) {
  return replace(replace(address, ".webp", ".jpg", Case::any), "/g/", "/f/", Case::any);
}

// Some posts hold the addresses of their pictures, others only the numbers.
std::vector<Text> pictures_of(const AlbumRun& run, const Text& post, const Text& post_address) {
  std::vector<Text> pictures;
  for (const Text& address : json_values(post, "g")) pictures.push_back(full_picture(address));
  if (!pictures.empty()) return pictures;
  Text owner = json_value(post, "site_id");
  if (number(owner) < 1) owner = json_value(post, "author_id");
  if (number(owner) < 1) owner = last_part(post_address.substr(0, post_address.size() - 1));
  // Behind the list of pictures the cover stands once more.
  for (const Text& id : json_values(before(post, "}],"), "img_id"))
    pictures.push_back("http://" + run.host("pictures", "photo.tuchong.com") + "/" + owner + "/f/" + id +
                       ".jpg");
  return pictures;
}

std::vector<Album> posts_in(const AlbumRun& run, const Text& page, const Text& owner, bool tag) {
  std::vector<Album> posts;
  for (const Text& entry : entries(page, "multi-photo\",\"url\":\"", "")) {
    // Behind a post's pictures stands what others think of the post.
    const Text post = before(entry, "followers");
    const Text address = json_string(post);
    Text known;
    for (const Text& picture : pictures_of(run, post, address)) known += picture + "\n";
    posts.push_back(
        {.title = json_value(post, "title"),
         .count = json_value(post, "image_count"),
         .url = address,
         .cover = replace(json_value(post, tag ? "cover_image_src" : "s"), ".webp", ".jpg", Case::any),
         .owner = owner,
         .more = {{"pictures", known}}});
  }
  return posts;
}

void list_posts(AlbumRun& run, const Text& page, const Text& owner) {
  const Text& address = run.link;
  const Text site = json_value(page, "site_id");
  const bool tag = site.empty();
  if (tag && !contains(address, "/tags/")) return;
  const Text order = contains(address, "?type=new") ? "new" : "weekly";
  const Text tag_page = before(address, "?");
  const Text tag_posts =
      replace(tag_page, "com/tags/", "com/rest/tags/") + (tag_page.ends_with('/') ? "" : "/") + "posts?page=";
  const auto [first, last] = run.ticked("some_pages") ? run.page_range() : AlbumRun::PageRange{1, 999};
  for (int number = first; number <= last && run.has_page(number); ++number) {
    const Text place = std::to_string(number);
    const Text posts =
        run.ask(tag ? tag_posts + place + "&count=40&order=" + order + "&before_timestamp="
                    : "/rest/2/sites/" + site + "/posts?count=40&page=" + place + "&before_timestamp=0",
                {"\"author_id\"", "[]"});
    run.add_rows(posts_in(run, posts, owner, tag));
  }
}

void list_albums(AlbumRun& run) {
  const Text address = run.typed_address();
  if (!contains(address, run.host("domain", "tuchong.com")))
    return run.refuse(
        "请输入正确的图虫摄影师网址！\r\n\r\n如：https://sunset.tuchong.com/ 或 "
        "https://tuchong.com/1234567/");
  run.clear_rows();
  const Text page = run.ask_page(address, {"site_id", "/tags/"});
  const Text owner = owner_of(page);
  list_posts(run, page, owner);
  std::vector<Album> albums;
  const Lacking lacking = contains(address, "/tags/") ? Lacking::is_fine : Lacking::holds;
  for (const Text& album : entries(run.ask_page("/albums/", {"albums-wrap col-item", "site_id"}, lacking),
                                   "albums-wrap col-item", ""))
    albums.push_back({.title = text_between_markers(album, "title\">", "</span>"),
                      .count = replace(text_between_markers(album, "count\">", "</span>"), "张", ""),
                      .url = text_between_markers(album, "href=\"", "\""),
                      .cover = text_between_markers(album, "data-lazy-url=\"", "\""),
                      .owner = owner});
  run.add_rows(albums);
}

void save(AlbumRun& run, const std::vector<Text>& pictures) {
  std::vector<Shot> shots;
  for (const Text& picture : pictures)
    shots.push_back(
        {.url = picture, .name = run.ticked("original_names") ? before(last_part(picture), ".") : Text{}});
  run.save(shots);
}

void fetch_album(AlbumRun& run, Album& album) {
  const Text address = album.url.ends_with('/') ? album.url.substr(0, album.url.size() - 1) : album.url;
  const auto known = album.more.find("pictures");
  const bool post = known != album.more.end();
  run.open(album,
           {"图虫_" + album.owner, post ? "图博" : "相册", Text(last_part(address)) + "_" + name_of(album)});
  if (post) return save(run, lines(known->second));
  const Text images = replace(address, "albums/", "rest/2/albums/") + "/images?count=20&page=";
  for (int number = 1; run.has_page(number); ++number) {
    const Text page = run.ask(images + std::to_string(number), {"\"user_id\"", "[]"});
    std::vector<Text> pictures;
    for (const Text& picture : json_values(page, "g")) pictures.push_back(full_picture(picture));
    save(run, pictures);
  }
}

}  // namespace

extern const AlbumSite download_tuchong_albums{.key = "tuchong",
                                               .list = list_albums,
                                               .bottom_row_first = true,
                                               .fetch = fetch_album,
                                               .album_marks = {"/albums/"}};
