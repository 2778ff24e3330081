// A link that is run again, after the shop, the settings or the seller's own hands changed something.
#include <gtest/gtest.h>

#include <regex>

#include "sites/common/item_package.h"
#include "tests/items/test_site.h"
#include "tests/support/saved_files.h"
#include "tests/support/small_disk.h"
#include "tests/support/test_picture.h"
#include "toolkit/digest.h"
#include "toolkit/marks.h"
#include "visit/own_files.h"

namespace {

namespace fs = std::filesystem;
const Text link = "http://www.test.com/item?id=7";

// Each colour has a gallery of its own; the film's address is signed anew each time.
Site shop_with_galleries() {
  // Every address is cut from the page text, so a test changes what the shop offers just by
  // serving another page.
  Site site = test_site();
  site.names = Names::numbered;
  site.sku = {.number = SkuRules::Number::front, .galleries_beside_pictures = true};
  // The film's address ends at the next "<", which is why the pages below close it with a bare "<"
  // after the signature.
  site.main_videos = [](Item& item) { return std::vector{Video{piece(item.page, "<film>", "<")}}; };
  site.sku_pictures = [](Item& item) {
    std::vector<RemotePicture> colours =
        pictures(piece(item.page, "<colours>", "</colours>"), {.name = {.begin = "title=\""}});
    // The colour's name doubles as the tag of its gallery: a colour titled "red" is looked up
    // under <red>. A colour without such a part, like "new" below, ends up with no gallery folder.
    for (RemotePicture& colour : colours) colour.page = colour.name;
    return colours;
  };
  site.colour_gallery = [](Item& item, const RemotePicture& colour) {
    return pictures(piece(item.page, "<" + colour.page + ">", "</"));
  };
  return site;
}

class World : public ItemWorld {
 public:
  // The local page is switched on, so runs also write .html files; pictures_there has to leave
  // them out.
  World() {
    wishes.options.csv_package = false;
    wishes.store.records = {.local_page = true};
  }
  // The folder is fixed as "Dress", so this only fits pages with that title and runs that give the
  // folder no other name.
  Path place(const char* file) const { return wishes.options.save_folder / "Dress" / to_path(file); }
  // Goes through a third name, because a rename onto an existing file would replace it and lose
  // one of the two pictures.
  void swap(const char* one, const char* other) const {
    fs::rename(place(one), place("aside"));
    fs::rename(place(other), place(one));
    fs::rename(place("aside"), place(other));
  }
  // "1.jpg=a": every file but pages, with the picture that it holds.
  std::string pictures_there(const std::map<Bytes, std::string>& names) const {
    std::string text;
    for (const std::string& file : files()) {
      // Files are recognised by their bytes and not by their names, so a picture under a wrong
      // name shows up as such. Content that the map doesn't hold is printed as "?". The sizeof
      // below counts the closing zero, which gives 6, just the length of "Dress/".
      const auto name = names.find(read_file(wishes.options.save_folder / file).value());
      if (!file.ends_with(".html"))
        text += file.substr(sizeof "Dress") + "=" + (name == names.end() ? "?" : name->second) + " ";
    }
    return text;
  }
};

// One row of the table. The order is: run with first, change page and settings, run with later,
// let the seller act, run with later again. Only then are the files compared, so a row also shows
// that the third run disturbs nothing that the second one got right.
struct Change {
  const char* what;
  // The second and the third run both see later.
  Text first, later;             // what the shop shows
  // May be null, as may seller.
  void (*settings)(World&);      // changed at the same time
  void (*seller)(const World&);  // afterwards
  // In the form of pictures_there, in the order in which files() lists the names, with a space
  // behind the last entry too.
  Text files;
};

// Tags for the description, whose pictures land in 细节图; the quoted lists below are for the main
// pictures in 主图 or for the colours.
const Text a = "<img src=//i.cn/a.jpg>", b = "<img src=//i.cn/b.jpg>", c = "<img src=//i.cn/c.jpg>",
           low = "<img src=//i.cn/low.jpg>";
const Text ab = R"("//i.cn/a.jpg" "//i.cn/b.jpg")", ba = R"("//i.cn/b.jpg" "//i.cn/a.jpg")";
// In the first row b moves from colour 1, "red", to colour 2, "blue": its file and its gallery
// must follow to 2_blue, with nothing left under the old name, and the newly signed film must not
// come twice. In the third row the shop turns a, b into b, a and the seller swaps the files back.
// His 1.jpg=a and 2.jpg=b stay, and the shop's order goes beside them as 1_2.jpg=b and 2_2.jpg=a.
// His own copy 3.jpg in the fifth row is likewise left alone, and b gets 3_2.jpg.
const Change changes[] = {
    {"a colour gets another name and place",
     test_page("Dress", R"("//i.cn/a.jpg")", R"("//i.cn/b.jpg" title="red")") +
         R"(<red>"//i.cn/c.jpg"</red><film>//i.cn/f.mp4?sign=1<)",
     test_page("Dress", R"("//i.cn/a.jpg")", R"("//i.cn/d.jpg" title="new" "//i.cn/b.jpg" title="blue")") +
         R"(<blue>"//i.cn/c.jpg"</blue><film>//i.cn/f.mp4?sign=2<)",
     nullptr, nullptr,
     "主图/1.jpg=a 主图/DressA.mp4=f 属性图/1_new.jpg=d 属性图/2_blue.jpg=b 属性图/2_blue/001blue.jpg=c "},
    {"the first of two copies is deleted", test_page("Dress", ab, {}, a + b + a),
     test_page("Dress", ab, {}, a + b + a), nullptr,
     [](const World& world) { fs::remove(world.place("细节图/001.jpg")); },
     "主图/1.jpg=a 主图/2.jpg=b 细节图/001.jpg=a 细节图/002.jpg=b 细节图/003.jpg=a "},
    {"the seller takes back what the shop has changed", test_page("Dress", ab), test_page("Dress", ba),
     nullptr, [](const World& world) { world.swap("主图/1.jpg", "主图/2.jpg"); },
     "主图/1.jpg=a 主图/1_2.jpg=b 主图/2.jpg=b 主图/2_2.jpg=a "},
    {"low pictures are dropped, and another one stands on top", test_page("Dress", ab, {}, a + low + b),
     test_page("Dress", ab, {}, c + a + low + b),
     [](World& world) {
       // Before, the places were 001=a, 002=low, 003=b. Now c, a and b count and low doesn't, so a
       // needs 002. The low picture that is already there isn't deleted but makes room as
       // 002_2.jpg.
       world.wishes.store.pictures.drops_low = world.wishes.options.filter_duplicates = true;
     },
     nullptr,
     "主图/1.jpg=a 主图/2.jpg=b 细节图/001.jpg=c 细节图/002.jpg=a 细节图/002_2.jpg=low 细节图/003.jpg=b "},
    {"he has copied a picture to where it belongs now", test_page("Dress", ab),
     test_page("Dress", "//i.cn/c.jpg" + ab),
     [](World& world) { fs::copy(world.place("主图/2.jpg"), world.place("主图/3.jpg")); }, nullptr,
     "主图/1.jpg=c 主图/2.jpg=a 主图/3.jpg=b 主图/3_2.jpg=b "},
    {"all kinds come into one folder", test_page("Dress", ab, {}, b), test_page("Dress", ab, {}, b),
     [](World& world) { world.wishes.store.naming.kinds_together = true; }, nullptr,
     "主图_1.jpg=a 主图_2.jpg=b 细节图_001.jpg=b "},
};

// Each row gets its own shop and World, so no notes or files pass from one row to the next.
TEST(LaterRuns, EndWellWhateverChanged) {
  for (const Change& change : changes) {
    SCOPED_TRACE(change.what);
    TestShop shop("none");
    std::map<Bytes, std::string> names;
    for (const char* name : {"a", "b", "c", "d", "low"}) {
      // The name goes into the picture so that each has bytes of its own; equal bytes would
      // collide as keys of names. "low" measures 40 by 3 where the others have 40 by 40, which is
      // what drops_low acts on.
      const Bytes bytes = test_picture(40, name == Text("low") ? 3 : 40, name);
      shop.answer("i.cn/" + Text(name) + ".jpg", {.body = bytes, .type = "image/jpeg"});
      names[bytes] = name;
    }
    shop.answer("i.cn/f.mp4", {.body = "film", .type = "video/mp4"});
    names["film"] = "f";

    World world;
    const Site site = shop_with_galleries();
    // Films are asked for only in rows whose page has one.
    world.wishes.options.videos = contains(change.first, "<film>");
    shop.page("www.test.com/item", change.first);
    EXPECT_TRUE(world.run(site, link).finished());
    shop.page("www.test.com/item", change.later);
    if (change.settings) change.settings(world);
    EXPECT_TRUE(world.run(site, link).finished());
    if (change.seller) change.seller(world);
    EXPECT_TRUE(world.run(site, link).finished());
    EXPECT_EQ(world.pictures_there(names), change.files);
    // Pictures were renamed between the runs, so the saved page must point to their present names.
    for (const std::string& file : world.files())
      if (file.ends_with(".html")) expect_local_pictures(world.wishes.options.save_folder / file);
  }
}

TEST(LaterRuns, BringWhatAFullDiskLeftOut) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", ab));
  // 5000 bytes are more than the 4000 that the small disk below is given, so b.jpg can't be
  // written in the first run.
  shop.answer("i.cn/b.jpg", {.body = Bytes(5000, 'b'), .type = "image/jpeg"});
  World world;
  {
    // The block ends the limit before the second run, which then has to fetch b.jpg although the
    // first run already dealt with this item.
    const SmallDisk disk(4000);
    EXPECT_FALSE(world.run(test_site(), link).finished());
  }
  EXPECT_FALSE(fs::exists(world.place("主图/2.jpg")));
  EXPECT_TRUE(world.run(test_site(), link).finished());
  EXPECT_TRUE(fs::exists(world.place("主图/2.jpg")));
}

TEST(LaterRuns, TakeNothingForWhatTheyDontBring) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", R"("//i.cn/a.jpg" "//i.cn/b.jpg" "//i.cn/c.jpg")"));
  for (const Text page : {"1", "2"}) shop.page("www.test.com/reviews?page=" + page, "很好的裙子" + page);
  shop.page("www.test.com/reviews?page=3", "裙子");
  Site site = test_site();
  site.reviews.page = [](Item& item, int number) {
    const Text& answer = item.ask("//www.test.com/reviews?page=" + std::to_string(number), {"裙子"});
    // The comparison serves as the number of elements: a longer answer gives one review, a short
    // one an empty list.
    return std::vector<Review>(answer.size() > 4, {.content = answer});
  };
  World world;
  EXPECT_TRUE(world.run(site, link).finished());
  const Path told = world.place("评论图片/评论内容.txt"), sellers = world.place("主图/2.jpg"),
             unchanged = world.place("主图/3.jpg");
  // Kept from the first run, to compare with after the runs that bring less.
  const Bytes reviews = read_file(told).value(), picture = read_file(unchanged).value();

  // New marks are wanted; the seller edits a picture at this very moment, and the shop is busy.
  world.wishes.watermark.text_left = "Kolvane";
  // Main pictures now need a text mark, so the files of the first run no longer fit the settings
  // and have to be made anew.
  world.wishes.watermark.text = {.on = true, .main = true};
  // 3.jpg can't be made anew without its picture, and the reviews lack their second page. In both
  // cases the older file is worth more than what this run has.
  shop.answer("i.cn/c.jpg", {.status = 503});
  shop.answer("www.test.com/reviews?page=2", {.status = 503});
  // Fires in the middle of the run, once the counter tells of one new file, and overwrites 2.jpg
  // before the run is through. His "his" must survive, and the newly marked picture has to go to
  // 2_2.jpg instead.
  world.on_counter = [&](const Text& text) {
    if (text == "新下载：1个文件") write_file(sellers, "his");
  };
  EXPECT_FALSE(world.run(site, link).finished());
  EXPECT_EQ(read_file(sellers), "his");
  EXPECT_TRUE(fs::exists(world.place("主图/2_2.jpg")));
  EXPECT_EQ(read_file(unchanged), picture);
  EXPECT_EQ(read_file(told), reviews);

  // A static variable can be used in the lambda below without a capture.
  static std::stop_source* stop = nullptr;
  stop = &world.stop;
  // The stop comes while the first page of reviews is being read, so this run knows fewer reviews
  // than the text on the disk and must not replace it.
  site.reviews.page = [](Item&, int number) {
    stop->request_stop();
    return std::vector<Review>{{.content = "很好的裙子" + std::to_string(number)}};
  };
  world.run(site, link);
  EXPECT_EQ(read_file(told), reviews);
}

// "评论 1 a b": the reviews of a page, each called like its picture. The addresses of the films, which some
// have, are signed anew for each run.
std::vector<Review> reviews_on(Item& item, int number) {
  // In "评论 1 a b", word 0 is the marker that ask looks for, word 1 goes into the signature of the
  // films and the names start at word 2. A bare "评论" therefore gives no reviews and ends the list.
  const std::vector<Text> words =
      split(item.ask("//www.test.com/reviews?page=" + std::to_string(number), {"评论"}), " ");
  std::vector<Review> reviews;
  for (std::size_t i = 2; i < words.size(); ++i) {
    const Text address = "//i.cn/" + words[i];
    reviews.push_back({.content = "评论" + words[i], .pictures = {address + ".jpg"}});
    // Compares letters: a and b have films, while c, d and n don't.
    if (words[i] < "c") reviews.back().videos = {address + ".mp4?sign=" + words[1]};
  }
  return reviews;
}

// Where a run brings less, the earlier text stays, and files keep its numbers.
TEST(LaterRuns, GiveFilesOfReviewsTheNumbersOfTheText) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", R"("//i.cn/main.jpg")"));
  // Each file tells what it is: 3000 times its letter, then its kind. The loop over the folder
  // reads both back, whatever the file is called.
  for (const char* name : {"a", "b", "c", "d", "e", "n"})
    for (const Text kind : {"jpg", "mp4"})
      shop.answer("i.cn/" + Text(name) + "." + kind,
                  {.body = Bytes(3000, *name) + kind, .type = kind == "jpg" ? "image/jpeg" : "video/mp4"});
  World world;
  Site site = test_site();
  site.reviews = {.page = reviews_on, .video_mark = "_视频"};
  // Filled by the first run that shows a file; every later run must find the same ending, so only
  // the number in front may change.
  std::map<std::string, std::string> endings;  // of the names, with the clock's digits
  // One page of reviews per string; "b.jpg=2_1" means page 2, review 1. Run 2 loses its second
  // page, so the numbers stay and the new n gets none. Run 3 is complete: n takes 1_1, a moves to
  // 1_2, b to 2_1 and c to 2_2, which leaves d without a number. In run 4, b takes 1_1 from n and
  // d gets 2_1, while c keeps 2_2, which no other review claims.
  const struct {
    std::vector<Text> pages;
    std::string files;
  } runs[] = {
      {{"评论 1 a b", "评论 1 c d"}, "a.jpg=1_1 a.mp4=1_1 b.jpg=1_2 b.mp4=1_2 c.jpg=2_1 d.jpg=2_2 "},
      {{"评论 2 n a"}, "a.jpg=1_1 a.mp4=1_1 b.jpg=1_2 b.mp4=1_2 c.jpg=2_1 d.jpg=2_2 n.jpg= "},
      {{"评论 3 n a", "评论 3 b c"}, "a.jpg=1_2 a.mp4=1_2 b.jpg=2_1 b.mp4=2_1 c.jpg=2_2 d.jpg= n.jpg=1_1 "},
      {{"评论 4 b a", "评论 4 d"}, "a.jpg=1_2 a.mp4=1_2 b.jpg=1_1 b.mp4=1_1 c.jpg=2_2 d.jpg=2_1 n.jpg= "},
  };
  for (const auto& [pages, files] : runs) {
    SCOPED_TRACE(pages[0]);
    shop.page("www.test.com/reviews?page=1", pages[0]);
    // Page 2 is refused unless the row has a second page, which then replaces this answer; such a
    // run must not count as finished.
    shop.answer("www.test.com/reviews?page=2", {.status = 503});
    if (pages.size() > 1) shop.page("www.test.com/reviews?page=2", pages[1]);
    shop.page("www.test.com/reviews?page=3", "评论");
    EXPECT_EQ(world.run(site, link).finished(), pages.size() > 1);
    std::map<std::string, std::string> numbers;
    for (const auto& entry : fs::directory_iterator(world.place("评论图片"))) {
      const std::string name = entry.path().filename();
      const Bytes file = read_file(entry).value();
      std::smatch parts;
      // The number stands twice in a name, in brackets and behind them, and \1 demands that both
      // agree. The whole group is optional, for files without a number. Anything else in the
      // folder, such as the text of the reviews, is passed over.
      if (!std::regex_match(name, parts, std::regex("(?:（(.+)）_\\1)?_1(\\d{5}(_视频)?\\.(jpg|mp4))")))
        continue;
      const std::string what = file.substr(0, 1) + "." + file.substr(3000);
      // Appends instead of assigning: if two files held the same picture, their numbers would run
      // together and the comparison would fail. A file without a number adds an empty string but
      // still gets its entry, as in "n.jpg= ".
      numbers[what] += parts[1];
      // emplace leaves an existing entry alone and returns it, so this compares with the ending
      // that was seen first.
      EXPECT_EQ(endings.emplace(what, parts[2]).first->second, parts[2]);
    }
    std::string found;
    for (const auto& [what, number] : numbers) found.append(what).append("=").append(number).append(" ");
    EXPECT_EQ(found, files);
  }
}

TEST(LaterRuns, OfFilesBesideOthersForgetThatTheDiskWasFull) {
  TestShop shop("none");
  World world;
  world.wishes.options.folder_for_each_kind = false;
  Site site = test_site();
  site.beside_others = true;
  // Serves a page with just these main pictures, then runs the link; true means that the run
  // finished.
  const auto run = [&](const Text& pictures) {
    shop.page("www.test.com/item", test_page("Dress", pictures));
    return world.run(site, link).finished();
  };
  EXPECT_TRUE(run("//i.cn/a.jpg"));
  {
    // Ten bytes leave no room for the new picture, so the run with a and b fails.
    const SmallDisk disk(10);
    EXPECT_FALSE(run(ab));
  }
  // b is no longer on the page, so nothing is missing now. The failure of the run before must not
  // make this one count as unfinished.
  EXPECT_TRUE(run("//i.cn/a.jpg"));
}

TEST(LaterRuns, FindTheFolderWhoseNameHoldsAPlaceInTheList) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", ab));
  World world;
  world.wishes.store.naming.位置编号 = true;
  // The item's folder is made at place 3. When the link runs again at place 12, its folder must be
  // found under the old number, with no new files, instead of a 12_Dress being begun.
  for (const int place : {3, 12}) {
    world.batch.position_number = place;
    EXPECT_EQ(world.run(test_site(), link).new_files, place == 3 ? 2 : 0);
  }
  // The place is still 12 here, so this other item gets 12_Dress, while the first one stays in
  // 3_Dress.
  world.run(test_site(), "http://www.test.com/item?id=8");  // another one of this name
  EXPECT_EQ(world.files(), (std::set<std::string>{"3_Dress/主图/1.jpg", "3_Dress/主图/2.jpg",
                                                  "12_Dress/主图/1.jpg", "12_Dress/主图/2.jpg"}));
}

// The second item of a title has "_2" behind its folder's name, but not in the names and marks of its
// pictures.
TEST(LaterRuns, FindPicturesThatBearTheNameOfTheirFolder) {
  // "Dress_2" is a title that itself ends like a folder's addition. Its second folder is
  // Dress_2_2, whose pictures are called Dress_2_1.jpg and so on, so only the last "_2" may be
  // left out.
  for (const Text title : {"Dress", "Dress_2"}) {
    TestShop shop("none");
    shop.page("www.test.com/item", test_page(title, ab));
    shop.answer("i.cn/a.jpg", {.body = test_picture(40, 40, "a"), .type = "image/jpeg"});
    World world;
    world.wishes.store.naming.folder_name_in_pictures = world.wishes.store.naming.named_by_folder = true;
    world.wishes.watermark = {.text = {.on = true, .main = true},
                              .text_left = "Kolvane",
                              .text_middle = WatermarkSettings::Middle::title};
    Site site = test_site();
    site.names = Names::taobao;
    // The first round saves two pictures for each item. In the second round nothing may be new: if
    // the folder's "_2" got into the names or the marks, the pictures of item 8 would seem out of
    // date.
    for (const int new_files : {2, 0})
      for (const char* id : {"7", "8"})
        EXPECT_EQ(world.run(site, "http://www.test.com/item?id=" + Text(id)).new_files, new_files) << id;
    EXPECT_TRUE(world.files().contains(title + "_2/主图/" + title + "_1.jpg"));
  }
}

// Earlier versions took the folder's name for the title, and left WebP pictures as they came.
TEST(LaterRuns, AfterAnUpdateAskOnlyForPicturesThatComeOutOtherwise) {
  // The damaged picture keeps the first 30 bytes of the WebP file, so it is still recognised as
  // one, but the rest can't be decoded.
  const Bytes jpeg = test_picture(40, 40),
              webp = read_file(shops() / "xiaohongshu_note_today/sns-webpic-qc.xhscdn.com/20260401/cc" /
                               "1040g-bread!nd_dft_wlteh_webp_3")
                         .value(),
              damaged = webp.substr(0, 30) + Bytes(webp.size() - 30, 'x');
  struct Case {
    Bytes came;
    // Whether the text mark, which shows the title, is wanted; the picture mark is on in every
    // case.
    bool with_title;
    // Requests in all, the same after the first and after the second run: whatever the first run
    // found out must spare the second one the question.
    int asked;
    const char* file;
    const char* kind;
  };
  // A JPEG without a title in its marks is fine as it is. With one, it was marked with the
  // folder's name and is fetched once. The WebP picture is fetched once to become a JPEG. The
  // damaged one can't be converted; it is fetched once, gets its true ending .webp and is then
  // left in peace.
  for (const auto& [came, with_title, asked, file, kind] : {Case{jpeg, false, 0, "1.jpg", ".jpg"},
                                                            {jpeg, true, 1, "1.jpg", ".jpg"},
                                                            {webp, false, 1, "1.jpg", ".jpg"},
                                                            {damaged, false, 1, "1.webp", ".webp"}}) {
    TestShop shop("none");
    shop.page("www.test.com/item", test_page("Dress", "//i.cn/a"));
    // The address has no ending and the type says JPEG even for WebP, so the kind can only be told
    // from the bytes.
    shop.answer("i.cn/a", {.body = came, .type = "image/jpeg"});
    World world;
    world.wishes.options.show_title = false;
    world.wishes.watermark = {.text = {.on = with_title, .main = true},
                              .picture = {.on = true, .main = true},
                              .text_middle = WatermarkSettings::Middle::title};
    // Claims the folder for the link beforehand, so that the runs below take it for the item's own
    // although the title is "Dress".
    const Path folder = world.book->claim(world.wishes.options.save_folder / "7_Kolvane", link);
    {
      Outcome outcome;
      // Lives in a block of its own, so it is gone before a run opens the same notes.
      OwnFiles files(outcome, OwnFiles::Names::renewed);
      files.open(world.book->notes(folder), folder);
      // Puts down a file as an earlier run would have left it: the digest of what came, and a
      // digest of the marks made with "7_Kolvane" as the title. That second digest differs from
      // today's only where the title is part of the marks.
      files.save(folder / to_path("主图/1.jpg"),
                 {.kind = Kind::main,
                  .url = "http://i.cn/a",
                  .came = md5(came),
                  .made = marks_digest(world.wishes.watermark, Kind::main, {.title = "7_Kolvane"})},
                 {.bytes = came});
    }
    Site site = test_site();
    site.names = Names::taobao;
    for (int run = 0; run < 2; ++run) {
      world.run(site, link);
      EXPECT_EQ(shop.requests_for("i.cn/a"), asked) << file;
      EXPECT_EQ(world.files(), std::set<std::string>{"7_Kolvane/主图/" + Text(file)});
      // Checks the content as well, since a WebP picture called 1.jpg would pass the comparison of
      // names. A missing file counts as empty.
      EXPECT_EQ(picture_extension(read_file(folder / "主图" / file).value_or("")), kind);
    }
  }
}

// Serves as the extra step of a site. It follows the order of the package functions: begin, build
// the row, add the pictures, write the row. Where begin_package declines, nothing is written.
void export_package(Item& item) {
  if (!begin_package(item)) return;
  const Path package = package_file(item);
  PackageRow row = package_row(item);
  std::vector<PackagePicture> shown;
  // Takes in all that stands between the two tags, the main pictures as well as the colours.
  for (const RemotePicture& picture : pictures(piece(item.page, "<main>", "<text>")))
    shown.push_back(
        {picture.url, package_picture_name(picture.url), contains(picture.url, "gd4") ? "1:2" : ""});
  add_package_pictures(item, package, row, shown);
  write_package_row(item, package, row);
}

TEST(LaterRuns, BeginANewPackageBesideTheOneThatHeEdited) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", ab));
  Site site = test_site();
  site.extra = export_package;
  World world;
  world.wishes.options.csv_package = true;
  const Path save = world.wishes.options.save_folder, package = save / to_path("KolvaneCSV复合数据包.csv");
  world.run(site, link);
  // Any change of the bytes will do: the file is then his, and later items must go into a package
  // with "_2".
  const Bytes edited = read_file(package).value() + "with his prices";
  write_file(package, edited);
  for (const char* id : {"8", "9"}) world.run(site, "http://www.test.com/item?id=" + Text(id));
  EXPECT_EQ(read_file(package), edited);
  // A missing file becomes an empty text, so the checks below fail instead of reading a value that
  // isn't there.
  const Bytes newer = read_file(save / to_path("KolvaneCSV复合数据包_2.csv")).value_or("");
  EXPECT_TRUE(has_row(newer, "8") && has_row(newer, "9") && !has_row(newer, "7"));
  // Items 8 and 9 show the same two pictures, and the package keeps each of them once, so there
  // are two files and not four.
  EXPECT_EQ(std::distance(fs::directory_iterator(save / to_path("KolvaneCSV复合数据包_2")), {}), 2);
}

// What is known of the package stays in memory, while another process tells what the disk has lost.
TEST(LaterRuns, HearInTheMiddleOfABatchThatTheDiskLostPicturesOfAPackage) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", ab));
  Site site = test_site();
  site.extra = export_package;
  World world;
  world.wishes.options.csv_package = true;
  // Without the main pictures, a.jpg is asked for by the package alone, and its requests can be
  // counted.
  world.wishes.options.main_pictures = false;
  const Path package = world.wishes.options.save_folder / to_path("KolvaneCSV复合数据包.csv");
  for (const int asked : {1, 1, 2, 2}) {
    // Happens once, before the third run: by the fourth the count is already 2. The third run must
    // therefore fetch a.jpg again, while the second and the fourth rely on the notes.
    if (asked == 2 && shop.requests_for("i.cn/a.jpg") == 1) distrust_notes(world.book->notes(package / ""));
    EXPECT_TRUE(world.run(site, link).finished());
    EXPECT_EQ(shop.requests_for("i.cn/a.jpg"), asked);
  }
}

TEST(LaterRuns, ComeWhenAPackageCouldNotBeNoted) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", ab));
  Site site = test_site();
  site.extra = [](Item& item) {
    // A plain file takes the place of the folder for notes, so nothing can be written below it.
    // This happens inside the run, just before the package is begun.
    const Path notes = item.settings().options.save_folder.parent_path() / "items";
    fs::remove_all(notes);
    write_file(notes, "");  // as on a full disk
    export_package(item);
  };
  World world;
  world.wishes.options.csv_package = true;
  const Outcome outcome = world.run(site, link);
  // The package's pictures may well have been saved, but without notes the run must report a full
  // disk and count a failure.
  EXPECT_TRUE(outcome.disk_full);
  EXPECT_GT(outcome.failed, 0);
}

// One source of the phone description is refused.
TEST(LaterRuns, SaveWhatTheyCanWhereTheFolderWasMovedAway) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", ab, R"("//i.cn/c.jpg")"));
  shop.page("www.test.com/phone", R"("//i.cn/p.jpg")");
  Site site = test_site();
  // The phone description joins two sources: c.jpg from the item's page and p.jpg from an address
  // of its own.
  site.mobile_pictures = [](Item& item) {
    return pictures(piece(item.page, "<colours>", "</colours>") +
                    item.ask("//www.test.com/phone", {"//i.cn"}));
  };
  World world;
  EXPECT_TRUE(world.run(site, link).finished());
  shop.answer("www.test.com/phone", {.status = 503});
  // The seller has sorted the folder away, so the link finds none of its files and nothing from
  // before can be kept.
  fs::rename(world.wishes.options.save_folder / "Dress", world.folder / "sorted");
  EXPECT_FALSE(world.run(site, link).finished());
  // p.jpg is refused this time, but c.jpg is still known and must be saved as the first picture.
  EXPECT_TRUE(fs::exists(world.place("手机详情页/1.jpg")));
}

// The phone description is refused, so what earlier runs told of the item is more than this one knows.
TEST(LaterRuns, KeepWhatWasToldOnlyWhileItsPicturesLieThere) {
  // In both cases the second run lacks the phone description. If the main pictures stay where they
  // were, the older row with its wapDesc stays too; if a and b change places, the row is written
  // anew without it.
  for (const bool moved : {false, true}) {
    TestShop shop("none");
    shop.page("www.test.com/item", test_page("Dress", ab, {}, a + b));
    shop.page("www.test.com/phone", R"("//i.cn/p.jpg")");
    Site site = test_site();
    site.mobile_pictures = [](Item& item) { return pictures(item.ask("//www.test.com/phone", {"//i.cn"})); };
    site.extra = export_package;
    site.records = Records::item;
    World world;
    world.wishes.options.csv_package = world.wishes.options.independent_package = true;
    world.wishes.store.records.main_pictures = true;
    // The sign has to appear in the package as its UTF-8 bytes in percent form, %E2%82%AC.
    world.wishes.options.save_folder /= "€";  // Packages can't hold this sign.
    EXPECT_TRUE(world.run(site, link).finished());
    EXPECT_TRUE(
        contains(read_text(world.place("KolvaneCSV独立数据包.csv")), "%E2%82%AC/Dress/手机详情页/1.jpg<"));

    shop.answer("www.test.com/phone", {.status = 503});
    if (moved) shop.page("www.test.com/item", test_page("Dress", ba, {}, b + a));
    EXPECT_FALSE(world.run(site, link).finished());
    EXPECT_EQ(contains(read_text(world.place("KolvaneCSV独立数据包.csv")), "wapDesc"), !moved);
    // The record must name the address of the picture that 1.jpg holds now: b after the move, a
    // otherwise.
    EXPECT_TRUE(
        contains(read_text(world.place("下图记录.txt")), moved ? "1.jpg\r\n\r\n【远程】http://i.cn/b.jpg"
                                                               : "1.jpg\r\n\r\n【远程】http://i.cn/a.jpg"));
  }
}

// The version before kept what it knew of these files under the link, query and all.
TEST(LaterRuns, KnowTheItemWhateverItsLinkSaysBesides) {
  const Text place = "www.okbuy.com/detail/73.html", link = "http://" + place + "?spm=1";
  for (const bool beside_others : {false, true}) {
    TestShop shop("none");
    Site site = test_site();
    site.extra = export_package;
    site.beside_others = beside_others;
    World world;
    world.wishes.options.csv_package = world.wishes.options.independent_package = true;
    world.wishes.options.folder_for_each_kind = !beside_others;
    // The price stands in the page's description, so each run has something new to write into the
    // package.
    const auto run = [&](const Text& price, const Text& from) {
      shop.page(place, test_page("Dress", ab, {}, price));
      EXPECT_TRUE(world.run(site, from).finished());
    };
    run("99", link);
    const std::set<std::string> saved = world.files();
    const Path folder = world.wishes.options.save_folder / (beside_others ? "" : "Dress");
    const Path package = folder / to_path("KolvaneCSV独立数据包.csv");
    // Puts the notes back under the name that includes the link, as an earlier run would have left
    // them.
    fs::rename(world.book->notes(package / ""), world.book->notes(package / link));
    if (beside_others) {
      fs::rename(world.book->notes_beside_others(folder, link), world.book->notes(folder / link));
      // Empties the list of folders, so the notes under the link are what leads to the files.
      write_file(world.folder / "folders.txt", "");
    }
    // Reads the list anew; otherwise the book could still answer from what it kept in memory since
    // the first run.
    world.book.emplace(world.folder / "folders.txt");
    run("88", link);
    // Another scheme and another query, but the same item: it must write into the same files and
    // add none.
    run("77", "https://" + place + "?from=list");
    EXPECT_EQ(world.files(), saved);
    EXPECT_TRUE(contains(*read_file(package), "77"));
  }
}

// A shop has several servers for the same picture; the second one of the gallery is gone.
TEST(LaterRuns, NamePicturesOfPackagesAsListingToolsTakeThem) {
  TestShop shop("none");
  const Reply picture{.body = "picture", .type = "image/jpeg"};
  for (const char* server : {"gd1.cn/a.jpg", "gd4.cn/a.jpg"}) shop.answer(server, picture);
  // b.jpg is gone from both servers, and yet each run may count only one failure for it.
  for (const char* server : {"gd1.cn/b.jpg", "gd4.cn/b.jpg"}) shop.answer(server, {.status = 404});
  shop.page("www.test.com/item", test_page("Dress", R"("//gd1.cn/a.jpg" "//gd1.cn/b.jpg")",
                                           R"("//gd4.cn/a.jpg" "//gd4.cn/b.jpg")"));
  Site site = test_site();
  site.extra = export_package;
  World world;
  world.wishes.options.csv_package = world.wishes.options.independent_package = true;
  // Leaves the colours to the package, so that the requests to gd4 come from it alone.
  world.wishes.options.sku_pictures = false;
  for (int run = 0; run < 2; ++run) {
    EXPECT_EQ(world.run(site, link).failed, 1);
    // Still one after the second run: the picture that the package has isn't fetched again.
    EXPECT_EQ(shop.requests_for("gd4.cn/a.jpg"), 1);
    std::set<std::string> names;
    for (const auto& file : fs::directory_iterator(world.place("KolvaneCSV独立数据包")))
      names.insert(file.path().stem());
    // The name depends on the end of the address and not on the server, so a.jpg from gd1 and from
    // gd4 share one name.
    EXPECT_EQ(names, std::set<std::string>{package_picture_name("a.jpg")});
  }
}

}  // namespace
