// QQ albums, behind the user's own login. Every request bears a token made of a login cookie.
#include "albums/common/album.h"
#include "toolkit/clock.h"

namespace {

constexpr std::size_t photos_a_page = 24;  // at most

Text proxy(const AlbumRun& run, const Text& host, const Text& path) {
  return "https://" + run.host("proxy", "h5.qzone.qq.com") + "/proxy/domain/" + host + path;
}

Text token(View cookie) {
  std::uint32_t hash = 5381;
  for (const char c : cookie) hash = hash * 33 + static_cast<unsigned char>(c);
  return std::to_string(hash & 0x7fffffff);
}

Text login_token(const AlbumRun& run) {
  return token(run.cookie("qq.com", "skey"));
}

// The account that is logged in; "" on the login page.
Text account_in(View page) {
  if (contains(page, "<title>QQ空间-分享生活，留住感动</title>")) return {};
  const std::vector<Text> accounts = entries(page, "g_iLoginUin=", ";");
  const Text account = accounts.empty() ? Text{} : trim(replace(accounts.back(), "\"", ""));
  return number(account) > 0 ? account : Text{};
}

// "" when that fails.
Text log_in(AlbumRun& run, const Text& owner) {
  const auto is_in = [](View page) { return !account_in(page).empty(); };
  const BrowserPage page = run.browser({"https://" + run.host("space", "user.qzone.qq.com") + "/" + owner,
                                        {.ready = is_in,
                                         .needs_user = std::not_fn(is_in),
                                         .hint = "请先登录QQ，再用快速登录您的QQ空间并继续操作"}});
  Text account = account_in(page.source);
  if (account.empty()) account = run.setting("account", "");
  if (account.empty())
    run.refuse(page.end == BrowserPage::End::unreachable ? "QQ空间没有响应，请稍后再试。"
                                                         : "没有登录QQ，无法获取相册。");
  return account;
}

// The hosts that keep an owner's albums.
Text route(AlbumRun& run, const Text& owner) {
  const Text answer =
      run.ask("https://" + run.host("route", "route.store.qq.com") + "/GetRoute?UIN=" + owner +
                  "&type=json&version=2&json_esc=1&g_tk=" + login_token(run),
              {"\"default\""});
  return piece(answer, "photoDomainNameCallback(", "");
}

Text host_in(const Text& route, View kind) {
  return json_value(json_value(route, json_value(route, "default")), kind);
}

Text with_five_zeros(const Text& account) {
  const Text padded = "00000" + account;
  return padded.substr(padded.size() - std::min<std::size_t>(10, padded.size()));
}

// Without it the longer one below does.
Text first_list(AlbumRun& run, const Text& owner, const Text& account) {
  return run.ask(proxy(run, host_in(route(run, owner), "p"), "/fcgi-bin/fcg_list_album_v2") +
                     "?inCharset=gbk&outCharset=gbk&hostUin=" + owner +
                     "&notice=0&callbackFun=&format=jsonp&plat=qzone&source=qzone&appid=4&uin=" +
                     with_five_zeros(account) + "&g_tk=" + login_token(run),
                 {"\"albumnum\""}, Lacking::is_fine);
}

// For owners with more albums than the first list tells.
Text paged_list(AlbumRun& run, const Text& owner, const Text& account) {
  const Text key = run.cookie("qzone.qq.com", "p_skey");
  if (key.empty()) return {};
  const Text address =
      proxy(run, run.host("album_list", "photo.qzone.qq.com"), "/fcgi-bin/fcg_list_album_v3") +
      "?g_tk=" + token(key) + "&callback=shine0_Callback&t=688636587&hostUin=" + owner + "&uin=" + account +
      "&appid=4&inCharset=utf-8&outCharset=utf-8&source=qzone&plat=qzone&format=jsonp&notice=0&filter=1"
      "&handset=4&pageNumModeSort=40&pageNumModeClass=15&needUserInfo=1&idcNum=4&callbackFun=shine0&_=" +
      std::to_string(current_time_millis());
  const Text photo_page = proxy(
      run, run.host("photo_page", "qzs.qq.com"),
      "/qzone/photo/v7/page/photo.html?init=photo.v7/module/albumList/index&navBar=1&g_iframedescend=1");
  Text lists;
  for (double next = 0, all = 1; next < all && run.going();) {
    const Text start = next > 0 ? "&pageStart=" + number_text(next) + "&pageNum=56" : Text{};
    const Text list = run.ask({.url = address + start, .headers = picture_headers(photo_page)},
                              {"\"allowAccess\"", "\"albumsInUser\""});
    lists += list;
    all = std::max(all, number(json_value(list, "albumsInUser")));
    const double following = number(json_value(list, "nextPageStartModeSort"));
    if (following <= next) break;
    next = following;
  }
  return lists;
}

void list_albums(AlbumRun& run) {
  const Text owner = replace(run.text("address"), " ", "");
  run.change("address", owner);
  if (owner.size() < 5 || owner.size() > 15 || owner.find_first_not_of("0123456789") != Text::npos)
    return run.refuse("请输入正确的QQ号");
  run.clear_rows();
  const Text account = log_in(run, owner);
  if (account.empty()) return;
  Text list = first_list(run, owner, account);
  const bool whole = number(json_value(list, "pic_num")) >= number(json_value(list, "albumnum"));
  if (!whole || !contains(list, "\"allowAccess\"")) {
    const Text longer = paged_list(run, owner, account);
    if (longer.empty() && (!whole || list.empty())) run.lacks_something({});
    if (!longer.empty()) list = longer;
  }
  std::vector<Album> albums;
  for (const Text& album : entries(list, "\"allowAccess\"", "")) {
    const Text id = json_value(album, "id"), name = json_value(album, "name"),
               cover = json_value(album, "pre");
    if (!cover.empty())
      albums.push_back({.title = name.empty() ? id : name,
                        .count = json_value(album, "total"),
                        .url = id,
                        .cover = cover,
                        .owner = owner,
                        .more = {{"account", account}}});
  }
  run.add_rows(albums);
}

struct Photo {
  Text url, raw, name, time, description;
};

std::vector<Photo> photos_in_xml(const Text& list) {
  std::vector<Photo> photos;
  for (const Text& photo : entries(list, "<pic>", "")) {
    const auto field = [&](const Text& name) {
      const Text text = text_between_markers(photo, "<" + name + ">", "</" + name + ">");
      return text.starts_with("<![CDATA[") ? text_between_markers(text, "<![CDATA[", "]]>") : text;
    };
    photos.push_back({field("url"), field("raw"), field("name"), field("uploadtime"), field("desc")});
  }
  return photos;
}

std::vector<Photo> photos_in_json(const Text& page) {
  std::vector<Photo> photos;
  for (const Text& photo : entries(page, "\"batchId\"", "")) {
    const auto field = [&](View name) { return json_value(photo, name); };
    photos.push_back({field("url"), field("raw"), field("name"), field("uploadtime"), field("desc")});
  }
  return photos;
}

constexpr View no_login = "您尚未登录";

Text json_page(AlbumRun& run, const Album& album, const Text& route, std::size_t start) {
  return run.ask(proxy(run, host_in(route, "s"), "/fcgi-bin/cgi_list_photo") + "?g_tk=" + login_token(run) +
                     "&callback=shine0_Callback&t=" + std::to_string(random_between(123456789, 999999999)) +
                     "&mode=0&idcNum=" + json_value(route, "idcno") + "&hostUin=" + album.owner +
                     "&topicId=" + album.url + "&noTopic=0&uin=" + album.more.at("account") +
                     "&pageStart=" + std::to_string(start) +
                     "&pageNum=24&skipCmtCount=0&singleurl=1&batchId=&notice=0&appid=4&inCharset=utf-8"
                     "&outCharset=utf-8&source=qzone&plat=qzone&outstyle=json&format=jsonp&json_esc=1"
                     "&callbackFun=shine0&_=" +
                     std::to_string(current_time_millis()),
                 {"\"batchId\"", "\"photoList\"", Text(no_login)});
}

Shot shot_of(const AlbumRun& run, const Photo& photo) {
  Text address = replace(photo.url, "psbe?", "psb?");
  if (run.ticked("originals")) {
    if (!photo.raw.empty()) address = photo.raw;
    const Text host = text_between_markers(address, "//", "/");
    address = replace(address, "//" + host + "/", "//" + run.host("originals", "r.photo.store.qq.com") + "/");
  }
  return {.url = address, .name = photo.name, .numbered = true, .ending = ".jpg"};
}

// Returns what the album's text file tells of them.
Text save(AlbumRun& run, const std::vector<Photo>& photos) {
  Text notes;
  std::vector<Shot> shots;
  for (const Photo& photo : photos) {
    if (photo.url.empty() && photo.raw.empty()) continue;
    shots.push_back(shot_of(run, photo));
    notes += photo.time + "\r\n" + photo.name + "\r\n" + photo.description + "\r\n\r\n\r\n";
  }
  run.save(shots);
  return notes;
}

void fetch_album(AlbumRun& run, Album& album) {
  run.open(album, {"QQ" + album.owner + "的相册", std::to_string(run.place()) + "_" + name_of(album)});
  // Without this list the pages below do.
  const std::vector<Photo> photos =
      photos_in_xml(run.ask(proxy(run, run.host("photos", "plist.photo.qq.com"), "/fcgi-bin/fcg_list_photo") +
                                "?uin=" + album.owner + "&albumid=" + album.url,
                            {"<pic>"}, Lacking::is_fine));
  const Text route = photos.empty() ? ::route(run, album.owner) : Text{};
  Text notes = photos.empty() ? Text{} : save(run, photos);
  std::size_t start = 0;
  for (int number = 1; photos.empty() && run.has_page(number); ++number) {
    if (number > 1) run.wait(std::chrono::milliseconds(random_between(1111, 3333)));
    const Text page = json_page(run, album, route, start);
    if (contains(page, no_login)) {
      run.lacks_something("登录超时，请重新获取相册。");
      break;
    }
    const std::vector<Photo> more = photos_in_json(page);
    notes += save(run, more);
    start += page.empty() ? photos_a_page : more.size();
  }
  if (run.read_to_its_end()) run.write_text(album, name_of(album) + ".txt", notes);
}

// Where the user answers the questions that guard some albums.
void open_space(AlbumRun& run) {
  run.show_browser("https://" + run.host("space", "user.qzone.qq.com") + "/" +
                   replace(run.text("address"), " ", "") + "/4");
}

}  // namespace

extern const AlbumSite download_qq_albums{.key = "qq",
                                          .list = list_albums,
                                          .visit = open_space,
                                          .bottom_row_first = true,
                                          .fetch = fetch_album,
                                          .words = {.nothing_to_do = "还未选择要下载的相册呢？"}};
