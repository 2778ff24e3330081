// Each album site, from the typed address to the files. tests/README.md tells how to add one.
#include <algorithm>

#include "tests/support/album_sites.h"
#include "tests/support/album_world.h"
#include "tests/support/refusing_shop.h"
#include "tests/support/saved_files.h"
#include "tests/support/test_picture.h"
#include "toolkit/digest.h"
#include "toolkit/picture.h"

namespace {

class AlbumSites : public testing::TestWithParam<std::string> {};

// "address=…" and the like; the first empty line ends them.
void read_options(std::istream& file, AlbumOrder& order) {
  for (std::string line; std::getline(file, line) && !line.empty();) {
    const auto mark = line.find('=');
    order.options[line.substr(0, mark)] =
        std::regex_replace(line.substr(mark + 1), std::regex(R"(\\n)"), "\n");
  }
}

std::string row_line(const AlbumWorld::Row& row) {
  Text line = std::to_string(row.album.row + 1) + " | " + row.album.title + " | " + row.album.count + " | " +
              row.changed.at("state");
  if (row.has_cover) line += " | 封面";
  return line;
}

// As the names of dated folders begin.
std::set<std::string> times_since(std::time_t begin) {
  std::set<std::string> times;
  for (std::time_t time = begin; time <= std::time(nullptr); ++time)
    times.insert(time_stamp("%Y%m%d_%H%M%S", time));
  return times;
}

// Lists the site's albums and downloads them all, as its albums.txt asks, whose other lines are left.
std::istringstream prepare(AlbumWorld& world, const std::string& name) {
  std::istringstream expected(read_file(shops() / name / "albums.txt").value());
  read_options(expected, world.order);
  world.wishes.services = {world.order.options.begin(), world.order.options.end()};  // "site.role=host"
  if (!album_sites.at(name)->list) return expected;
  world.list(*album_sites.at(name));
  return expected;
}

TEST_P(AlbumSites, AlbumsComeWhole) {
  const TestShop shop(GetParam());
  AlbumWorld world;
  std::istringstream expected = prepare(world, GetParam());
  const std::time_t begin = std::time(nullptr);
  const Outcome outcome = world.run(*album_sites.at(GetParam()), AlbumWork::download);
  EXPECT_EQ(outcome.failed, 0);
  EXPECT_FALSE(outcome.try_again);
  EXPECT_TRUE(world.messages.empty());
  EXPECT_EQ(world.refused_pages, std::vector<Text>{});

  const auto requests = shop.requests();
  SavedFiles saved =
      saved_files(world.wishes.options.save_folder, sources(requests, *world.http), times_since(begin));
  for (const AlbumWorld::Row& row : world.rows) saved.lines.insert(row_line(row));
  const Text save = to_text(world.wishes.options.save_folder);
  for (const Text& line : world.log_lines)
    saved.lines.insert(
        std::regex_replace(replace(line, save, "SAVE"), std::regex(R"(\d+-\d+-\d+ \d+:\d+:\d+)"), "TIME"));
  saved.lines.insert(world.status_lines.back());
  expect_saved(expected, saved);
  if (HasFailure())
    for (const SeenRequest& request : requests) std::cout << request << "\n";
}

// How many files come of the site's albums; nothing when the user was told that something lacks.
std::optional<std::ptrdiff_t> whole(const std::string& name, AlbumWorld& world) {
  prepare(world, name);
  const bool listed = world.status_lines.empty() || !contains(world.status_lines.back(), "不");
  const Outcome outcome = world.run(*album_sites.at(name), AlbumWork::download);
  if (!listed || outcome.try_again || outcome.failed > 0 || !world.messages.empty()) return std::nullopt;
  const std::filesystem::recursive_directory_iterator saved(world.wishes.options.save_folder);
  return std::count_if(begin(saved), end(saved), [](const auto& entry) { return entry.is_regular_file(); });
}

TEST_P(AlbumSites, WhatARefusedPageTakesAwayIsTold) {
  const TestShop shop(GetParam());
  const auto http = std::make_shared<RefusingShop>();
  const auto whole = [&] {
    AlbumWorld world;
    world.http = http;
    return ::whole(GetParam(), world);
  };
  const auto all = whole();
  ASSERT_GT(all, 0);
  const std::map<Text, int> pages = http->pages;
  for (const auto& [page, times] : pages)
    for (const auto& [name, refusal] : refusals)
      for (int answers = 0; answers < std::min(times, 2); ++answers) {
        http->refused = page, http->refusal = refusal, http->answers_left = answers;
        EXPECT_EQ(whole().value_or(*all), *all) << name << " after " << answers << " answers: " << page;
      }
}

TEST(AlbumLogins, AnOutageIsNotTheUsersFault) {
  struct LeavingUser : AlbumWorld {
    BrowserPage get(const PageRequest& request, std::stop_token stop) override {
      BrowserPage page = AlbumWorld::get(request, stop);
      if (page.end == BrowserPage::End::ready) page = {.end = BrowserPage::End::closed};
      return page;
    }
  };
  const auto message = [](const std::string& site) {
    LeavingUser world;
    std::istringstream options(read_file(shops() / site / "albums.txt").value());
    read_options(options, world.order);
    world.run(*album_sites.at(site), album_sites.at(site)->list ? AlbumWork::list : AlbumWork::download);
    return world.messages.at(0);
  };
  for (const auto& [site, login] :
       {std::pair("weibo", "weibo.com/"), {"qq", "user.qzone.qq.com/123456789"}}) {
    TestShop shop(site);
    EXPECT_TRUE(contains(message(site), "没有登录"));
    shop.answer(login, {.status = 503});
    EXPECT_TRUE(contains(message(site), "没有响应"));
  }
}

TEST(AlbumLogins, OneInFrontOfAShopIsShownAndPassed) {
  struct Seller : AlbumWorld {
    BrowserPage get(const PageRequest& request, std::stop_token stop) override {
      shop.page("lanhai.1688.com/", "<title>蓝海</title>winport/b2b-2208011223344.html");
      return AlbumWorld::get(request, stop);
    }
    TestShop& shop;
    explicit Seller(TestShop& shop) : shop(shop) {}
  };
  TestShop shop("company");
  shop.page("lanhai.1688.com/", "<script>location.href='/_____tmd_____/page/login_jump';</script>");
  Seller world(shop);
  world.order.options = {{"address", "lanhai.1688.com"}};
  world.run(download_company_albums, AlbumWork::list);
  EXPECT_EQ(world.rows.size(), 2u);
}

// A login, a check or a password: the browser shows it, and what stood behind it comes.
TEST(AlbumLogins, WhatStandsInFrontOfAnAnswerIsShown) {
  struct Wall {
    const char *site, *in_front_of, *answer, *shown;
  };
  const Wall walls[] = {
      {"search", "image.baidu.com/search/acjson", "<title>百度安全验证</title>", "https://image.baidu.com/"},
      {"yupoo", "anna.x.yupoo.com/albums?page=2", "<p>主页已加密</p><title>又拍图片管家</title>",
       "https://anna.x.yupoo.com/albums?"},
      {"yupoo", "anna.x.yupoo.com/albums/102", "<form class='indexlock__main'><input name=code></form>",
       "https://anna.x.yupoo.com/albums/102"},
      {"weibo", "weibo.com/ajax/profile/getImageWall", R"({"ok":-100,"url":""})",
       "https://passport.weibo.com/"},
      {"tieba", "tieba.baidu.com/c/f/pb/page_pc?pn=2", R"({"page":{"total_page":2},"post_list":[]})",
       "https://passport.baidu.com/"},
      {"weishang", "www.szwego.com/album/personal/all", R"({"errcode":9,"errmsg":"login"})",
       "https://www.szwego.com/static/"}};
  struct Seller : AlbumWorld {
    BrowserPage get(const PageRequest& request, std::stop_token stop) override {
      if (!request.address.starts_with(wall)) return AlbumWorld::get(request, stop);
      seen = true;
      BrowserPage page = AlbumWorld::get(request, stop);
      page.end = passes ? BrowserPage::End::ready : BrowserPage::End::closed;
      return page;
    }
    const char* wall;
    bool passes, seen = false;
    Seller(const char* wall, bool passes) : wall(wall), passes(passes) {}
  };
  for (const Wall& wall : walls)
    for (const bool passes : {true, false}) {
      TestShop shop(wall.site);
      const Reply answer{.body = wall.answer};
      passes ? shop.once(wall.in_front_of, answer) : shop.answer(wall.in_front_of, answer);
      Seller seller(wall.shown, passes);
      EXPECT_EQ(whole(wall.site, seller).has_value(), passes) << wall.in_front_of;
      EXPECT_TRUE(seller.seen) << wall.in_front_of;
    }
}

TEST(AlbumLogins, EachQuestionGoesWithTheLogin) {
  for (const auto& [site, domain, question] :
       {std::tuple("search", "baidu.com", "image.baidu.com/search/acjson"),
        {"qq", "qzone.qq.com", "user.qzone.qq.com/proxy/domain/photo.qzone.qq.com/fcgi-bin/cgi_list_photo"},
        {"weibo", "weibo.com", "weibo.com/ajax/profile/getAlbumDetail"},
        {"tieba", "baidu.com", "tieba.baidu.com/c/f/frs/page_pc"},
        {"tieba", "baidu.com", "tieba.baidu.com/c/f/pb/page_pc"},
        {"weishang", "szwego.com", "www.szwego.com/album/personal/video"},
        {"yupoo", "x.yupoo.com", "anna.x.yupoo.com/albums/103"}}) {
    const TestShop shop(site);
    AlbumWorld world;
    world.http->cookies().put({{.domain = Text(".") + domain, .name = "login", .value = "mine"}});
    prepare(world, site);
    world.run(*album_sites.at(site), AlbumWork::download);
    int asked = 0;
    for (const SeenRequest& request : shop.requests())
      if (begins_with(request.host + request.path, question)) {
        ++asked;
        EXPECT_TRUE(contains(request.header("Cookie"), "login=mine")) << request;
      }
    EXPECT_GT(asked, 0) << question;
  }
}

using Files = std::map<std::string, std::string>;  // what tells their contents, by their paths

Files without(const Files& files, const Files& others) {
  Files rest;
  std::ranges::set_difference(files, others, std::inserter(rest, rest.end()));
  return rest;
}

Files files_of(const AlbumWorld& world) {
  Files files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(world.wishes.options.save_folder))
    if (entry.is_regular_file() && entry.path().extension() != ".csv")  // each run has a table of its own
      files[entry.path()] = entry.path().extension() == ".xls"
                                ? std::to_string(entry.file_size())  // rows may move
                                : md5_of_file(entry);
  return files;
}

TEST_P(AlbumSites, LaterRunsLoseNothingAndSaveNothingTwice) {
  const TestShop shop(GetParam());
  const auto http = std::make_shared<RefusingShop>();
  AlbumWorld world;
  world.http = http;
  prepare(world, GetParam());
  const AlbumOrder order = world.order;
  const auto download = [&] {
    world.order = order;
    world.run(*album_sites.at(GetParam()), AlbumWork::download);
    return files_of(world);
  };
  const Files files = download();
  const std::map<Text, int> pages = http->pages;
  Files later = download();
  EXPECT_EQ(without(files, later), Files{});
  EXPECT_EQ(without(later, files), Files{});
  http->refusal = {.status = 503};
  for (const auto& [page, times] : pages) {
    http->refused = page, http->answers_left = 0;
    EXPECT_EQ(without(files, download()), Files{}) << page;
  }
  http->refused.clear();
  world.on_counter = [&] { world.stop.request_stop(); };
  EXPECT_EQ(without(files, download()), Files{});
}

TEST(Originals, TakeThePlaceOfTheirCopiesAndKeepIt) {
  for (const char* site : {"qq", "ivsky", "tieba"}) {
    const TestShop shop(site);
    AlbumWorld world;
    prepare(world, site);
    const AlbumOrder order = world.order;
    const auto download = [&](const char* originals) {
      world.order = order;
      world.order.options["originals"] = originals;
      EXPECT_FALSE(world.run(*album_sites.at(site), AlbumWork::download).try_again) << site;
      return files_of(world);
    };
    const auto pictures_asked = [&] {
      return std::ranges::count_if(shop.requests(), [](const SeenRequest& request) {
        return contains(request.path, "/psc/") || names_picture(request.path);
      });
    };
    const Files copies = download(""), originals = download("1");
    const auto path = &Files::value_type::first;
    EXPECT_TRUE(std::ranges::equal(copies, originals, {}, path, path)) << site;
    EXPECT_NE(copies, originals) << site;
    const auto asked = pictures_asked();
    EXPECT_EQ(download("1"), originals) << site;
    EXPECT_EQ(download(""), originals) << site;
    EXPECT_EQ(pictures_asked(), asked) << site;
  }
}

TEST(Originals, LeaveWhatIsThereUntilTheyCome) {
  TestShop shop("qq");
  const auto picture = [](int width) {
    return Reply{.body = test_picture(width, width), .type = "image/jpeg"};
  };
  AlbumWorld world;
  prepare(world, "qq");
  struct Run {
    Reply original, copy;
    int failed, width;
  };
  for (const Run& run :
       {Run{{.status = 503}, picture(300), 1, 300},  // better than none
        Run{{.status = 503}, picture(200), 1, 300}, Run{{.status = 503}, {.status = 404}, 1, 300},
        Run{picture(900), picture(200), 0, 900}}) {
    shop.answer("r.photo.store.qq.com/psc/V10a/R1!/r", run.original);
    shop.answer("m.qpic.cn/psc/V10a/L1!/b&bo=IAOA", run.copy);
    const Outcome outcome = world.run(download_qq_albums, AlbumWork::download);
    EXPECT_EQ(outcome.failed, run.failed);
    EXPECT_EQ(outcome.try_again, run.failed > 0);
    const Path file = world.wishes.options.save_folder / to_path("QQ123456789的相册/3_家 里-猫/1_猫.jpg");
    EXPECT_EQ(Picture::read(read_file(file).value())->width(), run.width);
  }
}

TEST(Templates, ANewOneWithAKnownNameIsSavedBesideIt) {
  TestShop shop("templates");
  AlbumWorld world;
  prepare(world, "templates");
  world.run(download_shop_templates, AlbumWork::download);
  shop.page("zxm.muban.example.com/list?pagesize=20&page=1", R"({"data":{"nums":3,"list":[
      {"thumbnail":"\/up\/9.jpg","name":"新年\/红"},{"thumbnail":"\/up\/1.jpg","name":"新年\/红"}]}})");
  world.run(download_shop_templates, AlbumWork::download);
  std::set<std::string> names;
  for (const auto& file : std::filesystem::recursive_directory_iterator(world.wishes.options.save_folder))
    if (file.is_regular_file()) names.insert(file.path().filename());
  EXPECT_EQ(names.size(), 4u);
  EXPECT_TRUE(names.contains("新年-红_3.jpg"));
  EXPECT_EQ(shop.requests_for("zxm.muban.example.com/up/1.jpg"), 1);
}

TEST(QQ, TheLoginSignsEachQuestionAndAGuardedAlbumSaysSo) {
  TestShop shop("qq");
  const Text lists = "user.qzone.qq.com/proxy/domain/photo.qzone.qq.com/fcgi-bin/";
  shop.page(lists + "fcg_list_album_v3",
            R"(shine0_Callback({"code":0,"data":{"albumListModeSort":[
               {"allowAccess":0,"id":"V10d","name":"家人","total":7}],"albumsInUser":1}});)");
  shop.page(lists + "cgi_list_photo", R"(shine0_Callback({"code":-4009,"message":"回答问题后可查看"});)");
  AlbumWorld world;
  world.http->cookies().put({{.domain = ".qzone.qq.com", .name = "p_skey", .value = "abc123"}});
  prepare(world, "qq");
  world.run(download_qq_albums, AlbumWork::download);
  EXPECT_EQ(shop.requests_for(lists + "fcg_list_album_v3?g_tk=1900538817"), 1);
  EXPECT_EQ(world.status_lines.back(), "1个相册不完整（家人）。有相册要主人授权，请先点“进入相册”。");
}

TEST(Huaban, ADeletedPinIsGoneAndARefusedPictureHoldsItsBoard) {
  TestShop shop("huaban");
  shop.page("huaban.com/v3/pins/55", R"({"err":404,"msg":"pin not found"})");
  for (const char* host : {"gd-hbimg-edge.huaban.com/", "gd-hbimg.huaban.com/", "hbimg.huaban.com/"})
    shop.answer(Text(host) + "key902aa-902", {.status = 567});
  shop.answer("gd-hbimg.huaban.com/key902aa-902_fw1200", {.status = 567});
  AlbumWorld world;
  world.order.options = {{"address", "huaban.com/boards/77/\r\nhuaban.com/pins/55"}};
  EXPECT_TRUE(world.run(download_huaban_pictures, AlbumWork::download).try_again);
  EXPECT_EQ(world.rows.at(0).changed["state"], "1个下载失败");
  EXPECT_EQ(world.status_lines.back(),
            "1个文件下载失败。1个相册不完整（家居灵感），再次下载可以补全。1个相册已不存在（55）。");
}

TEST(Yupoo, EachAddressOfAnOwnerLeadsToItsAlbums) {
  TestShop shop("yupoo");
  const Text owner = "anna.x.yupoo.com/", all = owner + "albums?tab=gallery&page=1";
  for (const char* list : {"collections/8", "categories/7", "search/album"})
    shop.page(owner + list + "?uid=1&page=1",
              "<title>安娜 | 又拍图片管家</title><a href=\"/albums/101?uid=1\" data-album-id=\"8-101\" "
              "title=\"Tom&#39;s\" class=\"album3__main\"></a>共5页<input name=\"page\" max=\"5\">");
  const auto list = [](const char* address, const char* last_page = "1") {
    AlbumWorld world;
    world.order.options = {{"address", address}, {"last_page", last_page}};
    world.run(download_yupoo_albums, AlbumWork::list);
    return std::pair(world.rows, world.status_lines.empty() ? Text{} : world.status_lines.back());
  };
  for (const auto& [typed, asked] : {std::pair("anna.x.yupoo.com", all),
                                     {"anna.x.yupoo.com/albums?uid=1", all},
                                     {"https://x.yupoo.com/photos/anna/albums", all},
                                     {"anna.v.yupoo.com/categories/7", owner + "categories/7?uid=1"},
                                     {"anna.x.yupoo.com/categories/7?uid=1&isSubCate=true&page=3",
                                      owner + "categories/7?isSubCate=true&page=1"},
                                     {"anna.x.yupoo.com/collections/8", owner + "collections/8?uid=1"},
                                     {"anna.x.yupoo.com/search/album?q=a", owner + "search/album?uid=1&q=a"},
                                     {"anna.x.yupoo.com/albums/101", owner + "albums/101?uid=1"}}) {
    const int before = shop.requests_for(asked);
    EXPECT_FALSE(list(typed).first.empty()) << typed;
    EXPECT_EQ(shop.requests_for(asked), before + 1) << typed;
  }
  const auto [rows, status] = list("anna.x.yupoo.com/collections/8");
  EXPECT_EQ(rows.at(0).album.title, "Tom's");
  EXPECT_EQ(rows.at(0).album.url, "https://anna.x.yupoo.com/albums/101?uid=1");
  EXPECT_EQ(status, "分析相册完成！共有5页，要分析全部，请填第1到5页。");

  const Text no_albums =
                 "<title>安娜 | 又拍图片管家</title><a href=\"/albums?uid=1\">首页</a><p>暂无内容</p>",
             incomplete = "有网页打不开，相册列表不完整！";
  shop.page(owner + "search/album?uid=1&page=1&q=b", no_albums);
  EXPECT_EQ(list("anna.x.yupoo.com/search/album?q=b").second, "没有找到相册。");
  shop.page(owner + "categories/7?uid=1&page=2", no_albums);  // of five pages
  EXPECT_TRUE(contains(list("anna.x.yupoo.com/categories/7", "2").second, incomplete));
  shop.page(all, "<title>提示 | 又拍图片管家</title><p>系统正在维护，请稍后再来</p>");
  EXPECT_EQ(list("anna.x.yupoo.com").second, incomplete);

  shop.page(all, "<p>该用户已被暂停访问</p>");
  EXPECT_EQ(list("anna.x.yupoo.com").second, "");  // the message says it; nothing is being done any more
}

TEST(Yupoo, AnAlbumsOwnPageHasTheTitleThatItsListHidesBehindAFiller) {
  const TestShop shop("yupoo");
  AlbumWorld world;
  world.wishes.store.batch.no_dated_folder = true;
  world.order.albums = {{.title = "1", .url = "https://anna.x.yupoo.com/albums/101?uid=1"}};
  world.run(download_yupoo_albums, AlbumWork::download);
  EXPECT_TRUE(std::filesystem::exists(world.wishes.options.save_folder / to_path("春季连衣裙")));
  for (const SeenRequest& request : shop.requests())  // others get no picture and no film
    EXPECT_TRUE(contains(request.host, ".x.") || request.header("Referer") == world.order.albums[0].url)
        << request;
}

TEST(Yupoo, AnAlbumIsSavedOnceWhateverCategoryLeadsToIt) {
  const TestShop shop("yupoo");
  AlbumWorld world;
  world.wishes.store.batch.no_dated_folder = true;
  std::vector<std::string> files;
  for (const char* category : {"", "&tab=gallery", "&isSubCate=false&referrercate=7"}) {
    world.order.albums = {
        {.title = "裙", .url = "https://anna.x.yupoo.com/albums/101?uid=1" + Text(category)}};
    world.run(download_yupoo_albums, AlbumWork::download);
    files.clear();
    for (const auto& file : std::filesystem::recursive_directory_iterator(world.wishes.options.save_folder))
      if (file.is_regular_file()) files.push_back(file.path().filename());
    EXPECT_EQ(files.size(), 6u) << category;
  }
  EXPECT_TRUE(std::ranges::count(files, "裙.txt"));
}

TEST(Tuchong, EachAddressOfATagLeadsToItsPosts) {
  TestShop shop("tuchong");
  const Text posts =
      read_file(shops() / "tuchong/sunset.tuchong.com/rest/2/sites/1234567/posts?page=1").value();
  shop.page("tuchong.com/tags/night", "<title>夜景 - 图虫网</title><a href=/tags/night/?type=new>最新</a>");
  shop.page("tuchong.com/tags/night/", "<title>夜景 - 图虫网</title><a href=/tags/night/?type=new>最新</a>");
  for (const char* order : {"weekly", "new"})
    shop.page("tuchong.com/rest/tags/night/posts?page=1&order=" + Text(order), posts);
  for (const auto& [typed, order] : {std::pair("tuchong.com/tags/night", "weekly"),
                                     {"tuchong.com/tags/night/", "weekly"},
                                     {"https://tuchong.com/tags/night?type=new", "new"},
                                     {"https://tuchong.com/tags/night/?type=new", "new"}}) {
    AlbumWorld world;
    world.order.options = {{"address", typed}};
    const Text asked = "tuchong.com/rest/tags/night/posts?page=1&order=" + Text(order);
    const int before = shop.requests_for(asked);
    world.run(download_tuchong_albums, AlbumWork::list);
    EXPECT_EQ(world.rows.size(), 2u) << typed;
    EXPECT_EQ(shop.requests_for(asked), before + 1) << typed;
  }
}

TEST(Duitang, EachAddressOfAUserLeadsToHisAlbums) {
  const TestShop shop("duitang");
  for (const char* typed : {"www.duitang.com/people/?user_id=55", "https://www.duitang.com/people/?id=55"}) {
    AlbumWorld world;
    world.order.options = {{"address", typed}, {"albums", "1"}};
    world.run(download_duitang_pictures, AlbumWork::list);
    EXPECT_TRUE(contains(world.order.options["links"], "/atlas?id=901")) << typed;
  }
}

TEST(Weibo, ADeletedPhotoIsNotThePictureThatSaysSo) {
  TestShop shop("weibo");
  shop.redirect("wx1.sinaimg.cn/large/bb02.jpg", "https://wx1.sinaimg.cn/images/default_d_w_large.gif");
  AlbumWorld world;
  prepare(world, "weibo");
  EXPECT_EQ(world.run(download_weibo_albums, AlbumWork::download).failed, 1);
  EXPECT_TRUE(std::ranges::count(world.log_lines, "bb02.jpg 下图失败！"));
}

TEST(Tieba, AWholeThreadBeginsWithItsNewestFloorAndPagesWithTheOldest) {
  TestShop shop("tieba");
  const Text thread = "tieba.baidu.com/c/f/pb/page_pc?kz=11154226751";
  const auto floors = [](std::initializer_list<int> numbers) {
    const auto floor = [](int number) {
      const Text name = std::to_string(number);
      return R"({"floor":)" + name + R"(,"content":[{"type":3,"origin_src":"http://tiebapic.baidu.com/)" +
             name + R"(.jpg?tbpicau=1"}]})";
    };
    Text list;
    for (const int number : numbers) list += (list.empty() ? "" : ",") + floor(number);
    return R"({"error_code":0,"thread":{"title":"花"},"page":{"total_page":3},"first_floor":)" + floor(1) +
           R"(,"post_list":[)" + list + "]}";
  };
  shop.page(thread + "&r=1&pn=1", floors({16, 15}));
  shop.page(thread + "&r=1&pn=2", floors({3, 2}));
  shop.page(thread + "&r=1&pn=3", floors({}));  // the site counts one too many
  shop.page(thread + "&r=2&pn=1", floors({2, 3}));
  shop.page(thread + "&r=2&pn=2", floors({}));  // for guests
  AlbumWorld world;
  world.order.options = {{"address", "tieba.baidu.com/p/11154226751"}, {"originals", "1"}, {"folders", "1"}};
  EXPECT_FALSE(world.run(download_tieba_pictures, AlbumWork::download).try_again);
  for (const char* name : {"1_1.jpg", "2_1.jpg", "3_1.jpg", "15_1.jpg", "16_1.jpg"})
    EXPECT_TRUE(std::filesystem::exists(world.wishes.options.save_folder / to_path("贴吧/花") / name))
        << name;

  world.order.options.insert({{"some_pages", "1"}, {"first_page", "1"}, {"last_page", "3"}});
  EXPECT_TRUE(world.run(download_tieba_pictures, AlbumWork::download).try_again);
  EXPECT_TRUE(contains(world.status_lines.back(), "登录百度帐号后才能下载"));
  EXPECT_EQ(shop.requests_for(thread + "&r=2&sign=e4e93d5905a2b4a311d495189355c484"), 1);
}

TEST(Tieba, ADeletedThreadIsGone) {
  TestShop shop("tieba");
  shop.page("tieba.baidu.com/c/f/pb/page_pc", R"({"error_code":4,"error_msg":"贴子不存在或者已被删除"})");
  AlbumWorld world;
  world.order.options = {{"address", "tieba.baidu.com/p/7\r\ntieba.baidu.com/p/8"}};
  world.run(download_tieba_pictures, AlbumWork::download);
  EXPECT_EQ(world.status_lines.back(), "2个相册已不存在（7、8）。");
}

TEST(Tieba, TheLogoInPlaceOfAPictureIsNone) {
  const Text thread = "tieba.baidu.com/c/f/pb/page_pc",
             picture = "tiebapic.baidu.com/forum/pic/item/river.jpg";
  const auto page = [&](const Text& signature) {
    return R"({"error_code":0,"thread":{"title":"江"},"page":{"total_page":1},"first_floor":{"floor":1,)"
           R"("content":[{"type":3,"origin_src":"http://)" +
           picture + "?tbpicau=" + signature + R"("}]},"post_list":[]})";
  };
  for (const bool lasts : {true, false}) {  // the newer signature
    TestShop shop("tieba");
    shop.page(thread, page("2026-01-03"));
    shop.once(thread, {.body = page("2026-01-01")});
    for (const Text signature : {"2026-01-01", "2026-01-03"})
      if (!lasts || signature == "2026-01-01")
        shop.answer(
            picture + "?tbpicau=" + signature,
            {.body = test_picture(90, 30), .type = "image/jpeg", .headers = {"Error-Message: img not auth"}});
    AlbumWorld world;
    world.order.options = {{"address", "tieba.baidu.com/p/7"}, {"originals", "1"}, {"folders", "1"}};
    EXPECT_EQ(world.run(download_tieba_pictures, AlbumWork::download).try_again, !lasts);
    EXPECT_EQ(std::filesystem::exists(world.wishes.options.save_folder / to_path("贴吧/江/1_1.jpg")), lasts);
    EXPECT_EQ(shop.requests_for(thread), 2);
  }
}

TEST(Weishang, PicturesWithoutFoldersAreCountedOn) {
  TestShop shop("weishang");
  shop.page("www.szwego.com/album/personal/image?albumId=A201812&tagGroupId=G7&tagList=%5B%5D",
            R"({"errcode":0,"result":{"targetAlbum":{"name":"小美:女装"},"items":[
      {"goods_id":"Gfghij","time_stamp":1709539200000,"title":"199元新款",
       "link":"https://www.szwego.com/t/fghij","imgsSrc":["//xcimg.szwego.com/3.png"]},
      {"goods_id":"Gpqrst","time_stamp":1709452800000,"title":"只在分组里",
       "link":"https://www.szwego.com/t/pqrst","imgsSrc":["//xcimg.szwego.com/5.jpg"]}],
      "pagination":{"isLoadMore":false}}})");
  AlbumWorld world;
  world.order.options = {{"address",
                          "www.szwego.com/static/index.html#/shop_detail/A201812\r\n"
                          "www.szwego.com/static/index.html#/goods_list/A201812/G7"},  // a group of its posts
                         {"pictures", "1"},
                         {"last_page", "9"},
                         {"layout", "不分类"},
                         {"record_description", "1"}};  // texts whose names begin with a number
  const auto pictures = [&] {
    std::set<std::string> names;
    for (const auto& file : std::filesystem::recursive_directory_iterator(world.wishes.options.save_folder))
      if (file.is_regular_file() && file.path().extension() != ".txt") names.insert(file.path().filename());
    return names;
  };
  const std::set<std::string> all{"00001.png", "00002.jpg", "00003.jpg", "00004.jpg", "00005.jpg"};
  for (int run = 1; run <= 2; ++run) {
    world.run(download_weishang_albums, AlbumWork::download);
    EXPECT_EQ(pictures(), all);
    EXPECT_FALSE(std::filesystem::exists(world.wishes.options.save_folder / to_path("小美女装_2")));
  }
}

TEST(Weishang, EachDomainAsksForItsOwnLogin) {
  struct Member : AlbumWorld {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      const Text host = host_of(request.address);
      http->cookies().put({{.domain = host.substr(host.find('.')), .name = "token", .value = "mine"}});
      return {.end = request.profile.ready("") ? BrowserPage::End::ready : BrowserPage::End::closed};
    }
  };
  for (const Text domain : {"wsxcme.com", "wecatalog.cn", "wegooooo.com"}) {
    TestShop shop("weishang");
    const Text address = "www." + domain + "/album/personal/all";
    shop.page(address, R"({"errcode":0,"result":{"targetAlbum":{"name":"小美"},"items":[{"goods_id":"G1",)"
                       R"("title":"外套","imgsSrc":["https://xcimg.szwego.com/1.png"],)"
                       R"("link":"https://www.szwego.com/t/abcde"}],"pagination":{"isLoadMore":false}}})");
    shop.once(address, {.body = R"({"errcode":9,"errmsg":"login"})"});
    Member world;
    world.order.options = {{"address", "https://a2018." + domain + "/weshop/store/A201812"},
                           {"pictures", "1"},
                           {"last_page", "9"}};
    EXPECT_FALSE(world.run(download_weishang_albums, AlbumWork::download).try_again) << domain;
    EXPECT_EQ(world.rows.size(), 1u) << domain;
  }
}

TEST(Weishang, PagesInFrontOfTheFirstAreOnlyRead) {
  const TestShop shop("weishang");
  AlbumWorld world;
  world.order.options = {{"address", "www.szwego.com/static/index.html#/shop_detail/A201812"},
                         {"pictures", "1"},
                         {"first_page", "2"},
                         {"last_page", "2"}};
  world.run(download_weishang_albums, AlbumWork::download);
  ASSERT_EQ(world.rows.size(), 1u);
  EXPECT_EQ(world.rows[0].album.title, "-外套abcde");
}

INSTANTIATE_TEST_SUITE_P(All, AlbumSites, testing::ValuesIn([] {
                           std::vector<std::string> names;
                           for (const auto& [name, site] : album_sites) names.push_back(name);
                           return names;
                         }()),
                         [](const auto& info) { return info.param; });

}  // namespace
