// QQ albums, behind the user's own login. Each request carries a token that is made of a login cookie.
#include "albums/common/album.h"
#include "toolkit/clock.h"

namespace {

constexpr std::size_t photos_a_page = 30;  // A page has at most so many photos.
constexpr int albums_a_page = 40;

// The account that is logged in; "": this is the login page.
Text account_in(View page) {
  if (contains(page, "<title>QQ空间-分享生活，留住感动</title>")) return {};
  const std::vector<Text> accounts = entries(page, "g_iLoginUin=", ";");
  const Text account = accounts.empty() ? Text{} : trim(replace(accounts.back(), "\"", ""));
  return number(account) > 0 ? account : Text{};
}

// Returns the user's account, or "" when he didn't log in.
Text log_in(AlbumRun& run, const Text& owner) {
  const auto is_in = [](View page) { return !account_in(page).empty(); };
  const BrowserPage page =
      run.browser({"https://" + run.host("space", "user.qzone.qq.com") + "/" + owner,
                   {.ready = is_in, .hint = "请先登录QQ，再用快速登录您的QQ空间并继续操作"}});
  Text account = account_in(page.source);
  if (account.empty()) account = run.setting("account", "");
  if (account.empty())
    run.refuse(page.end == BrowserPage::End::unreachable ? "QQ空间没有响应，请稍后再试。"
                                                         : "没有登录QQ，无法获取相册。");
  return account;
}

Text token(View cookie) {
  std::uint32_t hash = 5381;
  for (const char c : cookie) hash = hash * 33 + static_cast<unsigned char>(c);
  return std::to_string(hash & 0x7fffffff);
}

struct Question {
  Text owner, account;  // Whose albums they are, and who asks for them.
  View list;
  Text which;
};

// Returns "" when no answer came or the login has ended.
Text ask(AlbumRun& run, const Question& question, Marks marks) {
  const Text login_ended = "\"code\":-3000";
  marks.push_back(login_ended);
  const Text page =
      run.ask("https://" + run.host("space", "user.qzone.qq.com") + "/proxy/domain/" +
                  run.host("albums", "photo.qzone.qq.com") + "/fcgi-bin/" + Text(question.list) +
                  "?g_tk=" + token(run.cookie("qzone.qq.com", "p_skey")) +
                  "&callback=shine0_Callback&callbackFun=shine0&hostUin=" + question.owner +
                  "&uin=" + question.account +
                  "&appid=4&inCharset=utf-8&outCharset=utf-8&source=qzone&plat=qzone&format=jsonp&notice=0" +
                  question.which,
              marks);
  if (!contains(page, login_ended)) return page;
  run.lacks_something("登录超时，请重新获取相册。");
  return {};
}

void list_albums(AlbumRun& run) {
  const Text owner = replace(run.text("address"), " ", "");
  run.change("address", owner);
  if (owner.size() < 5 || owner.size() > 15 || owner.find_first_not_of("0123456789") != Text::npos)
    return run.refuse("请输入正确的QQ号");
  run.clear_rows();
  const Text account = log_in(run, owner);
  int all = account.empty() ? 0 : 1;
  for (int start = 0; start < all && run.going(); start += albums_a_page) {
    // "mode=2" gives all albums in one list. Sorted by classes, the list would hold only some albums of each
    // class.
    const Text page = ask(run,
                          {owner, account, "fcg_list_album_v3",
                           "&filter=1&handset=4&needUserInfo=1&idcNum=4&mode=2&sortOrder=2&pageStart=" +
                               std::to_string(start) + "&pageNum=" + std::to_string(albums_a_page)},
                          {"\"albumListModeSort\"", "\"albumsInUser\":0"});
    all = static_cast<int>(number(json_value(page, "albumsInUser")));
    std::vector<Album> albums;
    for (const Text& album : json_items(json_value(page, "albumListModeSort"))) {
      const Text id = json_value(album, "id"), name = json_value(album, "name");
      albums.push_back({.title = name.empty() ? id : name,
                        .count = json_value(album, "total"),
                        .url = id,
                        .cover = json_value(album, "pre"),
                        .owner = owner,
                        .more = {{"account", account}, {"access", json_value(album, "allowAccess")}}});
    }
    run.add_rows(albums);
  }
  // The site also counts a few albums that it doesn't show, but never a whole page of them.
  if (run.rows() + albums_a_page <= all) run.lacks_something({});
}

Shot film_of(AlbumRun& run, const Album& album, const Text& photo) {
  const Text key = json_value(photo, "lloc");
  const Text films = ask(run,
                         {album.owner, album.more.at("account"), "cgi_floatview_photo_list_v2",
                          "&topicId=" + album.url + "&picKey=" + url_encode(key)},
                         {"\"video_url\""});
  // The answer also holds the photos beside the one that was asked for.
  const Text film = json_value(from_last(films, "\"" + key + "\""), "video_url");
  if (film.empty()) run.lacks_something({});
  return {.url = before(film, "?"),
          .from = {film},
          .name = json_value(photo, "name"),
          .numbered = true,
          .video = true};
}

// The photo's addresses, the largest size first.
std::vector<Text> addresses_of(const AlbumRun& run, const Text& photo) {
  const Text shown = json_value(photo, "url");
  if (!run.ticked("originals")) return {shown};
  std::vector<Text> addresses;
  for (const auto& [key, there] : {std::pair("raw", "raw_upload"), {"origin_url", "origin_upload"}})
    if (json_value(photo, there) == "1") addresses.push_back(json_value(photo, key));
  Text larger = shown;
  const std::size_t size = larger.rfind('/') + 1;  // The letter behind the last "/" names the size.
  if (size < larger.size() && (larger[size] == 'b' || larger[size] == 'o')) larger[size] = 'r';
  addresses.insert(addresses.end(), {larger, shown});
  return addresses;
}

// Returns the names, dates and descriptions of the photos, for the album's text file.
Text save(AlbumRun& run, const Album& album, const std::vector<Text>& photos) {
  Text notes;
  std::vector<Shot> shots;
  for (const Text& photo : photos) {
    const Text name = json_value(photo, "name");
    const std::vector<Text> addresses = addresses_of(run, photo);
    // The site doesn't always name the larger sizes, so the original is known by the address that it shows.
    const Text& shown = addresses.back();
    shots.push_back({.url = shown,
                     .original = shown + "#original",
                     .from = addresses,
                     .name = name,
                     .numbered = true,
                     .ending = ".jpg"});
    if (contains_any(json_value(photo, "is_video"), {"1", "true"}))
      shots.push_back(film_of(run, album, photo));
    notes +=
        json_value(photo, "uploadtime") + "\r\n" + name + "\r\n" + json_value(photo, "desc") + "\r\n\r\n\r\n";
  }
  run.save(shots);
  return notes;
}

void fetch_album(AlbumRun& run, Album& album) {
  run.open(album, {"QQ" + album.owner + "的相册", std::to_string(run.album_number()) + "_" + name_of(album)});
  Text notes;
  std::size_t start = 0;
  for (int number = 1; run.has_page(number); ++number) {
    if (number > 1) run.wait(std::chrono::milliseconds(random_between(1111, 3333)));
    const Text page = ask(
        run,
        {album.owner, album.more.at("account"), "cgi_list_photo",
         "&mode=0&noTopic=0&skipCmtCount=0&singleurl=1&batchId=&outstyle=json&json_esc=1&topicId=" +
             album.url + "&pageStart=" + std::to_string(start) + "&pageNum=" + std::to_string(photos_a_page)},
        {"\"photoList\""});
    const std::vector<Text> photos = json_items(json_value(page, "photoList"));
    notes += save(run, album, photos);
    start += page.empty() ? photos_a_page : photos.size();
  }
  if (run.read_to_its_end())
    run.write_text(album, name_of(album) + ".txt", notes);
  else if (album.more.at("access") == "0")
    run.lacks_something("有相册要主人授权，请先点“进入相册”。");
}

// Opens the page where the user answers the questions that guard some albums.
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
