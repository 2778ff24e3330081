// Weishang: albums of posts, which an interface gives page by page.
#include <algorithm>

#include "albums/common/album.h"
#include "toolkit/clock.h"
#include "toolkit/records.h"

namespace {

constexpr View table_head = "日期\t描述\t路径\t数量\t原图";

// The site has several domains. Each answers for its own albums, and a login holds for it alone.
Address site_of(const AlbumRun& run, View album = {}) {
  for (const Text domain : {"wsxcme.com", "wecatalog.cn", "wegooooo.com"})
    if (("." + host_of(album)).ends_with("." + domain)) return Address::own("www." + domain);
  return run.host("site", "www.szwego.com");
}

// The part of the host that all addresses of a domain have: ".szwego.".
Text site_mark(const Text& site) {
  const std::vector<Text> labels = split(site, ".");
  return labels.size() < 2 ? site : "." + labels[labels.size() - 2] + ".";
}

struct Target {  // What an address on the site names.
  Text album, tag, group;
};

Target target_of(const Text& address) {
  const bool part = contains(address, "goods_list/");
  const auto id = [&](View mark) {
    return before(replace(text_between_markers(address + "/", mark, "/"), "?", "&"), "&");
  };
  Target target{.album = id("shop_detail/"), .tag = {}, .group = {}};
  for (const View mark : {"goods_list/", "weshop/store/"})
    if (target.album.empty()) target.album = id(mark);
  const Text tag = part ? text_between_markers(address, "[", "]") : Text{};
  if (!tag.empty()) target.tag = "[" + tag + "]";
  if (part && tag.empty()) target.group = text_between_markers(address + "/", target.album + "/", "/");
  return target;
}

std::vector<Album> addresses(AlbumRun& run) {
  std::vector<Album> albums =
      run.typed_albums({site_mark(site_of(run)), "shop_detail/", "goods_list/", "weshop/store/"});
  for (Album& album : albums) album.title = target_of(album.url).album;
  if (albums.empty()) {
    run.refuse("请复制正确的微商相册网址！");
  } else if (!run.ticked("pictures") && !run.ticked("videos")) {
    run.refuse("您要下载图片还是小视频？请最少选择一项！");
  }
  return albums;
}

struct Post {
  // `time` is in seconds or milliseconds, as the site has it.
  Text id{}, time{}, description{}, link{}, video{};
  std::vector<Text> pictures{};
};

std::vector<Post> posts_in(const Text& page) {
  std::vector<Post> posts;
  for (const Text& entry : json_items(json_value(page, "items"))) {
    Post post{.id = json_value(entry, "goods_id"),
              .time = json_value(entry, "time_stamp"),
              .description = replace(replace(json_value(entry, "title"), "\n", " "), "?", ""),
              .link = json_value(entry, "link"),
              .video = json_value(entry, "videoUrl")};
    for (const Text& file : json_items(json_value(entry, "imgsSrc")))
      if (!contains_any(file, {".mp4", "/pvod/"})) {
        // The address without "?imageView2" is that of the large picture.
        post.pictures.push_back(before(file, "?imageView2"));
      } else if (post.video.empty()) {
        post.video = file;
      }
    posts.push_back(std::move(post));
  }
  return posts;
}

std::time_t time_of(const Post& post) {
  const double time = number(post.time);
  return static_cast<std::time_t>(time > 1e11 ? time / 1000 : time);
}

// One way through an album: all posts, or those with a video.
class Pass {
 public:
  Pass(AlbumRun& run, Album& album, bool videos) : run_(run), album_(album), videos_(videos) {
    if (videos_ && by_kind()) run_.value("posts").clear();
  }

  void save_posts() {
    const auto [first, last] = run_.page_range();
    // The first page begins with posts that the shop has pinned; they come again in their own place.
    Text next = "&timestamp=-1";
    std::set<Text> seen;
    // Each page leads to the next one, so the pages in front of `first` are read, too.
    for (int number = 1; number <= last && run_.going(); ++number) {
      if (number > 1) run_.wait(std::chrono::seconds(1));
      const Text page = this->page(next);
      const std::vector<Post> posts = posts_in(page);
      for (const Post& post : posts)
        if (run_.going() && seen.insert(post.id).second && number >= first &&
            run_.is_new((videos_ ? "视频" : "图片") + post.id))
          videos_ ? save_video(post) : save_post(post);
      run_.page_done(number, last);
      next = "&slipType=1&timestamp=" + json_value(page, "pageTimestamp");
      const bool has_more = json_value(page, "isLoadMore") == "true" && !posts.empty();
      if (!has_more || !seen.insert(next).second) return;
    }
    if (run_.going()) run_.remark("只下载了前 " + std::to_string(last) + " 页，后面还有。");
  }

 private:
  Request question(const Text& place) const {
    const Target target = target_of(album_.url);
    const bool is_part = !videos_ && contains(album_.url, "goods_list/");
    const Text keyword = percent_encode(run_.text("keyword"));
    return {.url = "https://" + site_of(run_, album_.url) + "/album/personal/" +
                   (videos_   ? "video"
                    : is_part ? "image"
                              : "all") +
                   "?albumId=" + target.album + "&searchValue=" + keyword +
                   "&searchImg=&startDate=" + run_.text("first_date") + "&endDate=" + run_.text("last_date") +
                   "&sourceId=&requestDataType=" +
                   (target.group.empty() ? "" : "&tagGroupId=" + target.group) + place,
            .post = is_part,
            .body = is_part ? "tagList=" + url_encode(target.tag.empty() ? "[]" : target.tag) : Text{},
            .headers = {"Referer: " + before(album_.url, "#")}};
  }

  Text page(const Text& place) {
    const Marks answers{"\"errcode\":"};
    Text page = run_.ask(question(place), answers);
    // The site may log the browser in as a guest, which isn't enough: then the user is asked once more.
    for (int logins = 0; logins < 2 && json_value(page, "errcode") == "9" && log_in(); ++logins)
      page = run_.ask(question(place), answers);
    const Text refusal = json_value(page, "errcode");
    if (!page.empty() && refusal != "0")
      run_.lacks_something(refusal == "9"      ? "没有登录微商相册，无法下载。"
                           : refusal == "1019" ? "这个微商相册已关闭。"
                                               : "");
    if (run_.folder().empty() && contains(page, "\"goods_id\"")) {
      const Text name = json_value(json_value(page, "targetAlbum"), "name");
      open_album(name.empty() ? json_value(page, "shop_name") : name);
    }
    return page;
  }

  // The login is done when the site's cookie holds another token than before.
  bool log_in() {
    const auto token = [this, site = site_of(run_, album_.url)] {
      return run_.cookie(View(site).substr(site.find('.') + 1), "token");
    };
    const auto is_in = [=, before = token()](View) { return token() != before; };
    const PageRequest page{album_.url, {.ready = is_in, .hint = "请登录微商相册"}};
    return !run_.kept_out() && run_.browser(page).end == BrowserPage::End::ready;
  }

  void open_album(const Text& name) {
    if (!name.empty()) album_.title = name;
    run_.open(whole_album(), {name_of(album_)});
    run_.value("folder") = path_in_text(run_.folder());
  }

  // The album itself, also when the user typed the address of one of its groups.
  Album whole_album(View part = {}) const {
    return {.title = album_.title, .url = target_of(album_.url).album + Text(part)};
  }

  Path album_folder() const { return path_from_text(run_.value("folder")); }
  bool flat() const { return run_.text("layout") == "不分类"; }
  bool by_kind() const { return run_.text("layout") == "二级分类"; }
  bool with_videos() const { return run_.ticked("videos") && !run_.ticked("videos_apart"); }

  // The end of the post's link tells posts with the same words apart.
  static Text end_of_link(const Post& post) {
    return post.link.substr(post.link.size() - std::min<std::size_t>(5, post.link.size()));
  }

  static Text title_of(const Post& post) { return title_to_file_name(post.description) + end_of_link(post); }

  Album row_of(const Post& post, const Text& kind, std::size_t count) {
    Text& number = run_.value("posts");
    number = std::to_string(static_cast<int>(::number(number)) + 1);
    return {.title = title_of(post),
            .count = std::to_string(count),
            .url = whole_album("#" + post.id).url,  // Several posts may have one link.
            .more = {{"number", number}, {"kind", kind}}};
  }

  Text folder_name(const Post& post, const Album& row) const {
    return (run_.ticked("date_folders") ? time_stamp("%Y-%m-%d_", time_of(post)) : "") +
           (run_.ticked("number_folders") ? row.more.at("number") + "_" : "") + row.title;
  }

  void save_post(const Post& post) {
    const Text video = with_videos() && post.video.size() >= 10 ? post.video : Text{};
    Album row = row_of(post, video.empty() ? "图片" : "混合", post.pictures.size());
    if (flat()) {
      run_.open(whole_album(), {name_of(album_)});
    } else {
      const Path pictures = album_folder() / to_path(with_videos() ? "图片及视频" : "图片");
      run_.open_in(by_kind() ? pictures : album_folder(), row, folder_name(post, row));
    }
    run_.add_row(row);
    write_record(post, row);
    std::vector<Shot> shots;
    if (!video.empty()) shots.push_back({.url = video, .name = end_of_link(post), .video = true});
    for (int number = 0; const Text& picture : post.pictures)
      shots.push_back({.url = picture, .name = flat() ? Text{} : std::to_string(++number)});
    end(row, shots);
    Text addresses;
    for (const Shot& shot : shots) addresses += complete_address(album_.url, shot.url) + ";";
    add_to_table(post, run_.folder(), row.count, addresses);
  }

  void save_video(const Post& post) {
    Album row = row_of(post, "视频", 1);
    by_kind() ? run_.open_in(album_folder(), whole_album("#视频"), "视频")
              : run_.open(whole_album(), {name_of(album_)});
    run_.add_row(row);
    const bool on_site = contains_any(
        post.video, {site_mark(site_of(run_)).substr(1), site_mark(site_of(run_, album_.url)).substr(1)});
    if (on_site) {
      end(row, {{.url = post.video, .name = folder_name(post, row), .ending = ".mp4", .video = true}});
    } else {
      run_.change_row(row, "state", "未下载");
    }
    add_to_table(post, run_.file_of(post.video), row.count, post.video);
  }

  void end(const Album& row, const std::vector<Shot>& shots) {
    const int missing = run_.save(shots);
    run_.change_row(row, "state",
                    missing > 0         ? std::to_string(missing) + "个下载失败"
                    : run_.stop_asked() ? "已停止"
                                        : "完成");
  }

  void add_to_table(const Post& post, const Path& place, const Text& count, const Text& addresses) {
    if (!run_.ticked("table")) return;
    run_.add_to_table(album_folder() / to_path(name_of(album_) + ".xls"), table_head,
                      table_row({datetime_to_text(time_of(post)), videos_ ? title_of(post) : post.description,
                                 path_in_text(place), count, addresses}));
  }

  void write_record(const Post& post, const Album& row) {
    Text record;
    if (run_.ticked("record_date")) record += datetime_to_text(time_of(post)) + "\r\n\r\n";
    if (run_.ticked("record_description")) record += post.description + "\r\n\r\n\r\n";
    if (run_.ticked("record_address")) record += post.link;
    if (!record.empty()) run_.write_text(row, row.title + ".txt", record);
  }

  AlbumRun& run_;
  Album& album_;
  const bool videos_;
};

void fetch_album(AlbumRun& run, Album& album) {
  if (!run.ticked("pictures") && !run.ticked("videos_apart"))
    return run.lacks_something("只下载小视频时，请勾选“单独下载视频”。");
  run.send({.url = album.url});  // The interface answers only visitors who have opened the album's page.
  if (run.ticked("pictures")) Pass(run, album, false).save_posts();
  if (run.ticked("videos") && run.ticked("videos_apart")) Pass(run, album, true).save_posts();
}

}  // namespace

extern const AlbumSite download_weishang_albums{.key = "weishang",
                                                .albums = addresses,
                                                .fetch = fetch_album,
                                                .numbers_run_on = true,
                                                .words = {.done = "完成"}};
