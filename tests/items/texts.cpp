// The pages, records and reviews that an item leaves.
#include <gtest/gtest.h>

#include "tests/items/test_site.h"
#include "tests/support/test_picture.h"
#include "toolkit/html.h"

namespace {

const Text link = "https://www.test.com/item?id=7";

// Without the place of the temporary folder.
Text text_of(const ItemWorld& world, const char* path) {
  const Text text =
      text_from_file(read_file(world.wishes.options.save_folder / to_path(path)).value_or("missing"));
  return replace(replace(text, world.wishes.options.save_folder.string(), "SAVE"), saved_page(""), "");
}

TEST(Texts, BothPagesShowTheDescription) {
  TestShop shop("none");
  shop.answer("i.test.com/gone.jpg", {.status = 404});
  shop.answer("i.test.com/again.jpg", {.body = test_picture(400, 300, "same"), .type = "image/jpeg"});
  shop.answer("i.test.com/a.jpg", {.body = test_picture(400, 300, "same"), .type = "image/jpeg"});
  shop.page("www.test.com/item",
            test_page("Dress", "//i.test.com/main.jpg", {},
                      R"x(<p><a href='//img.test.com/8.htm'><img data-original='//i.test.com/a.jpg'></a></p>
<img src="https://i.test.com/a.jpg.png"><img src="//i.test.com/gone.jpg"><img src="http://i.test.com/again.jpg">
<img src="//i.test.com/line_750x3.jpg"><div style="background:url(//i.test.com/b.gif)">end)x"));
  ItemWorld world;
  world.wishes.options.filter_duplicates = true;
  world.wishes.store.pictures.drops_low = true;
  Site html = test_site();
  html.description_rules = {.rewrites = paragraphs_as_lines()};
  EXPECT_EQ(world.run(html, link).failed, 1);
  EXPECT_EQ(text_of(world, "Dress/细节图/远程详情页.html"),
            R"x(<a href='http://img.test.com/8.htm'><img src="http://i.test.com/a.jpg"></a><br>
<img src="http://i.test.com/a.jpg.png"><img src="http://i.test.com/gone.jpg"><img src="http://i.test.com/again.jpg">
<img src="http://i.test.com/line_750x3.jpg"><div style="background:url(http://i.test.com/b.gif)">end)x");
  EXPECT_EQ(text_of(world, "Dress/细节图/详情.html"), R"x(<img src="001.jpg"><br>
<img src="002.png"><img src="http://i.test.com/gone.jpg"><img src="001.jpg">
<img src="http://i.test.com/line_750x3.jpg"><div style="background:url(003.gif)">end)x");

  Site listed = test_site();
  listed.description_rules = {.pages = DescriptionRules::Pages::picture_lines, .own_schemes = true};
  world.run(listed, link);
  EXPECT_EQ(
      text_of(world, "Dress/细节图/远程详情页.html"),
      R"(<img src="https://i.test.com/a.jpg"><img src="https://i.test.com/a.jpg.png"><img src="https://i.test.com/gone.jpg">)"
      R"(<img src="http://i.test.com/again.jpg"><img src="https://i.test.com/line_750x3.jpg">)"
      R"(<img src="https://i.test.com/b.gif">)");
  EXPECT_EQ(text_of(world, "Dress/细节图/详情.html"),
            R"(<img src="001.jpg"><img src="002.png">)"
            R"(<img src="https://i.test.com/gone.jpg"><img src="001.jpg">)"
            R"(<img src="https://i.test.com/line_750x3.jpg"><img src="003.gif">)");
}

TEST(Texts, BothPagesShowWhatTheUserLeavesOut) {
  TestShop shop("none");
  shop.page("www.test.com/item",
            test_page("Dress", "//i.test.com/main.jpg", {},
                      R"(<img src="blank.gif" data-original="/a.gif"><img src="b.jpg">)"));
  ItemWorld world;
  world.wishes.store.pictures.no_gif = true;
  EXPECT_EQ(world.run(test_site(), link).failed, 0);
  EXPECT_EQ(text_of(world, "Dress/细节图/远程详情页.html"),
            R"(<img src="http://www.test.com/a.gif"><img src="http://www.test.com/b.jpg">)");
  EXPECT_EQ(text_of(world, "Dress/细节图/详情.html"),
            R"(<img src="http://www.test.com/a.gif"><img src="001.jpg">)");
}

TEST(Texts, ATextWithoutPicturesMakesNoListOfThem) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", "//i.test.com/a.jpg", {}, "<b>Soft</b>"));
  ItemWorld world;
  Site site = test_site();
  site.description_rules.pages = DescriptionRules::Pages::remote_picture_lines;
  world.run(site, link);
  EXPECT_EQ(text_of(world, "Dress/细节图/详情.html"), "<b>Soft</b>");
  EXPECT_EQ(text_of(world, "Dress/细节图/远程详情页.html"), "missing");
}

TEST(Texts, RecordsListPicturesAndItems) {
  TestShop shop("none");
  shop.page("www.test.com/item",
            test_page("Dress, \t\"red\"", R"("//i.test.com/a.jpg""//i.test.com/b.jpg")",
                      R"("//i.test.com/gone.jpg" title="blue""//i.test.com/c.jpg" title="red&amp;")",
                      R"("//i.test.com/d.jpg")"));
  shop.answer("i.test.com/gone.jpg", {.status = 404});
  ItemWorld world;
  Site site = test_site();
  site.records = Records::item_and_batch;
  site.read_page = [](Item& item) {
    item.title = piece(item.page, "<title>", "</title>");
    item.shop_name = "店&amp;铺";
    item.price = "12.50";
  };
  world.run(site, link);
  world.run(site, "http://www.test.com/item?id=8");
  EXPECT_EQ(text_of(world, "Dress red/下图记录.txt"),
            "Dress red\r\nhttp://www.test.com/item?id=7"
            "\r\n\r\n主图：\r\n1\r\n\r\n【本地】SAVE/Dress "
            "red/主图/1.jpg\r\n\r\n【远程】http://i.test.com/a.jpg\r\n\r\n\r\n"
            "2\r\n\r\n【本地】SAVE/Dress red/主图/2.jpg\r\n\r\n【远程】http://i.test.com/b.jpg\r\n\r\n\r\n"
            "\r\n\r\nSKU属性图：\r\n2\r\n\r\n【本地】SAVE/Dress "
            "red/属性图/red.jpg\r\n\r\n【远程】http://i.test.com/c.jpg\r\n\r\n\r\n"
            "\r\n\r\n细节图【远程】：\r\n\r\nhttp://i.test.com/d.jpg");
  const Text row = "店&铺\t\"Dress,  \"\"red\"\"\"\thttp://www.test.com/item?id=";
  const Text addresses =
      "\thttp://i.test.com/b.jpg|http://i.test.com/a.jpg|\thttp://i.test.com/c.jpg|\t12.50\t\r\n";
  EXPECT_EQ(text_of(world, "下图记录.xls"), "店铺名称\t商品标题\t宝贝地址\t主图\t属性图\t价格\t货号\r\n" +
                                                row + "7" + addresses + row + "8" + addresses);

  site.records = Records::item;
  world.wishes.store.records.main_pictures = false;
  world.run(site, link);
  EXPECT_EQ(text_of(world, "Dress red/下图记录.txt"),
            "Dress red\r\nhttp://www.test.com/item?id=7\r\n\r\n"
            "\r\n属性图：\r\n\r\nred&\r\n【本地】SAVE/Dress "
            "red/属性图/red.jpg\r\n\r\n【远程】http://i.test.com/c.jpg\r\n\r\n\r\n");
}

TEST(Texts, KeepEveryLetterOfTheWorldsShops) {
  TestShop shop("none");
  const Text title = "Größe M – Áo thun nữ เสื้อ 원피스 😀", colours[] = {"Đỏ", "Weiß", "สีแดง", "빨강 👗"};
  Text list;
  for (const Text& colour : colours)
    list += "<img src=\"//i.test.com/" + std::to_string(list.size()) + ".jpg\" title=\"" + colour + "\">";
  shop.page("www.test.com/item", test_page(title, "//i.test.com/a.jpg", list,
                                           "<p>Chống nước 防水</p><img src=\"//i.test.com/b.jpg\">"));
  ItemWorld world;
  Site site = test_site();
  site.records = Records::item_and_batch;
  EXPECT_TRUE(world.run(site, link).finished());
  for (const Text& colour : colours)
    EXPECT_TRUE(world.files().contains(title + "/属性图/" + colour + ".jpg")) << colour;
  EXPECT_TRUE(contains(text_of(world, "下图记录.xls"), "\t" + title + "\t"));
  const Text page = read_text(world.wishes.options.save_folder / title / "细节图/详情.html");
  EXPECT_TRUE(page.starts_with("<meta charset=\"gb18030\">") && contains(page, "Chống nước 防水")) << page;
  EXPECT_TRUE(saved_page("防水").starts_with("<meta charset=\"gbk\">"));
}

// They kept some signs as HTML names them. A name that had lost letters is given up.
TEST(Texts, AnItemKeepsTheFolderThatEarlierVersionsNamedUnlessLettersLack) {
  TestShop shop("none");
  struct Case {
    std::string title, earlier, now;
  };
  for (const auto& [title, earlier, now] :
       {Case{"防水 &ldquo;M&rdquo;", "防水 &ldquo;M&rdquo;", "防水 &ldquo;M&rdquo;"},
        Case{"Größe M", "Gre M", "Größe M"}}) {
    shop.page("www.test.com/item", test_page(title, "//i.test.com/a.jpg"));
    ItemWorld world;
    const Path own = world.wishes.options.save_folder / earlier;
    make_folders(own);
    write_file(world.folder / "folders.txt", Text(link) + "\t" + compare_form(own) + "\n");
    EXPECT_TRUE(world.run(test_site(), link).finished());
    for (const std::string& file : world.files()) EXPECT_TRUE(file.starts_with(now + "/")) << file;
  }
}

TEST(Texts, TheStatusNamesNoStepThatNobodyWants) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", "//i.test.com/a.jpg"));
  Site site = test_site();
  site.mobile_pictures = site.other_pictures = site.main_pictures;
  site.reviews.page = [](Item&, int) { return std::vector<Review>{}; };
  ItemWorld world;
  Options& wishes = world.wishes.options;
  wishes.mobile_description = wishes.other_pictures = wishes.review_pictures = wishes.sku_pictures = false;
  world.run(site, link);
  EXPECT_EQ(world.status_lines, (std::vector<Text>{"正在下载，请稍等……", "正在下载主图，请稍等……",
                                                   "正在下载属性图，请稍等……", "正在下载描述页，请稍等……"}));
}

std::vector<Review> review_page(Item& item, int number) {
  if (number > 3 || item.ask("/reviews?page=" + std::to_string(number), {"comments"}).empty()) return {};
  return {{.time = "2024-01-05",
           .content = "好,&quot;很&quot;好（真的）\r\n喜欢",
           .sku = "红/大",
           .buyer = "a**b",
           .pictures = {"//i.test.com/r" + std::to_string(number) + "_1200x1200.jpg"}},
          {.content = "很好"},  // shorter than 5, as GBK counts it
          {.content = "（真的）", .later_label = "2024-02-01", .later = "耐用"},  // part of another one
          {.content = "广告内容", .pictures = {"//i.test.com/ad.jpg"}}};
}

TEST(Texts, ReviewsAreFilteredAndTold) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", "//i.test.com/a.jpg"));
  shop.page("www.test.com/reviews", "{\"comments\":[]}");
  shop.answer("www.test.com/reviews?page=2", {.status = 503});
  ItemWorld world;
  world.wishes.store.exclude_words = "广告";
  world.wishes.store.comments.过滤重复评论 = world.wishes.store.comments.过滤评论长度 = true;
  Site site = test_site();
  site.reviews.page = review_page;
  const Outcome outcome = world.run(site, link);
  EXPECT_EQ(outcome.new_files, 4);   // a picture that comes again in another review is there already
  EXPECT_FALSE(outcome.finished());  // page 2 did not answer
  EXPECT_EQ(text_of(world, "Dress/评论图片/评论内容.txt"),
            "2024-01-05 （1_1）（红/大）（a**b）好,\"很\"好（真的）\r\n喜欢\r\n\r\n");
  const Text told = "\t2024-01-05 \t\"a**b\"\t\"红/大\"\t\"好,\"\"很\"\"好（真的）  喜欢\"\r\n";
  const Text bare = "\t\t\"\"\t\"\"\t\"（真的）\"\r\n";
  EXPECT_EQ(text_of(world, "Dress/评论图片/评论表格7.xls"),
            "对应编号\t评论时间\t买家\tsku名称\t评论内容\r\n\"1_1\"" + told + "\"1_3\"" + bare + "\"3_1\"" +
                told + "\"3_3\"" + bare);

  site.reviews.later_apart = true;
  world.run(site, link);
  EXPECT_TRUE(contains(text_of(world, "Dress/评论图片/评论内容.txt"),
                       "喜欢\r\n\r\n2024-02-01 （1_3）（）（）耐用\r\n\r\n"));

  shop.page("www.test.com/reviews?page=2", "{\"comments\":[]}");
  world.wishes.store.naming.kinds_together = true;
  world.run(site, link);
  EXPECT_TRUE(contains(text_of(world, "Dress/评论内容.txt"), "喜欢"));
  EXPECT_FALSE(world.files().contains("Dress/评论图片/评论内容.txt"));
}

}  // namespace
