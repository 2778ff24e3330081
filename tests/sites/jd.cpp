#include <gtest/gtest.h>

#include "sites/sites.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"

namespace {

using Files = std::set<std::string>;

constexpr View link = "https://item.jd.com/7694047.html";

Files colours_of(View choices) {
  TestShop shop("none");
  shop.page("item.jd.hk/5.html",
            "<title>茶</title>var pageConfig = {imageList: [\"jfs/main.jpg\"],<ul id=\"choose\">" +
                Text(choices) + "</ul><img src=\"//img10.360buyimg.com/n1/ad.jpg\">");
  shop.page("item.jd.com/bigimage.aspx?id=6", R"({"a":"//img11.360buyimg.com/n5/jfs/six.jpg"})");
  ItemWorld world;
  world.wishes.options.review_pictures = world.wishes.options.mobile_description = false;
  EXPECT_EQ(world.run(download_jd_item, "https://item.jd.hk/5.html").failed, 0);
  const std::string folder = "茶/属性图/";
  Files files;
  for (const std::string& file : world.files())
    if (file.starts_with(folder)) files.insert(file.substr(folder.size()));
  return files;
}

TEST(Jd, FindsTheChoiceThatShowsPictures) {
  const Text red =
      R"(<div class="dd"><a href="http://item.jd.hk/6.html" title="red"><img src="http://img10.360buyimg.com/n9/s60x76_jfs/r.jpg!cc_60x76.jpg"></a></div>)";
  const Text sizes = R"(<div class="dd"><a title="XL">XL</a></div>)";
  const Text blue =
      R"(<div class="dd"><div data-value="blue"><img alt="blue" src="//img10.360buyimg.com/n9/s38x38_jfs/b.jpg"></div></div>)";
  const auto choice = [](View name, const Text& values) {
    return "<li><div class=\"dt\">" + Text(name) + "</div>" + values + "</li>";
  };
  const Files only_red{"1_red.jpg", "1_red/001red.jpg"}, only_blue{"1_blue.jpg"};
  const std::pair<Text, Files> cases[] = {
      {choice("选择颜色：\r\n", red) + choice("规格", sizes), only_red},
      {choice("规格", blue) + choice(" 颜色 ", red), only_red},
      {choice("颜色", red) + choice("颜色", blue), only_blue},
      {choice("颜色", sizes) + choice("口味", blue), only_blue},
      {choice("尺寸", sizes) + choice("款式", red), only_red},
      {choice("尺寸", sizes), {}},
  };
  for (const auto& [choices, files] : cases) EXPECT_EQ(colours_of(choices), files) << choices;
}

TEST(Jd, ReviewsThatOnlyMembersGetAreToldAndHoldNoLink) {
  TestShop shop("jd");
  shop.page("club.jd.com/comment/productPageComments.action", "<title>京东-欢迎登录</title>");
  ItemWorld world;
  EXPECT_TRUE(world.run(download_jd_item, link).finished());
  EXPECT_TRUE(contains(world.status_lines.back(), "登录")) << world.status_lines.back();
}

Text only_file(const ItemWorld& world, const std::string& name) {
  for (const std::string& file : world.files())
    if (file.ends_with(name)) return read_text(world.wishes.options.save_folder / file);
  return "no " + name;
}

TEST(Jd, ThePackageNeedsNeitherPicturesNorDescription) {
  TestShop shop("jd");
  shop.page("item.m.jd.com/product/7694047.html", R"(<script>info({"price":{"p":"95.50"}})</script>)");
  ItemWorld world;
  Options& options = world.wishes.options;
  options.main_pictures = options.mobile_description = options.description_pictures =
      options.review_pictures = false;
  options.price_operation = "加";
  options.price_operand = 4;
  EXPECT_TRUE(world.run(download_jd_item, link).finished());
  const Text package = only_file(world, "KolvaneCSV复合数据包.csv");
  EXPECT_TRUE(contains(package, ",1,99.5,")) << package;
  EXPECT_TRUE(contains(package, ":1:0:|;4E83F3E0134211ADEE691802A505EB0F:1:1:|;\"")) << package;
  EXPECT_TRUE(contains(only_file(world, "下图记录.xls"), "\t99.5\t"));
}

TEST(Jd, WordsStayUnlessAStyleSheetShowsThePictures) {
  const Text words = "<p>双层</p><img src=\"//img30.360buyimg.com/d.jpg\">";
  const struct {
    Text description;
    Reply sheet;
    Text shown;
    int failed = 0;
    bool finished = true;
  } cases[] = {
      {words,
       {.body = "@font-face{src:url(//a.com/f.woff)}i{background:url(data:image/png;base64,iVBO)}"
                "b{background:url(//a.com/blank.gif)}"},
       "<p>双层</p><img src=\"http://"},
      {words, {.body = "/* phone */ .m p{color:#333;font:12px/1.5 a}"}, "<p>双层</p>"},
      {words,
       {.body = ".m{background:url(//a.com/m.jpg)}"},
       "\n<img src=\"http://a.com/m.jpg\"><img src=\"http://"},
      {words, {.status = 404}, "<p>双层</p>"},
      {"<p>双层</p>", {.status = 404}, "<p>双层</p>", 1},
      {words, {.body = "<title>京东-欢迎登录</title>"}, "<p>双层</p>", 1, false},
  };
  for (const auto& told : cases) {
    SCOPED_TRACE(told.sheet.body);
    TestShop shop("jd");
    shop.page("dx.3.cn/desc/7694047", "<div cssurl='//a.com/m.css'></div>" + told.description);
    shop.answer("a.com/m.css", told.sheet);
    ItemWorld world;
    world.wishes.options.mobile_description = world.wishes.options.review_pictures = false;
    const Outcome outcome = world.run(download_jd_item, link);
    EXPECT_EQ(outcome.failed, told.failed);
    EXPECT_EQ(outcome.finished(), told.finished);
    const Text page = only_file(world, "远程详情页.html");
    EXPECT_TRUE(contains(page, told.shown)) << page;
  }
}

TEST(Jd, WhatIsGoneIsToldAndTheFirstRefusalSpeaksForTheOthers) {
  const Text large = "item.jd.com/bigimage.aspx", main_film = "c.3.cn/tencent/video_v3",
             other_film = "c.3.cn/tencent/video_v2";
  TestShop shop("jd");
  shop.page(large, "<title>京东-欢迎登录</title>");
  shop.redirect("item.m.jd.com/product/7694049.html", "https://www.jd.com/?from=pc_item");
  shop.page("www.jd.com/", "<title>京东(JD.COM)-正品低价</title>");
  shop.page(main_film, R"(jQuery4841425({"code":601,"message":"not found"}))");
  const auto run = [] {
    ItemWorld world;
    world.wishes.options.review_pictures = false;
    return world.run(download_jd_item, link);
  };
  Outcome outcome = run();
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.failed, 2) << "a film and a colour";
  EXPECT_EQ(shop.requests_for(large), 3) << "none for the colours";
  EXPECT_EQ(shop.requests_for(other_film), 1);

  shop.page(main_film, "<title>京东-欢迎登录</title>");
  outcome = run();
  EXPECT_FALSE(outcome.finished());
  EXPECT_EQ(shop.requests_for(other_film), 1) << "asked in vain";
}

TEST(Jd, GoodsFromAbroadComeFromTheirOwnPageForPhonesThoughColoursAreRefused) {
  const Text phones = "mitem.jd.hk/product/";
  TestShop shop("none");
  shop.page("item.jd.hk/800.html", "<title>京东国际</title><script>pageConfig = {}</script>");
  shop.page(phones + "800.html",
            R"(_itemOnly = ({"item":{"skuName":"茶","image":["jfs/a.jpg"],"newColorSize":[)"
            R"({"1":"红","2":"大","imagePath":"jfs/r.jpg","skuId":"800"},)"
            R"({"1":"绿","2":"大","imagePath":"jfs/g.jpg","skuId":"801"},)"
            R"({"1":"白","2":"大","imagePath":"jfs/w.jpg","skuId":"802"},)"
            R"({"1":"黑","2":"大","imagePath":"jfs/b.jpg","skuId":"803"},)"
            R"({"1":"灰","2":"大","imagePath":"jfs/y.jpg","skuId":"804"},)"
            R"({"1":"蓝","2":"大","imagePath":"jfs/l.jpg","skuId":"805"}],},}))");
  shop.page(phones + "802.html", R"(_itemOnly = ({"item":{"image":["jfs/w1.jpg"]}}))");
  for (const Text id : {"801", "803", "804"}) shop.page(phones + id + ".html", "<title>京东</title>系统繁忙");
  shop.page("in.m.jd.com/product/graphext/800.html", "<p style='background-image:url(//a.com/d.jpg.dpg)'>");
  ItemWorld world;
  world.wishes.options.review_pictures = false;
  EXPECT_FALSE(world.run(download_jd_item, "https://item.jd.hk/800.html").finished());
  EXPECT_EQ(shop.requests_for(phones + "805.html"), 0) << "two refusals in a row";
  for (const View file : {"主图/1.jpg", "属性图/1_红/001红.jpg", "属性图/3_白/001白.jpg", "属性图/6_蓝.jpg",
                          "手机详情页/800_1.jpg", "细节图/0001.jpg"})
    EXPECT_TRUE(world.files().contains("茶/" + Text(file))) << file;
}

TEST(Jd, OlderPagesNeedNotListTheirPictures) {
  const Text large = "item.jd.com/bigimage.aspx";
  for (const bool refused : {false, true}) {
    TestShop shop("jd");
    shop.page("item.jd.com/7694047.html",
              R"(<meta charset="gbk"><title>保温杯-京东</title><script>var pageConfig = {product: {
skuid: 7694047, name: '杯', desc: '//dx.3.cn/desc/7694047?cdn=2'}};</script><div id="spec-list"><ul class="lh">
<li><img src='//img14.360buyimg.com/n5/jfs/t19/1/white1.jpg' data-url='jfs/t19/1/white1.jpg'></li></ul></div>)");
    if (refused) shop.page(large, "<title>京东-欢迎登录</title>");
    ItemWorld world;
    world.wishes.options.review_pictures = false;
    EXPECT_TRUE(world.run(download_jd_item, link).finished());
    EXPECT_EQ(world.files().contains("保温杯/主图/2.png"), !refused);
    for (const View file : {"主图/1.jpg", "细节图/0003.jpg", "手机详情页/694047_1.jpg"})
      EXPECT_TRUE(world.files().contains("保温杯/" + Text(file))) << file;
  }
}

TEST(Jd, TheUserPassesACheckOnce) {
  struct User : ItemWorld {
    explicit User(bool helps) : helps(helps) {}
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      ++asked;
      const Text check = "<html><head><title>京东验证</title>",
                 item = "<script>window.pageConfig = {}</script>";
      EXPECT_TRUE(request.profile.needs_user(check) && !request.profile.ready(check));
      EXPECT_TRUE(request.profile.ready(item));
      return {helps ? BrowserPage::End::ready : BrowserPage::End::closed, item, request.address, 200, true};
    }
    bool helps;
    int asked = 0;
  };
  const Text page = "https://item.jd.com/100071.html", phones = "item.m.jd.com/product/100071.html",
             check =
                 "https://cfe.m.jd.com/privatedomain/risk_handler/03101900/?returnurl=" + url_encode(page);
  for (const bool helps : {true, false}) {
    TestShop shop("jd_today");
    shop.redirect(page, check);
    shop.page(check,
              "<!DOCTYPE html><html><head><title>京东验证</title></head><div id=\"app\"></div></html>");
    User user(helps);
    EXPECT_EQ(user.run(download_jd_item, page).finished(), helps);
    EXPECT_EQ(user.asked, 1);
    EXPECT_EQ(user.files().empty(), !helps);
    EXPECT_EQ(shop.requests_for(phones) > 0, helps) << "no way around the check";
  }
}

TEST(Jd, ALoginOrTheFrontPageIsNoItem) {
  TestShop shop("jd");
  for (const Text place :
       {"https://passport.jd.com/new/login.aspx?ReturnUrl=http%3A%2F%2Fitem.jd.com%2F7694047",
        "https://www.jd.com/?from=pc_item"}) {
    shop.redirect("item.jd.com/7694047.html", place);
    shop.page(place, "<title>京东-欢迎登录</title><img src=\"//img10.360buyimg.com/n1/ad.jpg\">");
    ItemWorld world;
    EXPECT_FALSE(world.run(download_jd_item, link).finished());
    EXPECT_EQ(world.files(), Files{});
  }
}

}  // namespace
