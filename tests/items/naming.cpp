/*
 * Runs the naming code on made-up items and compares whole folder and file names with the expected
 * ones. The first two tests call the naming functions directly. The others let an ItemWorld visit
 * the pages of a TestShop and then look at the files it saved: at their names, or at a picture's
 * bytes where a watermark is tested. The shop needs its pages, and the world its settings, before
 * run() is called. Each visit gets a world of its own, so that settings changed for one case do
 * not reach the next.
 */
#include "sites/common/naming.h"

#include <gtest/gtest.h>

#include "tests/items/test_site.h"

namespace {

TEST(Naming, FoldersFollowTheTemplate) {
  // The title contains 行号, which is also a placeholder. Values put into the template must
  // therefore not be searched for placeholders again: the first case expects 007_红裙行号, not
  // 007_红裙007. The slash in the article number tests that a value cannot split the folder name
  // into two.
  const NameValues dress{.id = "5",
                         .title = "红裙行号",
                         .article_number = "A/1",
                         .item_code = "K9",
                         .position = "007",
                         .front_number = "7",
                         .date = "2024357"};
  // Without an id the date takes its place. The front number "0" must count as a number and not as
  // a missing one: a case below expects the prefix "0_".
  const NameValues no_id{.title = "裙子", .front_number = "0", .date = "2024357"}, nothing{.date = "2024357"};
  struct Case {
    View pattern;
    bool use_template, front_number;
    NameValues values;
    View name;
  };
  // With the template "商品ID或日期/货号" the id 5 and the article number A/1 give 5-A-1, both slashes
  // becoming hyphens, and the front number makes it 7_5-A-1. A template that is empty, or whose
  // placeholders all come out empty, falls back to id or date, the fixed word and the title. With
  // use_template false the pattern and the front number are both ignored, and the fixed word
  // follows the id, else the title, else the date.
  const Case cases[] = {
      {"行号_商品标题", true, false, dress, "007_红裙行号"},
      {"商品ID或日期/货号", true, true, dress, "7_5-A-1"},
      {"商品编码Kolvane商品标题商品标题", true, false, dress, "K9Kolvane红裙行号红裙行号"},
      {"商品ID或日期", true, false, no_id, "2024357"},
      {"货号", true, false, no_id, "2024357_Kolvane_裙子"},
      {"", true, false, dress, "5_Kolvane_红裙行号"},
      {"", true, false, nothing, "2024357_Kolvane"},
      {"", true, true, dress, "7_5_Kolvane_红裙行号"},
      {"货号_商品编码", true, true, no_id, "0_2024357_Kolvane_裙子"},
      {"商品标题", false, true, dress, "5_Kolvane"},
      {"商品标题", false, false, no_id, "裙子_Kolvane"},
      {"商品标题", false, false, nothing, "2024357_Kolvane"},
  };
  for (const Case& c : cases) {
    FolderNamingSettings settings;
    settings.文件夹标题 = c.pattern;
    settings.位置编号 = c.front_number;
    EXPECT_EQ(build_item_folder_name(settings, c.use_template, c.values), c.name) << c.pattern;
  }
}

TEST(Naming, AFolderIsKnownWhateverItsDateAndPlace) {
  FolderNamingSettings settings;
  settings.文件夹标题 = "行号商品标题_商品ID或日期";
  settings.位置编号 = true;
  // Only the title is given here; position, front number and id or date are left open. The result
  // serves as a pattern for is_name_of_any_run and is not itself a folder's name.
  const Text pattern = build_item_folder_name(settings, true, of_any_run({.title = "2件套"}));
  // Read as front number 7, position 003, title 2件套 and id or date 2027110758. Position and title
  // touch without a separator, so only the known title shows where the digits of the position end.
  EXPECT_TRUE(is_name_of_any_run(pattern, "7_0032件套_2027110758"));
  EXPECT_TRUE(is_name_of_any_run(pattern, "7_0032件套_2027110758_2"));  // beside another one
  // Here the text after 003 is 3件套, which is another title, so the open position must not swallow
  // the difference.
  EXPECT_FALSE(is_name_of_any_run(pattern, "7_0033件套_2027110758"));
  EXPECT_FALSE(is_name_of_any_run(pattern, "7_0032件套_2027110758新"));
}

TEST(Naming, SomeShopsTakeTheTitleWhereNoTemplateIs) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", "//i.test.com/a.jpg"));
  Site site = test_site();
  site.folder = Folder::template_or_title;
  // Returns the first part of the path of the first saved file, which is the item's folder. It
  // relies on the run having saved at least one file.
  const auto folder = [&](View pattern, bool use_template) {
    ItemWorld world;
    world.wishes.store.naming.文件夹标题 = pattern;
    world.wishes.options.show_title = use_template;
    world.run(site, "http://www.test.com/item?id=7");
    return world.files().begin()->substr(0, world.files().begin()->find('/'));
  };
  // The id comes from the address, ?id=7. With the template switched off or empty, this kind of
  // site uses the bare title, without the fixed word that build_item_folder_name adds.
  EXPECT_EQ(folder("商品ID或日期", true), "7");
  EXPECT_EQ(folder("商品ID或日期", false), "Dress");
  EXPECT_EQ(folder("", true), "Dress");
}

TEST(Naming, MarksShowTheTitleOfTheItemAndNothingWhereItHasNone) {
  using Middle = WatermarkSettings::Middle;
  for (const Names names : {Names::simple, Names::taobao})
    for (const Text title : {"Dress", ""}) {
      TestShop shop("none");
      shop.page("www.test.com/item", test_page(title, "//i.test.com/a.jpg"));
      Site site = test_site();
      site.names = names;
      // Gives the bytes of the first main picture, which both naming schemes call 1.jpg, or an
      // empty optional if no such file was saved.
      const auto picture = [&](const Text& left, Middle middle) {
        ItemWorld world;
        world.wishes.watermark = {
            .text = {.on = true, .main = true}, .text_left = left, .text_middle = middle};
        world.wishes.options.show_title = false;  // The folder is called by the item's number.
        world.run(site, "http://www.test.com/item?id=7");
        for (const std::string& file : world.files())
          if (file.ends_with("1.jpg")) return read_file(world.wishes.options.save_folder / file);
        return std::optional<Bytes>{};
      };
      const auto shown = picture("A", Middle::title);
      // Without this check two runs that saved nothing would compare equal, and the test would
      // pass without a picture.
      ASSERT_TRUE(shown);
      // A title in the middle must look exactly like the same title typed after the left text: "A"
      // and "Dress" give the mark "ADress".
      EXPECT_EQ(shown, picture("A" + title, Middle::nothing)) << title;
      // The opposite check: with the title "Dress" the mark must differ from a plain "A", so a
      // title that is never drawn is noticed. With an empty title both must be the same picture.
      EXPECT_EQ(shown == picture("A", Middle::nothing), title.empty()) << title;
    }
}

// The files of one item with two pictures of each kind, one of them without a colour name.
std::string picture_names(const Site& site, const std::function<void(FolderNamingSettings&)>& change) {
  TestShop shop("none");
  shop.page("www.test.com/item",
            test_page("Dress", R"("//i.test.com/a.jpg""//i.test.com/b.png")",
                      R"("//i.test.com/c.jpg" title="red""//i.test.com/d.jpg")",
                      R"(<img src="//i.test.com/e.jpg"><img src="//i.test.com/f.gif">)"));
  ItemWorld world;
  // Records and the CSV package are switched off so that the list holds pictures alone.
  world.wishes.store.records = {};
  world.wishes.options.csv_package = false;
  change(world.wishes.store.naming);
  world.run(site, "http://www.test.com/item?id=7");
  std::string names;
  // The set is sorted by path, so names come out by folder and then by alphabet, not in page
  // order: the unnamed second colour, 2.jpg, stands before red.jpg.
  for (const std::string& file : world.files()) names += Path(file).filename().string() + " ";
  return names;
}

TEST(Naming, PicturesFollowTheSettings) {
  Site simple = test_site(), titled = test_site(), numbered = test_site(), taobao = test_site();
  Site jd = test_site();
  jd.names = Names::numbered;
  jd.sku.number = SkuRules::Number::front;
  simple.sku.number = SkuRules::Number::front;
  titled.folder = Folder::title_in_names;
  numbered.names = Names::numbered;
  taobao.names = Names::taobao;
  // Four digits give 0001.jpg, where the sites that keep the default get 001.jpg.
  simple.description_rules.digits = 4;
  const auto upwards_from_5 = [](FolderNamingSettings& n) {
    // Numbers run 5, 7 and start again for each kind. The unnamed second colour is still called 2
    // after its place, which gives 7_Dress_2.jpg.
    n.named_by_title = true, n.number_side = "a", n.first_number = 5, n.number_step = 2;
  };
  struct Case {
    const Site& site;
    std::function<void(FolderNamingSettings&)> change;
    std::string names;
  };
  // Where numbers run downwards through all kinds, the main pictures get 1 and 0, the colours -1
  // and -2 and the description -3 and -4. Sorting then lists 7_0.png before 7_1.jpg.
  const Case cases[] = {
      {simple, [](auto&) {}, "1.jpg 2.png 1_red.jpg 2.jpg 0001.jpg 0002.gif "},
      {simple, [](auto& n) { n.folder_name_in_pictures = n.colours_without_number = true; },
       "1_Dress.jpg 2_Dress.png 2.jpg red.jpg 0001_Dress.jpg 0002_Dress.gif "},
      {titled, [](auto& n) { n.folder_name_in_pictures = true; },
       "1_Dress.jpg 2_Dress.png 2.jpg red.jpg 001_Dress.jpg 002_Dress.gif "},
      {numbered, [](auto& n) { n.named_by_title = n.folder_name_in_pictures = true; },
       "Dress_1.jpg Dress_2.png Dress_2_2.jpg Dress_red_1.jpg Dress_001.jpg Dress_002.gif "},
      {jd, [](auto& n) { n.named_by_title = true, n.first_number = 5; },
       "Dress_5.jpg Dress_6.png Dress_5_red.jpg Dress_6.jpg Dress_005.jpg Dress_006.gif "},
      {jd, [](auto& n) { n.colours_without_number = true; }, "1.jpg 2.png 2.jpg red.jpg 001.jpg 002.gif "},
      {taobao, [](auto&) {}, "1.jpg 2.png 2_2.jpg red_1.jpg A0.jpg A1.gif "},
      {taobao, upwards_from_5,
       "5_Dress.jpg 7_Dress.png 5_Dress_red.jpg 7_Dress_2.jpg 5_Dress_A0.jpg 7_Dress_A1.gif "},
      {taobao, [](auto& n) { n.named_by_id = true, n.number_direction = "b", n.numbered_by_kind = "b"; },
       "7_0.png 7_1.jpg 7_2_-2.jpg 7_red_-1.jpg 7_A0_-3.jpg 7_A1_-4.gif "},
      {taobao,
       [](auto& n) {
         // Together these turn A0.jpg into 1Dress.jpg and red_1.jpg into red.jpg, while the main
         // pictures keep 1.jpg and 2.png.
         n.folder_name_in_pictures = n.plain_description_numbers = n.colours_without_number = true;
       },
       "1.jpg 2.png 2.jpg red.jpg 1Dress.jpg 2Dress.gif "},
  };
  for (const Case& c : cases) EXPECT_EQ(picture_names(c.site, c.change), c.names);
}

// Blue has no picture of its own, and one of the pictures of red is gone.
TEST(Naming, GalleriesOfColoursGetFolders) {
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", "//i.test.com/a.jpg"));
  shop.page("www.test.com/red", R"("//i.test.com/r1.jpg""//i.test.com/gone.jpg""//i.test.com/r2.png")");
  shop.page("www.test.com/blue", R"("//i.test.com/b1.jpg")");
  shop.answer("i.test.com/gone.jpg", {.status = 404});
  Site site = test_site();
  site.names = Names::numbered;
  site.sku_pictures = [](Item&) {
    return std::vector<RemotePicture>{
        {.url = "//i.test.com/red.jpg", .name = "red", .page = "//www.test.com/red"},
        {.url = "", .name = "blue", .page = "//www.test.com/blue"}};
  };
  site.colour_gallery = [](Item& item, const RemotePicture& colour) {
    return pictures(item.ask(colour.page, {"//"}));
  };
  const auto colours = [&](bool in_folders) {
    ItemWorld world;
    world.wishes.options.folder_for_each_kind = in_folders;
    world.wishes.store.naming.属性图标题 = "colours";
    world.run(site, "http://www.test.com/item?id=7");
    std::set<std::string> files = world.files();
    // Drops the files outside the colours folder, such as the main picture, so that the
    // comparisons see the colours alone.
    std::erase_if(files, [](const std::string& file) { return !file.starts_with("Dress/colours/"); });
    return files;
  };
  using Files = std::set<std::string>;
  // The missing picture takes no number: r2.png becomes red_2.png. Blue gets a folder although it
  // has no picture beside it.
  EXPECT_EQ(colours(true), (Files{"Dress/colours/red_1.jpg", "Dress/colours/red/red_1.jpg",
                                  "Dress/colours/red/red_2.png", "Dress/colours/blue/blue_1.jpg"}));
  EXPECT_EQ(colours(false), (Files{"Dress/colours/red/red_r1.jpg", "Dress/colours/red/red_r2.png",
                                   "Dress/colours/blue/blue_b1.jpg"}));
  // The lambda holds the site by reference, so the next call sees this change. A gallery's folder
  // is then called after the colour's picture, red_1, or after the colour itself where there is
  // none, as with blue.
  site.sku.galleries_beside_pictures = true;
  EXPECT_EQ(colours(true), (Files{"Dress/colours/red_1.jpg", "Dress/colours/red_1/001red.jpg",
                                  "Dress/colours/red_1/002red.png", "Dress/colours/blue/001blue.jpg"}));
}

}  // namespace
