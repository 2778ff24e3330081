// Weishang: albums of posts. An interface gives a page of them that follows the time of the last one seen.
#include <algorithm>

#include "albums/common/album.h"
#include "toolkit/clock.h"
#include "toolkit/records.h"

namespace {

constexpr View table_head = "日期\t描述\t路径\t数量\t原图";

Text site_of(const AlbumRun& run) {
  return run.host("site", "www.szwego.com");
}

// ".szwego.", of whichever host the site has.
Text site_mark(const AlbumRun& run) {
  const std::vector<Text> labels = split(site_of(run), ".");
  return labels.size() < 2 ? site_of(run) : "." + labels[labels.size() - 2] + ".";
}

struct Target {  // what an address names
  Text album, tag, group;
};

Target target_of(const Text& address) {
  const bool part = contains(address, "goods_list/");
  const auto id = [&](View mark) {
    return before(replace(text_between_markers(address + "/", mark, "/"), "?", "&"), "&");
  };
  Target target{.album = id("shop_detail/"), .tag = {}, .group = {}};
  if (target.album.empty()) target.album = id("goods_list/");
  const Text tag = part ? text_between_markers(address, "[", "]") : Text{};
  if (!tag.empty()) target.tag = "[" + tag + "]";
  if (part && tag.empty()) target.group = text_between_markers(address + "/", target.album + "/", "/");
  return target;
}

std::vector<Album> addresses(AlbumRun& run) {
  std::vector<Album> albums = run.typed_albums({site_mark(run), "shop_detail/", "goods_list/"});
  for (Album& album : albums) album.title = target_of(album.url).album;
  if (albums.empty()) {
    run.refuse("请复制正确的微商相册网址！");
  } else if (!run.ticked("pictures") && !run.ticked("videos")) {
    run.refuse("您要下载图片还是小视频？请最少选择一项！");
  }
  return albums;
}

struct Post {
  Text time{}, description{}, link{}, video{};  // time: as the site has it
  std::vector<Text> pictures{};
};

std::vector<Text> entries_in(const Text& page) {
  return json_items(json_value(page, "goods_list"));
}

// Lists of videos name them by another key, and some posts have both.
std::vector<Post> posts_in(const Text& page, bool videos) {
  const View key = videos ? "videoUrl" : "videoURL", other_key = videos ? "videoURL" : "videoUrl";
  std::vector<Post> posts;
  for (const Text& entry : entries_in(page)) {
    Post post{.time = json_value(entry, "time_stamp"),
              .description = replace(replace(json_value(entry, "title"), "\n", " "), "?", ""),
              .link = json_value(entry, "link"),
              .video = json_value(entry, key),
              .pictures = json_items(json_value(entry, "imgsSrc"))};
    if (post.video.empty()) post.video = json_value(entry, other_key);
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
    const Text query = this->query();
    const auto [first, last] = run_.page_range();
    Text latest;
    std::set<Text> seen;  // a page may begin with the last post of the one before
    // Each page leads to the next one, so those in front of the first are read, too.
    for (int page = 1; page <= last && run_.going(); ++page) {
      const std::vector<Post> posts = posts_in(this->page(query, latest), videos_);
      const std::size_t known = seen.size();
      for (const Post& post : posts)
        if (const Text key = post.time + post.link + post.description;
            run_.going() && seen.insert(key).second && page >= first &&
            run_.is_new((videos_ ? "视频" : "图片") + key))
          videos_ ? save_video(post) : save_post(post);
      run_.page_done(page, last);
      if (seen.size() == known) return;
      latest = posts.back().time;
    }
  }

 private:
  Text query() const {
    const Target target = target_of(album_.url);
    const Text dates =
        "&search_img=&start_date=" + run_.text("first_date") + "&end_date=" + run_.text("last_date");
    const Text keyword = percent_encode(gbk_to_utf8(run_.text("keyword")));
    if (!videos_ && contains(album_.url, "goods_list/"))
      return "?act=tag_list&shop_id=" + target.album + "&tag_id=" + url_encode(target.tag) +
             "&group_id=" + target.group + "&search_value=" + dates + "&from_id=";
    return (videos_ ? "?act=single_album&query_type=video&shop_id=" : "?act=single_album&shop_id=") +
           target.album + "&search_value=" + keyword + dates + "&tag=[]";
  }

  Text page(const Text& query, const Text& latest) {
    const Text address = "https://" + site_of(run_) + "/service/album/get_album_themes_list.jsp" + query +
                         (videos_ ? "&page_index=1" : "&from_id=&slip_type=1&page_index=1") +
                         (latest.empty() ? "" : "&time_stamp=" + latest) +
                         "&_=" + std::to_string(current_time_millis());
    const Text refusal = "系统优化成功，请重新登陆";
    const Marks marks{"\"goods_list\":[", refusal};
    Text page = run_.ask(address, marks);
    if (contains(page, refusal)) {
      run_.send({.url = album_.url});
      page = run_.ask(address, marks);
      if (contains(page, refusal)) run_.lacks_something("网站要求重新登录，请稍后再试。");
    }
    if (run_.folder().empty() && !entries_in(page).empty()) open_album(json_value(page, "shop_name"));
    return page;
  }

  void open_album(const Text& name) {
    if (!name.empty()) album_.title = name;
    run_.open(whole_album(), {name_of(album_)});
    run_.value("folder") = path_in_text(run_.folder());
  }

  // Addresses of its groups lead to the same album.
  Album whole_album(View part = {}) const {
    return {.title = album_.title, .url = target_of(album_.url).album + Text(part)};
  }

  Path album_folder() const { return path_from_text(run_.value("folder")); }
  bool flat() const { return run_.text("layout") == "不分类"; }
  bool by_kind() const { return run_.text("layout") == "二级分类"; }
  bool with_videos() const { return run_.ticked("videos") && !run_.ticked("videos_apart"); }

  // Keeps posts with the same words apart.
  static Text end_of_link(const Post& post) {
    return post.link.substr(post.link.size() - std::min<std::size_t>(5, post.link.size()));
  }

  static Text title_of(const Post& post) { return title_to_file_name(post.description) + end_of_link(post); }

  Album row_of(const Post& post, const Text& kind, std::size_t count) {
    Text& number = run_.value("posts");
    number = std::to_string(static_cast<int>(::number(number)) + 1);
    return {.title = title_of(post),
            .count = std::to_string(count),
            .url = post.link.empty() ? whole_album("#" + post.time).url : post.link,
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
    const bool on_site = contains(post.video, site_mark(run_).substr(1));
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
  run.send({.url = album.url});  // the interface answers only those who saw the album's page
  run.wait(std::chrono::seconds(3));
  if (run.ticked("pictures")) Pass(run, album, false).save_posts();
  if (run.ticked("videos") && run.ticked("videos_apart")) Pass(run, album, true).save_posts();
}

}  // namespace

extern const AlbumSite download_weishang_albums{.key = "weishang",
                                                .albums = addresses,
                                                .fetch = fetch_album,
                                                .numbers_run_on = true,
                                                .words = {.done = "完成"}};
