// What every album site gets from the engine: faults, stops, names, counts.
#include <gtest/gtest.h>

#include <algorithm>

#include "tests/support/album_world.h"
#include "tests/support/test_disk.h"
#include "tests/support/test_shop.h"
#include "toolkit/digest.h"

namespace {

// Each page of an album is a list of addresses.
void fetch_list(AlbumRun& run, Album& album) {
  // The folder has two levels: 相册 with the batch, then the prefix with the album's name. Without
  // these options album A lies in 相册/A.
  run.open(album, {"相册" + run.text("batch"), run.text("prefix") + name_of(album)});
  for (int number = 1; run.has_page(number); ++number) {
    std::vector<Shot> shots;
    for (const Text& line :
         lines(run.ask(album.url + "?page=" + std::to_string(number), {".jpg", "没有了"}))) {
      // "/1.jpg a" is a picture with the name a, "/1.jpg" one without a name, which the engine
      // numbers.
      const std::vector<Text> parts = split(line, " ");
      if (line != "没有了") shots.push_back({.url = parts[0], .name = parts.size() > 1 ? parts[1] : Text{}});
    }
    // An empty list is handed over too, as when a page holds only 没有了.
    run.save(shots);
  }
}

// What follows /albums/ in an address tells which album it is, whatever server stands in front.
const AlbumSite site{.key = "test", .fetch = fetch_list, .album_marks = {"/albums/"}};

// A test lists albums and the shop's answers, runs the engine by download(), then compares the
// files, the states of the rows and the status lines. Each test gets a new shop and world, while a
// second download() in the same test meets what the first one left.
class AlbumEngine : public testing::Test {
 protected:
  void add(const Album& album) {
    world.order.albums.push_back(album);
    // The row is the number of rows before the new one is added. It can't be taken from the
    // albums, since a test may clear those and keep the rows.
    world.order.albums.back().row = static_cast<int>(world.rows.size());
    world.rows.push_back({album, {}, false});
  }
  // Paths are relative to 相册, so a file that landed outside begins with "../". The save folder
  // must exist, or the iterator throws.
  std::set<std::string> files() const {
    std::set<std::string> found;
    const Path save = world.wishes.options.save_folder;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(save))
      if (!entry.is_directory()) found.insert(std::filesystem::relative(entry, save / to_path("相册")));
    return found;
  }
  Outcome download() { return world.run(site, AlbumWork::download); }
  // Throws when the row never got a state, so a test for a missing state has to look into the row
  // itself.
  Text state(std::size_t row) { return world.rows.at(row).changed.at("state"); }

  TestShop shop;
  AlbumWorld world;
};

TEST_F(AlbumEngine, WhatFailedIsNamedAndComesTheNextTime) {
  add({.title = "A", .count = "4", .url = "http://a.com/1"});
  add({.title = "B", .url = "http://a.com/2"});
  shop.page("a.com/1?page=1", "/1.jpg\n/2.jpg\n/3.jpg");
  shop.page("a.com/1?page=2", "/4.jpg");
  // Fails only the first time, and 01.jpg is expected all the same: the engine has to ask again
  // within the run.
  shop.once("a.com/1.jpg", {.status = 503});
  shop.answer("a.com/2.jpg", {.status = 503});
  // A login page in place of a picture counts as a failure and must not be saved as 03.jpg.
  shop.answer("a.com/3.jpg", {.body = "<html>请登录", .type = "text/html"});
  // An address without a page number answers for all pages that have no answer of their own.
  shop.answer("a.com/2", {.status = 503});
  Outcome outcome = download();
  // Failed pictures keep their numbers: the fourth is 04.jpg, and the gap is filled by the next
  // run.
  EXPECT_EQ(files(), (std::set<std::string>{"A/01.jpg", "A/04.jpg"}));
  EXPECT_EQ(state(0), "2个下载失败");
  EXPECT_EQ(state(1), "下载失败");
  // Only the two pictures of A count here. B, whose list failed, is named among the incomplete
  // albums.
  EXPECT_EQ(outcome.failed, 2);
  EXPECT_TRUE(outcome.try_again);
  EXPECT_TRUE(world.status_lines.back().starts_with("2个文件下载失败。2个相册不完整（A、B）"));

  shop.answer("a.com/2.jpg", {.body = "two", .type = "image/jpeg"});
  shop.answer("a.com/3.jpg", {.body = "three", .type = "image/jpeg"});
  shop.page("a.com/2?page=1", "/9.jpg");
  // B has no count, so a page that repeats the one before ends it. Its names have five digits,
  // those of A, which has a count, only two.
  shop.page("a.com/2?page=2", "/9.jpg");
  outcome = download();
  EXPECT_EQ(files(), (std::set<std::string>{"A/01.jpg", "A/02.jpg", "A/03.jpg", "A/04.jpg", "B/00001.jpg"}));
  EXPECT_EQ(state(0), "下载完成");
  EXPECT_EQ(shop.requests_for("a.com/4.jpg"), 1);  // it was there
  EXPECT_EQ(world.status_lines.back(), "已下载完成！");
}

TEST_F(AlbumEngine, NamesStayInTheirFolderAndApart) {
  // The title and the names of its pictures try to climb out of the folder, with both kinds of
  // slash. The test leaves open what they become.
  add({.title = "../..", .count = "3", .url = "http://a.com/77/"});
  add({.title = "同名", .count = "1", .url = "http://a.com/2"});
  add({.title = "同名", .count = "1", .url = "http://a.com/3"});
  shop.page("a.com/77/?page=1", "/1.jpg ../../x\n/2.jpg ..\n/3.jpg ..\\..\\x");
  shop.page("a.com/2?page=1", "/4.jpg a\n/5.jpg a");
  // The page brings more than the count says, and all three are saved.
  shop.page("a.com/3?page=1", "/6.jpg 8801\n/7.jpg 8801\n/8.jpg 8802");
  download();
  for (const std::string& file : files()) EXPECT_NE(file.substr(0, 3), "../");
  for (const char* file :
       {"同名/a.jpg", "同名/a_2.jpg", "同名_2/8801.jpg", "同名_2/8801_2.jpg", "同名_2/8802.jpg"})
    EXPECT_TRUE(files().contains(file)) << file;
  // 3 + 2 + 3 pictures: none has replaced another.
  EXPECT_EQ(files().size(), 8u);
}

TEST_F(AlbumEngine, AnAlbumKeepsItsFolder) {
  add({.title = "A", .count = "1", .url = "http://a.com/1"});
  shop.page("a.com/1", "/1.jpg");
  world.order.options["prefix"] = "2_";
  download();
  world.order.options["prefix"] = "1_";
  download();
  // The folder of the first run is used again, though the new prefix would give 1_A, and the
  // picture isn't saved a second time.
  EXPECT_EQ(files(), std::set<std::string>{"2_A/01.jpg"});
}

TEST_F(AlbumEngine, AllAddressesOfAnAlbumLeadToItsFolder) {
  for (const char* address : {"a.com/albums/1", "b.com/albums/1?from=2"}) {
    // Each round orders one address alone. The rows stay, so the second album gets row 1.
    world.order.albums.clear();
    add({.title = "A", .count = "1", .url = Text("http://") + address});
    // The picture's address is written in full, because the two pages lie on different servers and
    // must name the same picture.
    shop.page(address, "http://a.com/1.jpg");
    download();
  }
  // Had the second address been taken for another album, its folder would be A_2, as with two
  // albums of one title.
  EXPECT_EQ(files(), std::set<std::string>{"A/01.jpg"});
}

TEST_F(AlbumEngine, AnAlbumsTextFollowsItsTitleAndLeavesNoOlderOne) {
  const AlbumSite posts{.key = "posts", .fetch = [](AlbumRun& run, Album& post) {
                          run.open({.url = "http://a.com/"}, {"相册"});  // one folder for all posts
                          run.write_text(post, post.title + ".txt", post.title);
                        }};
  // Only the titles change from call to call. The addresses stay, and by them the engine knows
  // which post had which text.
  const auto texts = [&](const Text& first, const Text& second) {
    world.order.albums = {{.title = first, .url = "http://a.com/1"},
                          {.title = second, .url = "http://a.com/2"}};
    world.run(posts, AlbumWork::download);
    return files();
  };
  using Names = std::set<std::string>;
  const Path folder = world.wishes.options.save_folder / to_path("相册");
  EXPECT_EQ(texts("99元", "99元"), (Names{"99元.txt", "99元_2.txt"}));
  // The second post is now called 88元, so its old 99元_2.txt has to go.
  EXPECT_EQ(texts("99元", "88元"), (Names{"99元.txt", "88元.txt"}));
  EXPECT_EQ(texts("99元", "77元"), (Names{"99元.txt", "77元.txt"}));
  // The first one now has the text that the second one had.
  EXPECT_EQ(texts("88元", "77元"), (Names{"88元.txt", "77元.txt"}));
  // The titles change places. When the first post is written, 77元.txt still belongs to the second,
  // so it gets 77元_2.txt. Then 88元.txt is free for the second, and 77元.txt goes.
  EXPECT_EQ(texts("77元", "88元"), (Names{"77元_2.txt", "88元.txt"}));
  write_text(folder / to_path("99元.txt"), "99元");  // as earlier versions left it
  write_text(folder / to_path("88元.txt"), "我的88元");
  // 99元.txt holds just its title and is removed. 88元.txt was changed by the user, so it stays
  // beside the new 66元.txt.
  EXPECT_EQ(texts("77元", "66元"), (Names{"77元_2.txt", "88元.txt", "66元.txt"}));
  EXPECT_EQ(read_text(folder / to_path("88元.txt")), "我的88元");
}

TEST_F(AlbumEngine, ALaterRunCompletesAnAlbumWhereItLies) {
  add({.title = "A", .count = "2", .url = "http://a.com/1"});
  shop.page("a.com/1", "/1.jpg\n/2.jpg");
  shop.answer("a.com/2.jpg", {.status = 503});
  download();
  shop.answer("a.com/2.jpg", {.body = "two", .type = "image/jpeg"});
  world.order.options["batch"] = "2";  // as runs with dated folders have it
  download();
  // Saved under the new batch, the second picture would show up here as ../相册2/A/02.jpg.
  EXPECT_EQ(files(), (std::set<std::string>{"A/01.jpg", "A/02.jpg"}));
}

TEST_F(AlbumEngine, AnAlbumThatHasGrownOnlyGetsWhatIsNew) {
  add({.title = "A", .count = "9", .url = "http://a.com/1"});
  // Lays out the pictures three to a page. Ten of them fill pages 1 to 3 and leave one for page 4,
  // as (10 + 2) / 3 = 4.
  const auto show = [&](std::initializer_list<const char*> pictures) {
    Text page;
    for (int i = 0; const char* picture : pictures) {
      page += Text("/") + picture + ".jpg\n";
      if (++i % 3 == 0 || i == std::ssize(pictures))
        shop.page("a.com/1?page=" + std::to_string((i + 2) / 3), std::exchange(page, {}));
    }
  };
  show({"a", "b", "c", "d", "e", "f", "g", "h", "i"});
  download();
  const std::set<std::string> first = files();
  const auto bytes = [&](const char* picture) {
    return read_file(world.wishes.options.save_folder / to_path("相册/A") / picture).value();
  };
  // A new one in front, one that is gone, and an old one that lies on another server now.
  world.order.albums[0].count = "50";  // with those that were deleted; behind its end the site repeats a page
  shop.page("a.com/1", "/last.jpg");
  // Taken before the second run: 09.jpg is picture i, which the other server will send with the
  // same bytes.
  const Bytes first_picture = bytes("01.jpg"), last_picture = bytes("09.jpg");
  shop.answer("b.com/i.jpg", {.body = last_picture, .type = "image/jpeg"});
  // With the slash that show() puts in front, "/b.com/i" becomes //b.com/i.jpg, an address on
  // another server.
  show({"new", "a", "b", "d", "e", "f", "g", "h", "/b.com/i", "last"});
  download();
  // Nine old files plus "new" and "last". Picture i is known by its content and gets no twelfth
  // file, and c stays on disk though the site has dropped it.
  EXPECT_EQ(files().size(), 11u);
  EXPECT_TRUE(std::ranges::includes(files(), first));
  EXPECT_TRUE(files().contains("A/10.jpg"));
  // The picture put in front takes a free number at the end, so 01.jpg is still picture a.
  EXPECT_EQ(bytes("01.jpg"), first_picture);
  EXPECT_EQ(shop.requests_for("a.com/a.jpg"), 1);
}

TEST_F(AlbumEngine, ChangedMarksAreMadeAnewInTheSameFiles) {
  WatermarkSettings& marks = world.wishes.watermark;
  marks.text = {.on = true, .main = true};
  marks.text_left = "甲店";
  add({.title = "A", .count = "4", .url = "http://a.com/1"});
  shop.page("a.com/1", "/1.jpg\n/2.jpg\n/1.jpg\n/3.jpg");  // one of them twice
  const auto place = [&](const char* name) {
    return world.wishes.options.save_folder / to_path("相册/A") / name;
  };
  const std::set<std::string> all{"A/01.jpg", "A/02.jpg", "A/03.jpg", "A/04.jpg"};
  const auto pictures = [&] {
    std::vector<Bytes> bytes;
    for (const char* name : {"01.jpg", "02.jpg", "03.jpg", "04.jpg"})
      bytes.push_back(read_file(place(name)).value());
    return bytes;
  };
  download();
  // The option "marks" isn't set yet, so the first run saves the pictures without the text,
  // whatever the settings say.
  const std::vector<Bytes> plain = pictures();
  world.order.options["marks"] = "1";
  download();
  const std::vector<Bytes> first = pictures();
  for (std::size_t i = 0; i < first.size(); ++i) EXPECT_NE(first[i], plain[i]) << i;
  download();
  // Once without marks and once with them. The third run finds the same marks and asks for
  // nothing.
  EXPECT_EQ(shop.requests_for("a.com/3.jpg"), 2);
  EXPECT_EQ(files(), all);

  marks.text_left = "乙店";
  // The new mark can't be made without this picture, so 02.jpg has to keep the old one and not
  // disappear.
  shop.answer("a.com/2.jpg", {.status = 503});
  world.on_counter = [&] { write_file(place("04.jpg"), "the user's"); };  // while others come
  download();
  const std::vector<Bytes> second = pictures();
  EXPECT_NE(second[0], first[0]);
  EXPECT_EQ(second[1], first[1]);
  EXPECT_EQ(second[3], "the user's");
  // The user's picture keeps the name 04.jpg, so the engine's own goes into a fifth file.
  EXPECT_EQ(files().size(), 5u);
}

TEST_F(AlbumEngine, TheUsersOwnPicturesStay) {
  add({.title = "A", .count = "2", .url = "http://a.com/1"});
  shop.page("a.com/1", "/1.jpg\n/2.jpg a");
  download();
  const Path folder = world.wishes.options.save_folder / to_path("相册/A");
  for (const char* name : {"01.jpg", "a.jpg"}) write_file(folder / name, "the user's");
  download();
  for (const char* name : {"01.jpg", "a.jpg"}) EXPECT_EQ(read_file(folder / name), "the user's");
  // The engine's pictures come again under free names, 02.jpg and a_2.jpg, beside those of the
  // user.
  EXPECT_EQ(files(), (std::set<std::string>{"A/01.jpg", "A/02.jpg", "A/a.jpg", "A/a_2.jpg"}));

  // He puts one where the next of the same page will belong.
  shop.page("a.com/1", "/3.jpg\n/4.jpg b");
  world.order.albums[0].count = "4";
  // The file appears during the run, so a look at the folder before the start would not be enough.
  world.on_counter = [&] { write_file(folder / "b.jpg", "the user's"); };
  download();
  EXPECT_EQ(read_file(folder / "b.jpg"), "the user's");
  EXPECT_TRUE(files().contains("A/b_2.jpg"));
}

TEST_F(AlbumEngine, APictureServerThatFailedIsAskedAgainForTheNextAlbum) {
  add({.title = "A", .count = "4", .url = "http://a.com/1"});
  add({.title = "B", .count = "1", .url = "http://a.com/2"});
  shop.page("a.com/1", "/1.jpg\n/2.jpg\n/3.jpg\n/4.jpg");
  shop.page("a.com/2", "/5.jpg");
  // All four break off in the middle. The halves must not stay as files, and so many faults in a
  // row must not shut out the server for B.
  for (const char* picture : {"a.com/1.jpg", "a.com/2.jpg", "a.com/3.jpg", "a.com/4.jpg"})
    shop.answer(picture, {.body = "half", .fault = Reply::Fault::cut});
  download();
  EXPECT_EQ(files(), std::set<std::string>{"B/01.jpg"});
}

TEST_F(AlbumEngine, WaitsForTheNetwork) {
  struct Outage : Http {  // from the third request on, for some time
    // Passes requests on to the real one but counts them first. The count is atomic, so it holds
    // when several threads send at once.
    explicit Outage(std::shared_ptr<Http> http) : http(std::move(http)) {}
    Answer send(const Request& request, std::stop_token stop, const Path* into) override {
      const int number = ++asked;
      // Requests 3 to 29 fail, 27 in all, and from the 30th on everything works again.
      return number > 2 && number < 30 ? Answer{.end = Answer::End::broken} : http->send(request, stop, into);
    }
    CookieJar& cookies() override { return http->cookies(); }
    std::shared_ptr<Http> http;
    std::atomic<int> asked = 0;
  };
  for (const Text name : {"1", "2", "3"}) {
    add({.title = name, .count = "2", .url = "http://a.com/" + name});
    shop.page("a.com/" + name, "/" + name + "1.jpg\n/" + name + "2.jpg");
  }
  world.http = std::make_shared<Outage>(world.http);
  // An outage that ends costs nothing: three albums with two pictures each are complete after one
  // run.
  EXPECT_FALSE(download().try_again);
  EXPECT_EQ(files().size(), 6u);
  EXPECT_EQ(world.status_lines.back(), "已下载完成！");
}

TEST_F(AlbumEngine, ARefusedCertificateIsTold) {
  add({.title = "A", .url = "https://a.com/1"});
  shop.set_wrong_certificate("a.com");
  EXPECT_TRUE(download().try_again);
  // Stops the test here if there is no message, since the next line reads the first one.
  ASSERT_EQ(world.messages.size(), 1u);
  EXPECT_TRUE(contains(world.messages[0], "证书"));
}

TEST_F(AlbumEngine, PicturesOfAFolderThatWasMovedAwayAreMissing) {
  add({.title = "A", .count = "9", .url = "http://a.com/1"});
  shop.page("a.com/1", "/1.jpg\n/2.jpg\n/3.jpg\n/4.jpg\n/5.jpg\n/6.jpg\n/7.jpg\n/8.jpg\n/9.jpg");
  // The callback can run more than once. With an error code, a rename that fails is passed over
  // and doesn't throw.
  world.on_counter = [&] {
    std::error_code only_once;
    std::filesystem::rename(world.wishes.options.save_folder, world.folder / "moved", only_once);
  };
  // How many were saved before the folder went is left open, so no exact number is asked.
  EXPECT_GT(download().failed, 0);
  EXPECT_TRUE(contains(state(0), "个下载失败"));
}

TEST_F(AlbumEngine, OnlyWhatCanStillComeHoldsItsAddress) {
  world.order.options = {{"address", "http://a.com/1\r\nhttp://a.com/2\r\nhttp://a.com/3"},
                         {"remove_finished", "1"}};
  add({.title = "A", .count = "2", .url = "http://a.com/1"});
  add({.title = "B", .count = "2", .url = "http://a.com/2"});
  add({.title = "C", .url = "http://a.com/3"});
  shop.page("a.com/1", "/1.jpg\n/2.jpg");
  shop.page("a.com/2", "/1.jpg\n/3.jpg");
  shop.page("a.com/3", "没有了");
  // A picture answered with 404 won't come later, so A's address is removed although its state
  // names a failure. The 503 of B may pass, so B's address stays.
  shop.answer("a.com/2.jpg", {.status = 404});
  shop.answer("a.com/3.jpg", {.status = 503});
  download();
  EXPECT_EQ(state(0), "1个下载失败");
  // C stays too: its page had no picture, so it isn't finished.
  EXPECT_EQ(lines(world.order.options["address"]), (std::vector<Text>{"http://a.com/2", "http://a.com/3"}));
}

TEST_F(AlbumEngine, WhatTheDiskLosesIsSavedAnew) {
  const Text both = "http://a.com/1\r\nhttp://a.com/2\r\n";
  world.order.options = {{"address", both}, {"remove_finished", "1"}};
  for (const Text name : {"1", "2"}) {
    add({.title = name, .count = "1", .url = "http://a.com/" + name});
    shop.page("a.com/" + name, "/" + name + ".jpg");
  }
  {
    // The disk fails only within these braces. The second download finds it in order.
    const BadDisk disk(BadDisk::loses);
    download();
  }
  // An address may be removed only when its files are surely on the disk, so both remain.
  EXPECT_EQ(world.order.options["address"], both);
  EXPECT_TRUE(contains(world.status_lines.back(), "磁盘出错")) << world.status_lines.back();
  EXPECT_EQ(state(0), "下载失败");
  download();
  EXPECT_EQ(world.order.options["address"], "");
  EXPECT_EQ(files(), (std::set<std::string>{"1/01.jpg", "2/01.jpg"}));
  // The second run must not take the lost picture for one that it has, so it asks again.
  EXPECT_EQ(shop.requests_for("a.com/1.jpg"), 2);
}

TEST_F(AlbumEngine, NoAlbumWaitsForASlowDisk) {
  world.order.options = {{"address", "http://a.com/1"}, {"remove_finished", "1"}};
  for (const Text name : {"1", "2"}) {
    add({.title = name, .count = "1", .url = "http://a.com/" + name});
    shop.page("a.com/" + name, "/" + name + ".jpg");
  }
  // Optional, so that the test can end the fault during the run and not only at its own end.
  std::optional<BadDisk> disk(std::in_place, BadDisk::hangs);
  world.on_counter = [&] {
    // Waits until both files are there, and does nothing once the disk is released. If the second
    // album waited for the disk, it would never be released.
    if (!disk || files().size() < 2) return;
    // Both files can be seen, but the disk hasn't confirmed them, so the address has to stay for
    // now.
    EXPECT_EQ(world.order.options["address"], "http://a.com/1");
    disk.reset();
  };
  download();
  EXPECT_EQ(world.order.options["address"], "");
  EXPECT_EQ(world.status_lines.back(), "已下载完成！");
}

TEST_F(AlbumEngine, NothingStartsWhereNothingCanBeSaved) {
  add({.title = "A", .count = "1", .url = "http://a.com/1"});
  // A file stands where the save folder should be, so no folder can be made there.
  write_file(world.wishes.options.save_folder, "a file");
  download();
  EXPECT_EQ(world.messages.size(), 1u);
  EXPECT_TRUE(shop.requests().empty());
}

TEST_F(AlbumEngine, NothingStartsWithoutTheMarksThatTheUserHasTicked) {
  add({.title = "A", .count = "1", .url = "http://a.com/1"});
  shop.page("a.com/1", "/1.jpg");
  world.order.options["marks"] = "1";
  world.wishes.watermark.text = {.on = true, .description = true};  // not for main pictures
  download();
  world.wishes.watermark.text.main = true;  // but without words
  download();
  // One message for each refused run: first no text for main pictures, then a text without words.
  ASSERT_EQ(world.messages.size(), 2u);
  EXPECT_TRUE(contains(world.messages[1], "水印设置")) << world.messages[1];
  EXPECT_TRUE(shop.requests().empty());
  world.wishes.watermark.text_left = "青窑";
  download();
  // Still two: the third run has nothing to complain of.
  EXPECT_EQ(world.messages.size(), 2u);
  EXPECT_EQ(files(), std::set<std::string>{"A/01.jpg"});
}

TEST_F(AlbumEngine, AnAlbumIsReadUntilAllThatItCountsCame) {
  add({.title = "A", .count = "5", .url = "http://a.com/1"});
  shop.page("a.com/1?page=1", "/1.jpg\n/2.jpg\n/3.jpg");
  shop.page("a.com/1?page=2", "/4.jpg");  // others were deleted
  shop.page("a.com/1?page=3", "/5.jpg");
  add({.title = "B", .count = "5", .url = "http://a.com/2"});
  shop.page("a.com/2", "没有了");
  download();
  EXPECT_EQ(files().size(), 5u);
  // 3 + 1 + 1 make the five that the album counts, so the short second page is no end and a fourth
  // page isn't asked for.
  EXPECT_EQ(shop.requests_for("a.com/1?page=4"), 0);
  // B counts five but its first page is empty, so it isn't complete.
  EXPECT_EQ(state(1), "下载失败");
}

TEST_F(AlbumEngine, WhatNoLaterTryBringsIsNamed) {
  add({.title = "A", .count = "5", .url = "http://a.com/1"});
  add({.title = "B", .count = "5", .url = "http://a.com/2"});
  add({.title = "C", .count = "5", .url = "http://a.com/3"});
  add({.title = "D", .count = "5", .url = "http://a.com/4"});
  add({.title = "E", .count = "5", .url = "http://a.com/5"});
  shop.answer("a.com/1", {.status = 404});
  // The page has a field for a password, which weighs more than the words in its script: B needs a
  // login and isn't gone.
  shop.page("a.com/2", "<script>hint='帐号不存在'</script><input name=code type=\"password\">");
  shop.page("a.com/3", R"({"status":4,"message":"\u76f8\u518c\u4e0d\u5b58\u5728"})");
  // Here the visible words ask for the password, without a field of that type.
  shop.page("a.com/4", "<h1>这个相册已加密，请输入密码</h1><input name=answer>");
  // The words stand only in a script, and what the reader sees is "busy". So E may come later and
  // counts as incomplete, not as gone.
  shop.page("a.com/5", "<script>hint='相册不存在'</script><p>busy");
  download();
  EXPECT_EQ(state(0), "已不存在");
  EXPECT_EQ(world.status_lines.back(),
            "1个相册不完整（E），再次下载可以补全。2个相册需要登录或密码（B、D）。2个相册已不存在（A、C）。");
}

TEST_F(AlbumEngine, PagesThatOverlapBringEachPictureOnce) {
  add({.title = "A", .count = "7", .url = "http://a.com/1"});
  shop.page("a.com/1?page=1", "/1.jpg\n/2.jpg\n/3.jpg");
  shop.page("a.com/1?page=2", "/3.jpg\n/4.jpg\n/5.jpg");  // one was put in front meanwhile
  shop.page("a.com/1?page=3", "/5.jpg\n/6.jpg\n/7.jpg");
  download();
  // Nine entries give seven files without a gap, so a repeated picture uses up no number. Twice on
  // one page is another matter: there each place gets its file.
  EXPECT_EQ(files(), (std::set<std::string>{"A/01.jpg", "A/02.jpg", "A/03.jpg", "A/04.jpg", "A/05.jpg",
                                            "A/06.jpg", "A/07.jpg"}));
  EXPECT_EQ(state(0), "下载完成");
}

TEST_F(AlbumEngine, AnAlbumThatHoldsBackAPageIsIncomplete) {
  add({.title = "A", .count = "60", .url = "http://a.com/1"});  // then nothing comes
  add({.title = "B", .count = "60", .url = "http://a.com/2"});  // then the same page again
  add({.title = "C", .count = "31", .url = "http://a.com/3"});  // the others were deleted
  Text page;
  for (int i = 1; i <= 20; ++i) page += "/" + std::to_string(i) + ".jpg\n";
  for (const char* album : {"a.com/1", "a.com/3"}) {
    shop.page(album, "没有了");
    shop.page(Text(album) + "?page=1", page);
  }
  // Every page of B is the same, as no page number is given here. A and C turn empty behind page
  // 1.
  shop.page("a.com/2", page);
  download();
  // Each album brings 20 pictures. That is too few for a count of 60, while 20 of 31 pass as
  // complete.
  EXPECT_EQ(world.status_lines.back(), "2个相册不完整（A、B），再次下载可以补全。");
}

TEST_F(AlbumEngine, AnAlbumOfUnknownSizeEndsWherePagesRepeat) {
  add({.title = "A", .count = "未知", .url = "http://a.com/1"});
  shop.page("a.com/1", "/1.jpg\n/2.jpg");  // whatever page is asked
  download();
  // The second request brings nothing new, and that ends the album.
  EXPECT_EQ(shop.requests_for("a.com/1"), 2);
  EXPECT_EQ(files(), (std::set<std::string>{"A/00001.jpg", "A/00002.jpg"}));
}

TEST_F(AlbumEngine, AnAlbumOfUnknownSizeEndsBehindItsLastPage) {
  for (const int status : {404, 403}) {
    const Text number = std::to_string(status);
    add({.title = number, .url = "http://a.com/" + number});
    shop.page("a.com/" + number + "?page=1", "/1.jpg");
    // Both albums get their first picture. Only the status of the second page decides whether that
    // was all.
    shop.answer("a.com/" + number + "?page=2", {.status = status});
  }
  download();
  EXPECT_EQ(state(0), "下载完成");
  EXPECT_EQ(state(1), "下载失败");  // the site turned us away
}

TEST_F(AlbumEngine, AFailedPageIsNoEndUnlessThreeFollowEachOther) {
  add({.title = "A", .url = "http://a.com/1"});
  for (const char* page : {"1", "3", "7"}) shop.page("a.com/1?page=" + Text(page), "/" + Text(page) + ".jpg");
  // Answers for the pages without one of their own: 2, 4, 5, 6 and those behind 7.
  shop.answer("a.com/1", {.status = 503});
  download();
  // Page 2 fails alone, so page 3 is still read and its picture becomes number 2. Pages 4, 5 and 6
  // fail in a row and end the album before page 7.
  EXPECT_EQ(files(), (std::set<std::string>{"A/00001.jpg", "A/00002.jpg"}));
  EXPECT_EQ(shop.requests_for("a.com/1?page=7"), 0);
  EXPECT_EQ(state(0), "下载失败");
}

TEST_F(AlbumEngine, AStopEndsTheWorkBetweenTwoFiles) {
  add({.title = "A", .count = "400", .url = "http://a.com/1"});
  add({.title = "B", .count = "1", .url = "http://a.com/2"});
  Text list;
  for (int i = 1; i <= 400; ++i) list += "/" + std::to_string(i) + ".jpg\n";
  shop.page("a.com/1?page=1", list);
  // The stop comes as soon as the engine first reports its count, with most of the 400 pictures
  // still to come.
  world.on_counter = [&] {
    EXPECT_TRUE(world.http->cookies().held());  // whatever other windows begin
    world.stop.request_stop();
  };
  const Outcome outcome = download();
  EXPECT_FALSE(world.http->cookies().held());
  EXPECT_TRUE(outcome.try_again);
  // Pictures that were never fetched because of the stop don't count as failures.
  EXPECT_EQ(outcome.failed, 0);
  // Leaves room for files that were already under way when the stop came.
  EXPECT_LE(files().size(), 8u);
  EXPECT_EQ(state(0), "已停止");
  // B was never begun, so its row has no state at all.
  EXPECT_FALSE(world.rows[1].changed.contains("state"));
  EXPECT_EQ(world.status_lines.back(), "已停止下载！");
}

}  // namespace
