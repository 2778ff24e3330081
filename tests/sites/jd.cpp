#include <gtest/gtest.h>

#include "sites/sites.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"

namespace {

using Files = std::set<std::string>;

Files colours_of(View choices) {
  TestShop shop("none");
  shop.page("item.jd.hk/5.html",
            "<title>茶</title>var pageConfig = {imageList: [\"jfs/main.jpg\"],<ul id=\"choose\">" +
                Text(choices) + "</ul><img src=\"//img10.360buyimg.com/n1/ad.jpg\">");
  shop.page("item.jd.com/bigimage.aspx?id=6", R"({"a":"//img11.360buyimg.com/n5/jfs/six.jpg"})");
  ItemWorld world;
  world.wishes.options.review_pictures = world.wishes.options.mobile_description = false;
  EXPECT_EQ(world.run(download_jd_item, "https://item.jd.hk/5.html").failed, 0);
  const std::string folder = gbk_to_utf8("茶/属性图/");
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
  for (const auto& [choices, files] : cases) EXPECT_EQ(colours_of(choices), files) << gbk_to_utf8(choices);
}

TEST(Jd, ReviewsThatOnlyMembersGetAreToldAndHoldNoLink) {
  TestShop shop("jd");
  shop.page("club.jd.com/comment/productPageComments.action", "<title>京东-欢迎登录</title>");
  ItemWorld world;
  EXPECT_TRUE(world.run(download_jd_item, "https://item.jd.com/7694047.html").finished());
  EXPECT_TRUE(contains(world.status_lines.back(), "登录")) << gbk_to_utf8(world.status_lines.back());
}

TEST(Jd, ThePackageNeedsNoDescription) {
  TestShop shop("jd");
  ItemWorld world;
  world.wishes.options.description_pictures = world.wishes.options.review_pictures = false;
  world.wishes.options.csv_package = true;
  EXPECT_TRUE(world.run(download_jd_item, "https://item.jd.com/7694047.html").finished());
  EXPECT_TRUE(world.files().contains(gbk_to_utf8("KolvaneCSV复合数据包.csv")));
}

TEST(Jd, ALoginOrTheFrontPageIsNoItem) {
  TestShop shop("jd");
  for (const Text place :
       {"https://passport.jd.com/new/login.aspx?ReturnUrl=http%3A%2F%2Fitem.jd.com%2F7694047",
        "https://www.jd.com/?from=pc_item"}) {
    shop.redirect("item.jd.com/7694047.html", place);
    shop.page(place, "<title>京东-欢迎登录</title><img src=\"//img10.360buyimg.com/n1/ad.jpg\">");
    ItemWorld world;
    EXPECT_FALSE(world.run(download_jd_item, "https://item.jd.com/7694047.html").finished());
    EXPECT_EQ(world.files(), Files{});
  }
}

}  // namespace
