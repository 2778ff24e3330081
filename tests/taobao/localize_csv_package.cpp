/*
 * Runs localize_csv_package on packages that the tests write to disk, then compares the rewritten
 * package and the saved pictures with what the test shop serves. PackageWorld fixes where the
 * package and its results lie; a test writes world.file, calls localize() and reads new_file and
 * the folders around it. Runs in one world share its folders and notes, so a second call shows
 * what is recognised, moved or left alone.
 */
#include <gtest/gtest.h>

#include "sites/common/csv_package.h"
#include "sites/sites.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"
#include "toolkit/links.h"
#include "toolkit/marks.h"

namespace {

// The output folder takes its name from the package and is worked out once, when the world is
// made. A test that later gives file another name has to work out the folder anew.
struct PackageWorld : ItemWorld {
  Path file = folder / to_path("我的 包.csv");
  Path output = wishes.options.save_folder / to_path("我的 包_CSV文件下图");
  Path new_file = output / to_path("CSV数据包.csv");

  Outcome localize() { return run(localize_csv_package, "http://" + to_text(file)); }
};

// Items count from 0 behind three leading records (version, column names, captions), so item 1 is
// record 4. A missing record or column throws and fails the test.
Text value(const CsvFile& package, std::size_t item, View column) {
  return package.records.at(item + 3).values.at(package.column(column).value()).text;
}

// As other tools write them: UTF-16 with tabs.
Bytes foreign_package() {
  Text text =
      "version 1.00\r\ntitle\tnum\tdescription\tpicture\twireless_desc\r\n"
      "宝贝名称\t数量\t描述\t新图片\t无线详情\r\n";
  // Both rows have the same title and the same picture name N, so their folders and .tbi files
  // compete for names. Each # becomes the row's number, which keeps the addresses apart: d#.jpg is
  // d1.jpg, then d2.jpg.
  for (const char* n : {"1", "2"}) {
    const Text row =
        R"row("鞋 ""A"""	1	"<a href=""http://x.test/page.htm""><img alt="""" src=""//img.test/d#.jpg""></a>)row"
        R"row(<img src=""https://img.test/d#.jpg""><img src=""http://img.test/gone.jpg"">"	)row"
        R"row("N:1:0:|http://img.test/m#.jpg;:2:0:1:2|http://img.test/s#.jpg;"	)row"
        R"row("<wapDesc><txt>hi</txt><img>http://img.test/w#.png</img><img size=1x1>/etc/passwd</img></wapDesc>")row";
    text += replace(row, "#", n) + "\r\n";
  }
  // The two bytes in front are the byte order mark of UTF-16LE. The emoji lies beyond U+FFFF and
  // takes two UTF-16 units, so reading and writing both have to handle surrogate pairs.
  return "\xFF\xFE" + converted(replace(text, "hi", "😀"), "UTF-8", "UTF-16LE").value();
}

TEST(LocalizePackage, GivesEachItemItsOwnPictures) {
  TestShop shop;
  PackageWorld world;
  shop.answer("img.test/gone.jpg", {.status = 404});
  ASSERT_TRUE(write_file(world.file, foreign_package()));
  const Outcome outcome = world.localize();
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.failed, 2);
  // A detail, a main, a colour and a phone picture for each of two items. The description has
  // d1.jpg under https and http, but it is saved once.
  EXPECT_EQ(outcome.new_files, 8);

  const Bytes written = read_file(world.new_file).value_or("");
  const CsvFile package = read_csv_file(written);
  EXPECT_EQ(package.charset, "UTF-16LE");
  EXPECT_EQ(package.separator, '\t');
  for (std::size_t i : {0, 1}) {
    const Text n = std::to_string(i + 1);
    const Path folder = world.output / to_path(i == 0 ? "鞋 A" : "鞋 A_2");
    const auto remote = [&](const Text& name) {
      return world.http->send({.url = "http://img.test/" + name}, {}).body;
    };
    const Path detail = folder / to_path("细节图/0001.jpg"), main = folder / to_path("主图/1.jpg"),
               colour = folder / to_path("属性图/1.jpg"),
               mobile = folder / to_path("手机详情页/0001_w" + n + ".png");
    EXPECT_EQ(read_file(detail), remote("d" + n + ".jpg"));
    EXPECT_EQ(read_file(main), remote("m" + n + ".jpg"));
    EXPECT_EQ(read_file(colour), remote("s" + n + ".jpg"));
    EXPECT_EQ(read_file(mobile), remote("w" + n + ".png"));

    // The second entry of the picture column has no name and gets one made from its remote file
    // name. The .tbi files of both items share a folder, so the second item's N is renamed in the
    // same way.
    const Text shown = file_address(detail), hash = package_picture_name("s" + n + ".jpg");
    const Text name = i == 0 ? "N" : package_picture_name("m2.jpg");  // the first item has it already
    EXPECT_EQ(value(package, i, "description"), "<a href=\"http://x.test/page.htm\"><img alt=\"\" src=\"" +
                                                    shown + "\"></a><img src=\"" + shown +
                                                    "\"><img src=\"http://img.test/gone.jpg\">");
    EXPECT_EQ(value(package, i, "picture"),
              name + ":1:0:|" + to_text(main) + ";" + hash + ":2:0:1:2|" + to_text(colour) + ";");
    EXPECT_EQ(value(package, i, "wireless_desc"), "<wapDesc><txt>😀</txt><img>" + to_text(mobile) +
                                                      "</img><img size=1x1>/etc/passwd</img></wapDesc>");
    const Path shared = world.output / to_path("CSV数据包");
    EXPECT_EQ(read_file(shared / (name + ".tbi")), remote("m" + n + ".jpg"));
    EXPECT_EQ(read_file(shared / (hash + ".tbi")), remote("s" + n + ".jpg"));
    const Text page = read_text(folder / to_path("手机详情页/手机详情" + n + ".html"));
    EXPECT_TRUE(contains(page, "<p>😀</p><img src=\"" + file_address(mobile) + "\">")) << page;
  }

  // Taken after the comparisons above, because remote() asks the shop as well.
  const std::size_t requests = shop.requests().size();
  // The version before kept its notes under the link, whatever that told besides.
  std::filesystem::rename(world.book->notes(world.new_file / ""),
                          world.book->notes(world.new_file / "http://a.cn/1?spm=1"));
  // This run has to find the notes under the name they were just moved to, and then asks for none
  // of the saved pictures again.
  world.localize();
  EXPECT_EQ(shop.requests().size(), requests + 4);  // the missing picture, twice for each item
  EXPECT_EQ(read_file(world.new_file), written);
  EXPECT_FALSE(std::filesystem::exists(world.output / to_path("CSV数据包_2.csv")));

  // A package edited since the last run is left as it is, and the new one goes beside it with _2.
  write_file(world.new_file, "with the seller's prices");
  world.localize();
  EXPECT_EQ(read_file(world.new_file), "with the seller's prices");
  EXPECT_TRUE(std::filesystem::exists(world.output / to_path("CSV数据包_2.csv")));
}

TEST(LocalizePackage, KnowsThePicturesOfAChangedPackageAgain) {
  TestShop shop;
  PackageWorld world;
  PackageRow row;
  row["title"].text = "鞋";
  // Gives a, b the places 0 and 1 in the picture column and the same order in the description. The
  // assertion returns from this lambda only, so the test goes on after a failed write.
  const auto localize = [&](std::initializer_list<const char*> list) {
    row["picture"].text = row["description"].text = "";
    for (int place = 0; const char* name : list) {
      const Text address = "http://img.test/" + Text(name) + ".jpg";
      row["picture"].text += Text(name) + ":1:" + std::to_string(place++) + ":|" + address + ";";
      row["description"].text += "<img src=\"" + address + "\">";
    }
    ASSERT_TRUE(write_file(world.file, package_of(row)));
    world.localize();
  };
  const Path main = world.output / to_path("鞋/主图"), details = world.output / to_path("鞋/细节图");
  const auto shows = [&](const Path& file, const Text& name) {
    return read_file(file) == world.http->send({.url = "http://img.test/" + name + ".jpg"}, {}).body;
  };
  localize({"a", "b"});
  ASSERT_TRUE(write_file(details / "0002.jpg", "the seller's own"));
  const int asked = shop.requests_for("img.test/a.jpg");
  localize({"new", "a", "b"});
  // Has to stand before shows(), which asks for a.jpg itself.
  EXPECT_EQ(shop.requests_for("img.test/a.jpg"), asked);
  // new takes the first place, so a moves from 1 to 2 and b from 2 to 3. The count of three files
  // below shows that none stays behind under an older number.
  EXPECT_TRUE(shows(main / "1.jpg", "new") && shows(main / "2.jpg", "a") && shows(main / "3.jpg", "b"));
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(main), {}), 3);
  // a moves from 0001 to the second place, where the seller's file holds the name 0002.jpg, so it
  // becomes 0002_2.jpg.
  EXPECT_TRUE(shows(details / "0001.jpg", "new") && shows(details / "0002_2.jpg", "a"));
  EXPECT_EQ(read_file(details / "0002.jpg"), "the seller's own");
  const CsvFile package = read_csv_file(read_file(world.new_file).value_or(""));
  EXPECT_TRUE(contains(value(package, 0, "description"), file_address(details / "0002_2.jpg")));

  // Another item comes in front of it.
  const Bytes earlier = read_file(world.file).value_or("");
  // An empty item with its three leading records, then the known item's row: that one moves from
  // record 3 to 4, and the file has 5 records.
  Bytes both = package_of({});
  for (const View rows : other_rows(earlier, "none")) both += rows;
  ASSERT_TRUE(write_file(world.file, both));
  EXPECT_EQ(world.localize().new_files, 0);
  EXPECT_EQ(read_csv_file(read_file(world.new_file).value_or("")).records.size(), 5u);
}

TEST(LocalizePackage, PutsTheTitleOfEachRowIntoTheMarks) {
  TestShop shop;
  // With an empty title the mark is A alone; the outer_id 7 is not put in its place.
  for (const Text title : {"鞋", ""}) {
    PackageWorld world;
    world.batch.batch_subfolder = "共下图1个地址";
    // A reference into the world's wishes. The expected mark is later built in the same place, so
    // that assignment has to stay behind localize().
    WatermarkSettings& marks = world.wishes.watermark;
    marks = {.text = {.on = true, .main = true},
             .text_left = "A",
             .text_middle = WatermarkSettings::Middle::title};
    PackageRow row;
    row["title"].text = title;
    row["outer_id"].text = "7";
    row["picture"].text = "N:1:0:|http://img.test/a.jpg;";
    ASSERT_TRUE(write_file(world.file, package_of(row)));
    world.localize();
    const Bytes bare = world.http->send({.url = "http://img.test/a.jpg"}, {}).body;
    marks = {.text = {.on = true, .main = true}, .text_left = "A" + title};
    const Path shared = world.wishes.options.save_folder / world.batch.batch_subfolder /
                        to_path("我的 包_CSV文件下图/CSV数据包/N.tbi");
    EXPECT_EQ(read_file(shared), marked(bare, marks, Kind::main, {}).bytes) << title;
  }
}

TEST(LocalizePackage, ReadsTheProgramsOwn) {
  TestShop shop;
  PackageWorld world;
  // The folder has a letter outside ASCII, a space and a percent sign, which its address has to
  // carry there and back. The file name stays the same, so world.output still holds.
  world.file = world.folder / "björn 100%" / world.file.filename();
  const Path beside = world.file.parent_path();
  PackageRow row;
  row["title"].text = "鞋";
  row["outer_id"].text = "7";
  row["description"].text = "<img src=\"http://img.test/1.jpg\">";
  // AB has no address behind the bar, so its bytes come from AB.tbi in the folder named like the
  // package without .csv.
  row["picture"].text = "AB:1:0:|;../../secret:1:1:|;";
  // The quote in the last line never closes. That line is the one failure counted, and it is
  // copied to the new package unchanged.
  ASSERT_TRUE(write_file(world.file, package_of(row) + "\"open,1"));
  ASSERT_TRUE(write_file(beside / to_path("我的 包/AB.tbi"), "picture"));
  ASSERT_TRUE(write_file(beside / "secret.tbi", "secret"));
  // As the link box tells a path with letters that it lacks.
  EXPECT_EQ(world.run(localize_csv_package, "http://" + file_address(world.file)).failed,
            1);  // the open line

  row["description"].text =
      "<img src=\"" + file_address(world.output / to_path("鞋/细节图/0001.jpg")) + "\">";
  EXPECT_EQ(read_file(world.new_file), package_of(row) + "\"open,1");
  EXPECT_EQ(read_file(world.output / to_path("鞋/主图/1.jpg")), "picture");
  EXPECT_FALSE(std::filesystem::exists(world.output / to_path("鞋/主图/2.jpg")));
}

TEST(LocalizePackage, TakesWhatASpreadsheetProgramSaved) {
  TestShop shop;
  PackageWorld world;
  // The name holds the separator, and so does the output folder's. A path written into the package
  // therefore needs quotes, though the cell had none before.
  world.file = world.folder / "a;b.csv";
  const Text head = "version 1.00;;;\ntitle;picture;wireless_desc;outer_id\n名称;图片;无线;编码\n";
  // The row is one field short of the four columns and the cleared line has no values. Both keep
  // their shape, and the cleared line gets no item folder.
  const Text row = "鞋;\"N:1:0:|;\";<img>http://img.test/1.jpg</img>\n", cleared = ";;;\n";
  ASSERT_TRUE(write_file(world.file, head + cleared + row));
  ASSERT_TRUE(write_file(world.folder / "a;b/N.tbi", "picture"));
  const Outcome outcome = world.localize();
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.failed, 0);

  const Path output = world.output.parent_path() / to_path("a;b_CSV文件下图"), item = output / "鞋";
  const Text shown = "\"<img>" + to_text(item / to_path("手机详情页/0001_1.jpg")) + "</img>\"";
  EXPECT_EQ(read_file(output / to_path("CSV数据包.csv")),
            head + cleared + replace(row, "<img>http://img.test/1.jpg</img>", shown));
  EXPECT_EQ(read_file(item / to_path("主图/1.jpg")), "picture");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(output), {}), 3);  // one item, and the package
}

TEST(LocalizePackage, TakesNoFileOfTheUserButPictures) {
  TestShop shop;
  PackageWorld world;
  const Path secret = world.folder / "secret", picture = world.folder / "own.jpg",
             link = world.folder / "link.jpg", beside = world.folder / to_path("我的 包");
  ASSERT_TRUE(write_file(secret, "secret") && write_file(picture, "picture") && make_folders(beside));
  std::filesystem::create_symlink(secret, link);
  std::filesystem::create_symlink(secret, beside / "AB.tbi");
  PackageRow row;
  row["title"].text = "鞋";
  // Three entries that end in .jpg: the address of secret with an encoded zero byte behind it, a
  // symbolic link to secret, and an ordinary file. Only the last may be taken.
  row["wireless_desc"].text = "<img>" + file_address(secret) + "%00.jpg</img><img>" + to_text(link) +
                              "</img><img>" + to_text(picture) + "</img>";
  ASSERT_TRUE(write_file(world.file, package_of(row)));
  world.localize();
  std::vector<Bytes> taken;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(world.output))
    if (entry.path().extension() == ".jpg" || entry.path().extension() == ".tbi")
      taken.push_back(read_file(entry).value_or(""));
  EXPECT_EQ(taken, std::vector<Bytes>{"picture"});
}

TEST(LocalizePackage, KeepsTheLinkOfAFileThatIsNoPackage) {
  TestShop shop;
  PackageWorld world;
  // Here the file doesn't exist yet; below it does, but it lacks the version line.
  EXPECT_FALSE(world.localize().page_found);
  ASSERT_TRUE(write_file(world.file, "a,b\r\n1,2\r\n"));
  EXPECT_FALSE(world.localize().page_found);
  EXPECT_FALSE(std::filesystem::exists(world.output));
}

}  // namespace
