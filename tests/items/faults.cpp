// Whatever happens to a file, the item ends in order, tells it, and keeps the numbers without gaps.
#include <gtest/gtest.h>

#include <QImage>

#include "tests/items/test_site.h"
#include "tests/support/small_disk.h"
#include "tests/support/test_picture.h"
#include "toolkit/picture_gif.h"

namespace {

using Files = std::set<std::string>;

const Text link = "http://www.test.com/item?id=7";
// Three main pictures, which are saved as 1 to 3, and three of the description, which are saved as
// 001 to 003. The title gives the folder its name.
const Text page = test_page(
    "Dress", R"("//img.test.com/1.jpg" "//img.test.com/2.jpg" "//img.test.com/3.jpg")", {},
    R"(<img src="//img.test.com/a.jpg"><img src="//img.test.com/b.jpg"><img src="//img.test.com/c.jpg">)");

// Sets the options that most expected file lists here rest on: no records, no folder for each
// kind, no picture twice. Without it a description picture lands in Dress/细节图. It returns the
// world so that run() can follow in the same expression.
ItemWorld& plain(ItemWorld& world) {
  world.wishes.store.records = {};
  world.wishes.options.folder_for_each_kind = false;
  world.wishes.options.filter_duplicates = true;
  return world;
}

TEST(Faults, EndTheItemInOrder) {
  const Files all{"Dress/1.jpg",   "Dress/2.jpg",   "Dress/3.jpg",
                  "Dress/001.jpg", "Dress/002.jpg", "Dress/003.jpg"};
  // When 2.jpg can't be had, the third picture takes its number, so no gap is left.
  const Files one_less{"Dress/1.jpg", "Dress/2.jpg", "Dress/001.jpg", "Dress/002.jpg", "Dress/003.jpg"};
  const Text picture = "img.test.com/2.jpg";
  struct Case {
    const char* what;
    Text address;
    Reply reply;
    bool once;
    Files files;
    int failed;
    bool finished;
  };
  // A failure is final or may pass. After a 404, a web page or JSON in place of a picture, asking
  // again is no use, so the item finishes with one failed file. A broken or empty body and a 429
  // may be better next time, so the item stays unfinished. A 503 or 500 that comes once is made
  // good by a second request within the same run, but a 429 isn't asked again.
  const Case cases[] = {
      {"all is well", "x.com/", {}, false, all, 0, true},
      {"no page", "www.test.com/item", {.status = 503}, false, {}, 0, false},
      {"an error page with the shop's name",
       "www.test.com/item",
       {.status = 404, .body = page},
       false,
       {},
       0,
       false},
      {"a check with the shop's name",
       "www.test.com/item",
       {.body = test_page("Who are you?", {})},
       false,
       {},
       0,
       false},
      {"a page on the second try", "www.test.com/item", {.status = 500}, true, all, 0, true},
      {"gone for good", picture, {.status = 404}, false, one_less, 1, true},
      {"a web page", picture, {.body = "<html>busy</html>", .type = "text/html"}, false, one_less, 1, true},
      {"an answer in JSON", picture, {.body = "{}", .type = "text/plain"}, false, one_less, 1, true},
      {"half a body", picture, {.body = "half", .fault = Reply::Fault::cut}, false, one_less, 1, false},
      {"half a picture of unknown length",
       picture,
       {.body = test_picture(400, 300, "2"), .fault = Reply::Fault::hang_up},
       false,
       one_less,
       1,
       false},
      {"nothing", picture, {.body = ""}, false, one_less, 1, false},
      {"a picture on the second try", picture, {.status = 503}, true, all, 0, true},
      {"a limit, which is no reason to ask again", picture, {.status = 429}, true, one_less, 1, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestShop shop("none");
    shop.page("www.test.com/item", page);
    // once() gives the reply to a single request, answer() to all of them. That is what tells a
    // passing fault from a lasting one.
    c.once ? shop.once(c.address, c.reply) : shop.answer(c.address, c.reply);
    ItemWorld world;
    const Outcome outcome = plain(world).run(test_site(), link);
    EXPECT_EQ(world.files(), c.files);
    EXPECT_EQ(outcome.failed, c.failed);
    EXPECT_EQ(outcome.new_files, static_cast<int>(c.files.size()));
    EXPECT_EQ(outcome.finished(), c.finished);
    // The last status line ends with "！" exactly when a picture failed or the page wasn't found.
    const bool told = world.status_lines.back().ends_with("！");
    EXPECT_EQ(told, c.failed > 0 || !outcome.page_found);
  }
}

TEST(Faults, ALinkThatLeadsToNoItemStays) {
  TestShop shop("none");
  shop.page("www.test.com/item", page);
  Site no_item = test_site(), page_of_browser = test_site();
  // The page itself arrives, but the site's code finds no item in it. The item must not count as
  // done.
  no_item.read_page = [](Item& item) { item.give_up(); };
  page_of_browser.page.marks = {"only after a login"};  // The user closes the browser's window.
  for (const Site& site : {no_item, page_of_browser}) {
    ItemWorld world;
    EXPECT_FALSE(world.run(site, link).finished());
    EXPECT_EQ(world.files(), Files{});
  }

  shop.page("www.test.com/item", test_page("Dress without a description", "//img.test.com/1.jpg"));
  ItemWorld world;
  // Without main pictures and without a description there is nothing to fetch, and that is a
  // finished item, not a failed one.
  plain(world).wishes.options.main_pictures = false;
  EXPECT_TRUE(world.run(test_site(), link).finished());
}

TEST(Faults, AddressesInADescriptionThatGiveNoPicture) {
  const Bytes dot = test_picture(1, 1);
  struct Case {
    Text address;
    Reply reply;
    int failed;
    bool finished;
  };
  // What counts is whether the address was likely to be a picture. img.test.com also gives a.jpg,
  // so its failure is told and keeps the item open, while one at count.test.com is ignored. A
  // picture of one pixel is left out without a word. Addresses of the user's disk or network count
  // as failed, but no later try would help, so the item finishes.
  const Case cases[] = {
      {"//img.test.com/file/7", {.status = 503}, 1, false},  // others came from there
      {"//count.test.com/file/7", {.status = 503}, 0, true},
      {"//img.test.com/seen?id=7", {.body = dot, .type = "image/jpeg"}, 0, true},
      {"file:///C:/Users/shop/a.jpg", {}, 1, true},
      {"http://192.168.1.1/restart.jpg", {}, 1, true},
      {"about:blank", {}, 0, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.address);
    TestShop shop("none");
    shop.page("www.test.com/item",
              test_page("Dress", "//main.test.com/1.jpg", {},
                        "<img src=\"" + c.address + "\"><img src=//img.test.com/a.jpg>"));
    // Cuts the query and the leading slashes: "//img.test.com/seen?id=7" becomes
    // "img.test.com/seen". For the addresses that don't begin with slashes the result is one that
    // no request uses.
    shop.answer(Text(before(c.address, "?")).substr(2), c.reply);
    ItemWorld world;
    const Outcome outcome = plain(world).run(test_site(), link);
    EXPECT_EQ(outcome.failed, c.failed);
    EXPECT_EQ(outcome.finished(), c.finished);
    EXPECT_EQ(world.files(), (Files{"Dress/1.jpg", "Dress/001.jpg"}));
  }
}

TEST(Faults, AShopInTheUsersOwnNetworkIsAsGoodAsAnyOther) {
  TestShop shop("none");
  for (const Text host : {"192.168.1.5", "www.test.com"})
    shop.page(host + "/item", test_page("Dress", "//192.168.1.6/1.jpg"));
  ItemWorld world;
  EXPECT_EQ(plain(world).run(test_site(), "http://192.168.1.5/item?id=7").new_files, 1);
  EXPECT_EQ(world.run(test_site(), link).new_files, 0);
  world.wishes.services["test.pictures"] = "192.168.1.6";
  EXPECT_EQ(world.run(test_site(), link).new_files, 1);
}

// Some shops name their pictures without an ending.
TEST(Faults, ADescriptionOfWhichNothingComesIsTold) {
  const Text one = "<img src=//img.test.com/640>", other = "<img src=//img.test.com/641>";
  // Both answers count as failed pictures. They differ in the end: a 503 may pass and keeps the
  // item open, a 404 won't and lets it finish.
  for (const int status : {503, 404})
    for (const Text& text : {one, "<img src=//main.test.com/a.jpg>" + one + other}) {
      TestShop shop("none");
      shop.page("www.test.com/item", test_page("Dress", "//main.test.com/1.jpg", {}, text));
      for (const char* address : {"img.test.com/640", "img.test.com/641"})
        shop.answer(address, {.status = status});
      ItemWorld world;
      const Outcome outcome = plain(world).run(test_site(), link);
      EXPECT_EQ(outcome.failed, text == one ? 1 : 2);
      EXPECT_EQ(outcome.finished(), status == 404) << "gone for good";
    }
}

// What is gone for good holds no link while the product has other main pictures.
TEST(Faults, AnItemWhoseMainPicturesAreAllGoneKeepsItsLink) {
  TestShop shop("none");
  shop.page("www.test.com/item", page);
  // The shop keeps the earlier 404s, so one more picture is gone in each round, and in the third
  // round no main picture is left. Each round has a new world, so files of an earlier one can't
  // help.
  for (const auto& [picture, finished] : {std::pair{"1.jpg", true}, {"2.jpg", true}, {"3.jpg", false}}) {
    shop.answer("img.test.com/" + Text(picture), {.status = 404});
    ItemWorld world;
    EXPECT_EQ(plain(world).run(test_site(), link).finished(), finished) << picture;
  }
}

TEST(Faults, ReviewsThatComeAgainForEachPageEndTheList) {
  TestShop shop("none");
  shop.page("www.test.com/item", page);
  shop.page("www.test.com/reviews", "很好的裙子");
  Site site = test_site();
  // The shop gives the same text whatever the page number is. The second page brings nothing new,
  // and that must end the list, or it would go on without end.
  site.reviews.page = [](Item& item, int number) {
    const Text& answer = item.ask("//www.test.com/reviews?page=" + std::to_string(number), {"裙子"});
    return std::vector<Review>{{.content = answer}};
  };
  ItemWorld world;
  EXPECT_TRUE(plain(world).run(site, link).finished());
  EXPECT_EQ(shop.requests_for("www.test.com/reviews"), 2);
}

TEST(Faults, AnotherAddressStandsInForWhatIsGoneOnly) {
  Site site = test_site();
  site.main_pictures = [](Item&) {
    return std::vector<RemotePicture>{
        {.url = "//img.test.com/large.jpg", .otherwise = "//img.test.com/small.jpg"}};
  };
  // After a 404 the small picture is fetched in its place. After a 503 the large one may come
  // back, so nothing is saved and the item stays open for a later run.
  for (const auto& [status, files] : {std::pair{404, Files{"Dress/1.jpg"}}, {503, Files{}}}) {
    TestShop shop("none");
    shop.page("www.test.com/item", test_page("Dress", {}));
    shop.answer("img.test.com/large.jpg", {.status = status});
    ItemWorld world;
    EXPECT_EQ(plain(world).run(site, link).finished(), !files.empty());
    EXPECT_EQ(world.files(), files);
  }
}

TEST(Faults, AFullDiskAndAStopKeepWhatIsWhole) {
  TestShop shop("none");
  shop.page("www.test.com/item", page);
  ItemWorld full;
  // The small disk lives just as long as this function, so the world is examined when there is
  // room again.
  const Outcome no_room = [&] {
    const SmallDisk disk(100);
    return plain(full).run(test_site(), link);
  }();
  EXPECT_TRUE(no_room.disk_full);
  EXPECT_FALSE(no_room.finished());
  EXPECT_EQ(full.files(), Files{});

  ItemWorld stopped;
  stopped.on_counter = [&](const Text& text) {
    // Stops the run from inside, as soon as the second file is counted. The two whole files stay,
    // and no part of a third may be left.
    if (text == "新下载：2个文件") stopped.stop.request_stop();
  };
  EXPECT_FALSE(plain(stopped).run(test_site(), link).finished());
  EXPECT_EQ(stopped.files(), (Files{"Dress/1.jpg", "Dress/2.jpg"}));
}

TEST(Faults, WhateverStaysUndoneKeepsTheLink) {
  using Pictures = std::vector<RemotePicture>;
  // All three faults enter through the site's function for the sku pictures, which the item calls
  // after its page was found. That's why page_found must hold while finished() must not.
  const struct {
    const char* what;
    Pictures (*sku_pictures)(Item&);
  } cases[] = {
      {"a fault in the shop's code", [](Item&) -> Pictures { throw std::runtime_error("an odd page"); }},
      {"a text that can't be written",
       [](Item& item) {
         // A file stands where write() needs a folder, so the text has nowhere to go.
         write_file(item.folder() / "notes", "a file in place of the folder");
         return item.write(item.folder() / "notes", "1.txt", "text"), Pictures{};
       }},
      {"a lost row of a table",
       [](Item& item) {
         // A folder with the table's name makes it impossible to write the table.
         make_folders(item.settings().options.save_folder / "all.xls");
         return item.add_rows("all.xls", "title", "Dress"), Pictures{};
       }},
  };
  for (const auto& [what, sku_pictures] : cases) {
    TestShop shop("none");
    shop.page("www.test.com/item", page);
    ItemWorld world;
    Site site = test_site();
    site.sku_pictures = sku_pictures;
    const Outcome outcome = plain(world).run(site, link);
    EXPECT_TRUE(outcome.page_found) << what;
    EXPECT_FALSE(outcome.finished()) << what;
  }
}

TEST(Faults, AFolderThatIsMovedAwayKeepsTheLink) {
  TestShop shop("none");
  shop.page("www.test.com/item", page);
  ItemWorld world;
  const Path save = world.wishes.options.save_folder;
  // Moves the folder away in the middle of the run, as a user might who sorts the first pictures.
  world.on_counter = [&](const Text& text) {
    if (text == "新下载：2个文件") std::filesystem::rename(save / "Dress", save / "sorted");
  };
  const Outcome outcome = plain(world).run(test_site(), link);
  EXPECT_FALSE(outcome.finished());
  EXPECT_EQ(outcome.failed, 2);
  // The handler must go before the second run, or it would move the folder again. This run must
  // fetch the item anew and finish.
  world.on_counter = [](const Text&) {};
  EXPECT_TRUE(plain(world).run(test_site(), link).finished());
}

TEST(Faults, APictureThatCannotBeChangedIsTold) {
  TestShop shop("none");
  shop.page("www.test.com/item", page);
  Bytes huge = write_gif(QImage(3, 3, QImage::Format_RGB32));
  // Bytes 6 to 9 of a GIF are its width and height, so this one claims 65535 by 65535 pixels. It
  // must not be unpacked just to be made smaller.
  huge.replace(6, 4, "\xFF\xFF\xFF\xFF");
  shop.answer("img.test.com/2.jpg", {.body = huge, .type = "image/gif"});
  Bytes damaged = test_picture(900, 300);
  damaged[damaged.find("\xFF\xDB") + 1] = '\xFE';  // a table that its decoder needs becomes a comment
  shop.answer("img.test.com/3.jpg", {.body = damaged, .type = "image/jpeg"});
  // Half a WebP can't become a JPEG, but is narrow enough: nobody has asked for a change.
  const Bytes webp = read_file(shops() / "xiaohongshu_note_today/sns-webpic-qc.xhscdn.com/20260401/cc" /
                               "1040g-bread!nd_dft_wlteh_webp_3")
                         .value();
  shop.answer("img.test.com/1.jpg", {.body = webp.substr(0, webp.size() / 2), .type = "image/webp"});
  ItemWorld world;
  plain(world).wishes.store.pictures.limits_main = true;
  const Outcome outcome = world.run(test_site(), link);
  // The huge GIF and the damaged JPEG stay as they came and are counted. Another download would
  // bring the same bytes, so the item still finishes.
  EXPECT_EQ(outcome.left_undone, 2);
  EXPECT_TRUE(outcome.finished());
}

// 1 and 3 show the same, 2 comes late, and c is too low to be wanted.
TEST(Faults, ASecondRunFetchesOnlyWhatIsMissing) {
  TestShop shop("none");
  shop.page("www.test.com/item", page);
  const Bytes same = test_picture(400, 300, "same"), other = test_picture(400, 300, "other");
  const auto answer = [&](Text name, const Bytes& bytes) {
    shop.answer("img.test.com/" + name, {.body = bytes, .type = "image/jpeg"});
  };
  answer("1.jpg", same);
  answer("3.jpg", same);
  answer("b.jpg", other);
  answer("c.jpg", test_picture(400, 3, "line"));
  shop.answer("img.test.com/2.jpg", {.status = 503});
  ItemWorld world;
  plain(world).wishes.store.pictures.drops_low = true;
  Site site = test_site();
  site.main_videos = [](Item&) { return std::vector{Video{"//img.test.com/film.mp4"}}; };
  // 2.jpg fails with a 503, which keeps the item open. The third picture repeats the first and is
  // dropped, so just one main picture is saved.
  EXPECT_FALSE(world.run(site, link).finished());
  const Files without_2{"Dress/1.jpg", "Dress/001.jpg", "Dress/002.jpg", "Dress/DressA.mp4"};
  EXPECT_EQ(world.files(), without_2);

  // 2.jpg now has the same bytes as b.jpg, and both are kept: one is a main picture, the other
  // belongs to the description.
  answer("2.jpg", other);
  // Noted here so that the checks below count the requests of the later runs alone. Later
  // additions to this test must keep the sums in step.
  const auto seen = shop.requests().size();
  const Outcome outcome = world.run(site, link);
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.new_files, 1);
  EXPECT_EQ(shop.requests().size(), seen + 2);  // the page and 2.jpg
  Files all = without_2;
  all.insert("Dress/2.jpg");
  EXPECT_EQ(world.files(), all);

  // Now the shop shows them in another order.
  shop.page("www.test.com/item", replace(replace(page, "/1.jpg", "/x.jpg"), "/2.jpg", "/1.jpg"));
  // The page now lists x.jpg, 1.jpg and 3.jpg. The picture from 1.jpg moves to the second place
  // and gets that number, without being fetched again.
  world.run(site, link);
  EXPECT_EQ(read_file(world.wishes.options.save_folder / "Dress/2.jpg"), same);
  EXPECT_EQ(shop.requests().size(), seen + 4);  // the page and x.jpg

  // Without the size filter c comes, too. With it again, nothing is fetched only to be measured.
  for (const bool filter : {false, true, true}) {
    world.wishes.store.pictures.drops_low = filter;
    // The new file is expected just in the run without the filter, when c.jpg is wanted. In the
    // two runs after it the count must be 0.
    EXPECT_EQ(world.run(site, link).new_files, !filter);
  }
  // Four requests from before, three for the page and one for c.jpg make eight.
  EXPECT_EQ(shop.requests().size(), seen + 8);  // the page each time, and c.jpg
  EXPECT_TRUE(world.files().contains("Dress/003.jpg"));
}

TEST(Faults, APictureInSeveralPlacesIsAskedOnce) {
  TestShop shop("none");
  shop.page("www.test.com/item",
            test_page("Dress", "//i.test.com/1.jpg",
                      R"(//i.test.com/c.jpg" title="red" //i.test.com/c.jpg" title="blue")",
                      R"(<img src="//i.test.com/line.jpg">1<img src="//i.test.com/line.jpg">)"));
  ItemWorld world;
  // With the filter on, the second use of an address would give no file. Here each place gets its
  // own file, though the picture is fetched once.
  plain(world).wishes.options.filter_duplicates = false;
  EXPECT_TRUE(world.run(test_site(), link).finished());
  EXPECT_EQ(world.files(),
            (Files{"Dress/1.jpg", "Dress/red.jpg", "Dress/blue.jpg", "Dress/001.jpg", "Dress/002.jpg"}));
  for (const View address : {"i.test.com/c.jpg", "i.test.com/line.jpg"})
    EXPECT_EQ(shop.requests_for(address), 1);
}

TEST(Faults, AListOfAFilmsPiecesIsToldAndHoldsNoLink) {
  TestShop shop("none");
  shop.page("www.test.com/item", page);
  shop.page("img.test.com/film.m3u8", "#EXTM3U\nfilm_1.ts\n");
  ItemWorld world;
  Site site = test_site();
  // This address leads to a text that lists the pieces of the film, not to a film. It counts as
  // one failure, which another run couldn't mend, so the item finishes.
  site.main_videos = [](Item&) { return std::vector{Video{"//img.test.com/film.m3u8?token=1"}}; };
  const Outcome outcome = plain(world).run(site, link);
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.failed, 1);
  EXPECT_EQ(world.files().size(), 6u);  // the pictures
}

TEST(Faults, AServerThatNeverAnswersIsNotAskedForEveryPicture) {
  TestShop shop("none");
  Text gallery = "\"//img.test.com/good.jpg\"";
  for (int i = 0; i < 40; ++i) {
    const Text address = "dead.test.com/" + std::to_string(i) + ".jpg";
    gallery += " \"//" + address + "\"";
    // Each answer breaks off, so each picture of this host looks worth another try. Asking for all
    // 40 could keep the user waiting for a long time.
    shop.answer(address, {.body = "half", .fault = Reply::Fault::cut});
  }
  shop.page("www.test.com/item", test_page("Dress", gallery));
  ItemWorld world;
  const Outcome outcome = plain(world).run(test_site(), link);
  // All 40 count as failed, though fewer than 20 requests may reach the host: after some failures
  // the rest is given up unasked. The picture from the other host must still arrive.
  EXPECT_EQ(outcome.failed, 40);
  EXPECT_EQ(outcome.new_files, 1);
  EXPECT_FALSE(outcome.finished());
  const auto requests = shop.requests();
  EXPECT_LT(std::count_if(requests.begin(), requests.end(),
                          [](const SeenRequest& seen) { return seen.host == "dead.test.com"; }),
            20);
}

// Where the server doesn't say how long its answer is.
TEST(Faults, WhatBreaksOffIsAskedOnceMore) {
  // Builds one box of an MP4 file: four bytes of length, the highest first, then the name, then
  // filling. The length includes these eight bytes, so 600 is written as 0, 0, 2, 0x58.
  const auto box = [](View name, std::size_t length) {
    Bytes bytes(length, 'x');
    return bytes.replace(0, 8,
                         Bytes{0, 0, static_cast<char>(length >> 8), static_cast<char>(length)} + Text(name));
  };
  // Whether a film is whole must be told from the lengths written inside it, with its index in
  // front or behind. In the Flash film the tag says 0x64, or 100 bytes of data; with the other 7
  // bytes of its head and 4 behind it that makes the 111 at the end.
  const Bytes index_in_front = box("ftyp", 16) + box("moov", 40) + box("mdat", 600),
              index_behind = box("ftyp", 16) + box("mdat", 600) + box("moov", 600),
              flash = Bytes("FLV\1\5\0\0\0\x9\0\0\0\0", 13) + Bytes("\x9\0\0\x64", 4) + Bytes(111, 'x');
  for (const Bytes& film : {index_in_front, index_behind, flash}) {
    TestShop shop("none");
    shop.answer("v.test.com/1.mp4", {.body = film, .type = "video/mp4", .fault = Reply::Fault::hang_up});
    const TemporaryFolder folder;
    const Path file = folder / "1.mp4";
    const auto http = make_http();
    const Request request{.url = "http://v.test.com/1.mp4", .media = true};
    // The connection closes early in both tries, so the result is broken and no part of the film
    // stays on the disk.
    EXPECT_EQ(fetch_file(*http, {}, request, &file).end, Answer::End::broken);
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(shop.requests().size(), 2u);
    shop.answer("v.test.com/1.mp4",
                {.body = film + film, .type = "video/mp4", .fault = Reply::Fault::hang_up});
    // What arrives of the doubled film before the connection closes is exactly one whole film. The
    // connection ends just as badly as before, but the lengths inside add up, so the file is kept.
    EXPECT_TRUE(fetch_file(*http, {}, request, &file).ok());
    EXPECT_EQ(read_file(file), film);
  }

  const Text whole = "<!DOCTYPE html><html><body>" + page + "</body></html>";
  TestShop shop("none");
  shop.page("www.test.com/item", whole);
  // The first answer lacks its end and must not be used, though it may well hold the title and
  // some pictures. The second one is whole, and the last picture of the description shows that it
  // was read.
  shop.once("www.test.com/item", {.body = whole, .fault = Reply::Fault::hang_up});
  ItemWorld world;
  EXPECT_TRUE(world.run(test_site(), link).finished());
  EXPECT_TRUE(world.files().contains("Dress/细节图/003.jpg"));
}

TEST(Faults, APictureWhoseHostIsNoMoreHoldsNoLink) {
  // Passes requests on to a real client, but answers those for 2.jpg as if the name of their host
  // no longer existed.
  struct NameServer : Http {
    Answer send(const Request& request, std::stop_token stop, const Path* into) override {
      const bool is_no_more = contains(request.url, "/2.jpg");
      return is_no_more ? Answer{.end = Answer::End::nowhere, .media = true}
                        : http->send(request, stop, into);
    }
    CookieJar& cookies() override { return http->cookies(); }
    const std::unique_ptr<Http> http = make_http();
  };
  TestShop shop("none");
  shop.page("www.test.com/item", page);
  ItemWorld world;
  world.http = std::make_shared<NameServer>();
  const Outcome outcome = world.run(test_site(), link);
  // A host that is no more is as final as a 404: the picture is told as failed, and the item
  // finishes.
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.failed, 1);
}

TEST(Faults, NamesFromAPageStayInTheItemsFolder) {
  for (const Text& name : {Text("..\\..\\x"), Text("../../x"), Text(".."), Text("a/../../x"), Text("C:\\x"),
                           Text("con"), Text(".")}) {
    SCOPED_TRACE(name);
    TestShop shop("none");
    shop.page("www.test.com/item",
              test_page(name, "//img.test.com/1.jpg", "\"//img.test.com/2.jpg\" title=\"" + name + "\""));
    ItemWorld world;
    // The folder's name is made of title and id, so the odd name comes in on three ways: the
    // title, the id in the link and the name of a sku picture.
    plain(world).wishes.store.naming.文件夹标题 = "商品标题商品ID或日期";
    EXPECT_EQ(world.run(test_site(), "http://www.test.com/item?id=" + name).new_files, 2);
    const auto files = world.files();
    for (const std::string& file : files) {
      // One slash means a file directly in the item's folder, which lies directly in the save
      // folder. A name that led up or further down would change that number.
      EXPECT_EQ(std::count(file.begin(), file.end(), '/'), 1) << file;
      EXPECT_TRUE(file.ends_with(".jpg")) << file;
    }
    // The two pictures must also have different names after the odd characters are taken out.
    EXPECT_EQ(files.size(), 2u);
  }
}

TEST(Faults, ItemsOfOneTitleKeepApartAndEachFindsItsOwnAgain) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", "//img.test.com/1.jpg"));
  ItemWorld world;
  plain(world);
  Site site = test_site();
  // The id 1 is also the beginning of 12, and still each has its own folder. The third run finds
  // the first folder again and makes no new one.
  for (const char* id : {"1", "12", "1"}) world.run(site, "https://www.test.com/item?id=" + Text(id));
  EXPECT_EQ(world.files(), (Files{"Dress/1.jpg", "Dress_2/1.jpg"}));
  write_file(world.wishes.options.save_folder / "Dress_2" / ".999999999-1.kolvane-part", "left by a crash");
  std::filesystem::remove_all(world.wishes.options.save_folder / "Dress");
  // The book is read anew from its file. Item 12 must return to Dress_2, though the name Dress is
  // free again and the link now begins with http.
  world.book.emplace(world.folder / "folders.txt");  // the program was started anew
  world.run(site, "http://www.test.com/item?id=12");
  EXPECT_EQ(world.files(), Files{"Dress_2/1.jpg"});
  // Item 3 takes the free name Dress, and item 4 gets the next free number, Dress_3.
  for (const char* id : {"3", "4"}) world.run(site, "http://www.test.com/item?id=" + Text(id));
  shop.page("www.test.com/item", test_page("DRESS", "//img.test.com/1.jpg"));
  // DRESS and Dress count as the same name, since Windows doesn't tell them apart. The new item
  // therefore gets DRESS_4.
  world.run(site, "http://www.test.com/item?id=5");
  EXPECT_EQ(world.files(), (Files{"DRESS_4/1.jpg", "Dress/1.jpg", "Dress_2/1.jpg", "Dress_3/1.jpg"}));

  // Now the files go straight into the save folder, and the number that keeps two items apart
  // moves from the folder's name to the file's. The third run is item 1 again and must find its
  // own 1.png.
  site.beside_others = true;
  shop.page("www.test.com/item", test_page("Dress", "//img.test.com/1.png"));
  for (const char* id : {"1", "2", "1"}) world.run(site, "http://www.test.com/item?id=" + Text(id));
  EXPECT_TRUE(world.files().contains("1.png") && world.files().contains("1_2.png") &&
              !world.files().contains("1_3.png"));
}
}  // namespace
