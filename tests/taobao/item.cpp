// Whole items: listing mode, reviews behind a check, and pages that mean harm.
#include <gtest/gtest.h>

#include "sites/sites.h"
#include "tests/support/item_world.h"
#include "tests/support/test_picture.h"
#include "tests/support/test_shop.h"

namespace {

Text text_of(const ItemWorld& world, const char* path) {
  return text_from_file(read_file(world.wishes.options.save_folder / to_path(path)).value_or("missing"));
}

TEST(TaobaoItem, ListingModeMakesArticlesOfItsColours) {
  TestShop shop("1688");
  ItemWorld world;
  world.wishes.store.batch.listing_mode = true;
  world.wishes.store.naming.文件夹标题前 = "KV";
  world.wishes.options.price_operation = "乘";
  world.wishes.options.price_operand = 2;
  world.run(download_taobao_family_item, "https://detail.1688.com/offer/610.html");
  const Text front = "http://detail.1688.com/offer/610.html\t\"'610\"\tT/9\tKV\tKVT/9\t",
             end = "\t35\t厂家直销T恤\r\n";
  const Text black = front + "KVT/9_黑色\t";
  EXPECT_TRUE(contains(
      text_of(world, "Kolvane.xls"),
      front + "\t" + end + black + end + black + "KVT/9_黑色_M" + end + black + "KVT/9_黑色_XL" + end));
  EXPECT_FALSE(contains(text_of(world, "Kolvane.xls"), "\r\n\r\n"));
  EXPECT_TRUE(contains(text_of(world, "下图记录.xls"), "\t70\tT/9\t"));  // as the data package has it
  const char* const copies[] = {"KV厂家直销T恤/属性图/KV厂家直销T恤_黑色/黑色_1.jpg",
                                "KV厂家直销T恤/属性图/KV厂家直销T恤_黑色/黑色_3.jpg"};
  const Path save = world.wishes.options.save_folder;
  EXPECT_EQ(read_file(save / to_path(copies[0])),
            read_file(save / to_path("KV厂家直销T恤/属性图/黑色_1.jpg")));
  world.wishes.store.naming.first_number = 3;
  world.run(download_taobao_family_item, "https://detail.1688.com/offer/610.html");
  EXPECT_EQ(text_of(world, copies[0]), "missing");
  EXPECT_NE(text_of(world, copies[1]), "missing");
}

TEST(TaobaoItem, ShowsItsMainPicturesInTheDescriptionWithoutCopies) {
  const Reply picture{.body = test_picture(400, 300), .type = "image/jpeg"};
  TestShop shop("taobao");
  shop.answer("gd1.alicdn.com/main1_800x800.jpg", picture);
  shop.answer("img.alicdn.com/d1.jpg", picture);
  ItemWorld world;
  world.wishes.options.filter_duplicates = true;
  for (int run = 0; run < 2; ++run) {
    world.run(download_taobao_family_item, "https://item.taobao.com/item.htm?id=520");
    const Text page = text_of(world, "女鞋 春款 平底-单鞋/细节图/详情.html");
    EXPECT_TRUE(contains(page, "<img src=\"../主图/1.jpg\"")) << page;
  }
  EXPECT_EQ(shop.requests_for("img.alicdn.com/d1.jpg"), 1);
}

const Text item_page =
    "<meta charset=\"gbk\"><title>单鞋</title><i data-itemid=\"7\" data-sellerid=\"8\">"
    "<ul id=\"J_UlThumb\"><img src=\"//img.test/1.jpg_50x50.jpg\"></ul>";

Text reviews(int page, int count) {
  Text list = "reviews({\"total\":\"45\",\"comments\":[";
  for (int i = 1; i <= count; ++i) {
    const Text name = std::to_string(page) + "x" + std::to_string(i);
    const Text content = i == 2   ? "好评好评"
                         : i == 3 ? "短"
                         : i == 4 ? "有广告的评论"
                         : i == 6 ? "评论1"  // stands in others
                                  : "评论" + name;
    list += "{\"date\":\"2020\",\"content\":\"" + content +
            "\",\"sku\":\"红\",\"nick\":\"n\",\"photos\":[{\"url\":\"//img.test/" + name +
            "_400x400.jpg\"}]},";
  }
  return list + "]})";
}

struct ReviewShop : TestShop {
  ReviewShop() : TestShop("none") {
    page("item.taobao.com/item.htm", item_page);
    page("rate.taobao.com/detailCommon.htm", "summary({\"total\":\"45\"})");
    for (const int number : {1, 2, 3})
      page("rate.taobao.com/feedRateList.htm?currentPageNum=" + std::to_string(number),
           reviews(number, number < 3 ? 20 : 5));
    once("rate.taobao.com/feedRateList.htm?currentPageNum=2",
         {.body = "{\"rgv587_flag\":\"sm\",\"url\":\"https:\\/\\/sec.taobao.com\\/query.htm?id=5\"}"});
  }
};

struct ReviewWorld : ItemWorld {
  ReviewWorld() {
    wishes.options = {.main_pictures = false,
                      .sku_pictures = false,
                      .description_pictures = false,
                      .mobile_description = false,
                      .review_pictures = true,
                      .save_folder = wishes.options.save_folder};
    wishes.store.exclude_words = "广告";
    wishes.store.comments.过滤评论长度 = wishes.store.comments.过滤重复评论 = true;
  }
  BrowserPage get(const PageRequest& request, std::stop_token) override {
    shown.push_back(request.address);
    return {.end = BrowserPage::End::ready};
  }
  std::vector<Text> shown;
};

const Text review_link = "https://item.taobao.com/item.htm?id=7",
           newer_link = "https://item.taobao.com/item.htm?id=680012";

TEST(TaobaoReviews, ComeFromAllPagesOnceTheUserPassedTheCheck) {
  ReviewShop shop;
  ReviewWorld world;
  const Outcome outcome = world.run(download_taobao_family_item, review_link);
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.new_files, 45);  // pictures of reviews that are left out come, too
  EXPECT_EQ(world.shown, std::vector<Text>{"https://sec.taobao.com/query.htm?id=5"});
  EXPECT_EQ(lines(text_of(world, "单鞋/评论图片/评论表格7.xls")).size(),
            1 + 45 - 3 * 2u);  // short ones, 广告
  const Text text = text_of(world, "单鞋/评论图片/评论内容.txt");
  EXPECT_EQ(entries(text, "好评好评").size(), 1u);
  EXPECT_FALSE(contains(text, "_6）"));
  EXPECT_TRUE(contains(text, "2020 （3_5）（红）（n）评论3x5\r\n"));

  shop.answer("rate.taobao.com/feedRateList.htm?currentPageNum=2", {.status = 503});
  EXPECT_EQ(world.run(download_taobao_family_item, review_link).new_files, 0);
  EXPECT_EQ(text_of(world, "单鞋/评论图片/评论内容.txt"), text);
}

TEST(TaobaoItem, TellsWhatIsGoneForGoodAndHoldsNoLinkForIt) {
  TestShop shop("none");  // without descriptions and reviews
  shop.page("item.taobao.com/item.htm", item_page + "descUrl : '//desc.test/7'");
  ItemWorld world;
  const Outcome outcome = world.run(download_taobao_family_item, review_link);
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.failed, 3);
}

TEST(TaobaoItem, NothingStandsBetweenThePartsOfADescriptionButWhatOneLacks) {
  TestShop shop("none");
  shop.page("item.taobao.com/item.htm", item_page +
                                            R"({"descriptionUrl":"//desc.test/1"} descUrl : '//desc.test/2')"
                                            "<!-- begin:自定义代码 --><p>尺码</p><!-- end:自定义代码 -->");
  shop.page("desc.test/1", R"(var desc='<!-- 上 --><p title="5\' 高">真丝</p>';)");
  shop.page("desc.test/2", "var desc='<style>b{}</style><p>洗涤</p>';");
  ItemWorld world;
  world.run(download_taobao_family_item, review_link);
  const Text page = text_of(world, "单鞋/细节图/远程详情页.html");
  EXPECT_TRUE(contains(
      page,
      R"(<!-- 上 --><p title="5' 高">真丝</p><style>b{}</style><p>洗涤</p><!--'">--></style><p>尺码</p>)"))
      << page;
}

TEST(TaobaoReviews, OfNewerPagesComeUpToTheLastPage) {
  const Text list = "h5api.m.taobao.com/h5/mtop.taobao.rate.detaillist.get/6.0/";
  const auto page = [&](int number) {
    return list + "?data=" +
           url_encode(R"({"showTrueCount":false,"auctionNumId":"680012","pageNo":)" + std::to_string(number) +
                      R"(,"pageSize":20,"rateType":"","searchImpr":"-8","orderType":"",)"
                      R"("expression":"","rateSrc":"pc_rate_list"})");
  };
  const auto answer = [](const Text& reviews, const char* goes_on) {
    return R"( mtopjsonp1({"ret":["SUCCESS::调用成功"],"data":{"hasNext":")" + Text(goes_on) +
           R"(","rateList":[)" + reviews + "]}})";
  };
  const Text first = R"({"feedback":"第一页的评论","feedPicPathList":["//img.test/1.jpg"]})",
             second = R"({"feedback":"没有图的评论","feedPicPathList":[]})",
             third = R"({"feedback":"第三页的评论","video":{"cloudVideoUrl":"//img.test/3.mp4"}})";
  for (const bool all : {false, true}) {
    TestShop shop("taobao_today");
    shop.page(list, answer("", "true"));
    for (int number = 1; const Text& review : {first, second, third}) {
      shop.page(page(number), answer(review, number < 3 ? "true" : "false"));
      ++number;
    }
    shop.once(page(2), {.body = R"({"ret":["FAIL_SYS_SESSION_EXPIRED::Session过期"],"data":{}})"});
    ReviewWorld world;
    world.wishes.store.comments.所有评论 = all;
    EXPECT_TRUE(world.run(download_taobao_family_item, newer_link).finished());
    EXPECT_EQ(shop.requests_for(list), 4);
    ASSERT_EQ(world.shown.size(), 1u);
    EXPECT_EQ(host_of(world.shown[0]), "login.taobao.com");
    const Text text = text_of(world, "春季碎花连衣裙 收腰-新款/评论图片/评论内容.txt");
    EXPECT_EQ(contains(text, "没有图的评论"), all);
    EXPECT_TRUE(contains(text, "第一页的评论") && contains(text, "第三页的评论")) << text;

    shop.page(page(3), R"({"ret":["FAIL_BIZ_LIMITED::系统繁忙"],"data":{}})");
    EXPECT_FALSE(world.run(download_taobao_family_item, newer_link).finished());
    EXPECT_EQ(text_of(world, "春季碎花连衣裙 收腰-新款/评论图片/评论内容.txt"), text);
  }
}

TEST(TaobaoReviews, KeepWhatTheyHaveWhenTheUserStops) {
  ReviewShop shop;
  ReviewWorld world;
  world.on_counter = [&](const Text& text) {
    if (contains(text, "第 3 页")) world.stop.request_stop();
  };
  EXPECT_FALSE(world.run(download_taobao_family_item, review_link).finished());
  EXPECT_EQ(lines(text_of(world, "单鞋/评论图片/评论表格7.xls")).size(), 1 + 40 - 2 * 2u);
}

TEST(TaobaoReviews, PassOverChecksWhenTheUserWantsThat) {
  for (const bool stays : {false, true}) {
    ReviewShop shop;
    if (stays)
      shop.page("rate.taobao.com/feedRateList.htm?currentPageNum=2",
                "<a href=\"https://sec.taobao.com/query.htm\">");
    ReviewWorld world;
    world.wishes.store.batch.passes_over_checks = true;
    EXPECT_EQ(world.run(download_taobao_family_item, review_link).finished(), !stays);
    EXPECT_EQ(world.shown, std::vector<Text>{});
    EXPECT_EQ(lines(text_of(world, "单鞋/评论图片/评论表格7.xls")).size(),
              stays ? 1 + 25 - 2 * 2u : 1 + 45 - 3 * 2u);
  }
}

TEST(TaobaoItem, OnlyAHeldBackPhoneDescriptionHoldsItsLink) {
  const std::pair<const char*, bool> refusals[] = {
      {"FAIL_SYS_TOKEN_EMPTY::令牌为空", false},          {"FAIL_SYS_UNAUTHORIZED_ENTRANCE::非法入口", false},
      {"FAIL_SYS_API_NOT_FOUNDED::请求API不存在", false}, {"FAIL_SYS_ILEGEL_SIGN::非法签名", false},
      {"FAIL_SYS_SESSION_EXPIRED::Session过期", false},   {"FAIL_SYS_USER_VALIDATE", true},
      {"RGV587_ERROR::SM::哎哟喂,被挤爆啦", true}};
  const struct {
    const char* shop;
    Text link, version;
  } pages[] = {{"taobao", "https://item.taobao.com/item.htm?id=520", "6.0"},
               {"taobao_today", newer_link, "7.0"}};
  for (const auto& [name, link, version] : pages)
    for (const auto& [refusal, holds] : refusals) {
      TestShop shop(name);
      shop.page("h5api.m.taobao.com/h5/mtop.taobao.detail.getdesc/" + version + "/",
                R"(mtopjsonp1({"ret":[")" + Text(refusal) + R"("],"data":{"url":"/_____tmd_____/punish"}}))");
      ItemWorld world;
      Options& options = world.wishes.options;
      options.review_pictures = options.other_pictures = options.description_pictures = false;
      const Outcome outcome = world.run(download_taobao_family_item, link);
      EXPECT_EQ(outcome.finished(), !holds) << name << refusal;
      EXPECT_EQ(outcome.failed, holds) << name << refusal;
      EXPECT_TRUE(contains(world.status_lines.back(), "手机详情"));
    }
}

TEST(TaobaoItem, DescriptionsThatOnlyTheirPageShowsComeFromTheBrowser) {
  struct Window : ItemWorld {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      const bool there = begins_with(request.address, "https://market.m.taobao.com/") &&
                         !request.profile.ready("<div id=\"root\"></div>") && request.profile.ready(page);
      return {there ? BrowserPage::End::ready : BrowserPage::End::unreachable, page, request.address, 200,
              true};
    }
    Text page;
  };
  const Text page = read_file(shops() / "taobao_today/item.taobao.com/item.htm?id=680012").value();
  for (const auto& [named, shown] : {std::pair{true, true}, {true, false}, {false, false}}) {
    TestShop shop("taobao_today");
    if (!named) shop.page(newer_link, replace(page, "pcADescUrl", "itemUrl"));
    shop.answer("itemcdn.tmall.com/desc/icoss!0680012!120", {.status = 404});
    shop.page("h5api.m.taobao.com/h5/mtop.taobao.detail.getdesc/7.0/",
              R"({"ret":["FAIL_SYS_SESSION_EXPIRED"],"data":{}})");
    Window world;
    if (shown)
      world.page =
          R"(<img src="//img.test/logo.png"><img data-src="//img.test/long.jpg" data-name="singleImage"
 src="data:image/png;base64,iVBORw0KGgo=">)";
    const Outcome outcome = world.run(download_taobao_family_item, newer_link);
    EXPECT_EQ(outcome.finished(), shown);
    EXPECT_EQ(outcome.failed, !shown);
    EXPECT_EQ(text_of(world, "春季碎花连衣裙 收腰-新款/细节图/A0.jpg") != "missing", shown);
    EXPECT_EQ(shop.requests_for("img.test/long.jpg"), shown);
    EXPECT_EQ(contains(world.status_lines.back(), "没有取到商品描述"), !shown);
  }
}

TEST(TaobaoItem, WhoSeesNoDescriptionsForSomeHoursKeepsWhatHeHas) {
  const Text link = "https://detail.tmall.com/item.htm?id=680066";
  const Text page = read_file(shops() / "tmall_today/detail.tmall.com/item.htm?id=680066").value();
  const Text limited = rewritten(
      page, {{"pcADescUrl", "itemUrl"},
             {"\"extensionInfoVO\"", "\"x\""},
             {"\"res\": {",
              "\"res\": {\"feature\": {\"pcIdentityRisk\": \"true\"}, \"leafCategory\": \"50011740\", "}});
  const char *const description = "玻璃水壶/细节图/远程详情页.html", *const package =
                                                                         "KolvaneCSV复合数据包.csv";
  for (const bool had_it : {true, false}) {
    TestShop shop("tmall_today");
    ItemWorld world;
    if (had_it) world.run(download_taobao_family_item, link);
    const Text before_limit = text_of(world, description), row = text_of(world, package);
    EXPECT_EQ(before_limit != "missing", had_it);
    shop.page(link, limited);
    EXPECT_FALSE(world.run(download_taobao_family_item, link).finished());
    EXPECT_TRUE(world.status_lines.back().ends_with("淘宝暂时不显示商品描述，请过几小时再试。"));
    EXPECT_NE(text_of(world, "玻璃水壶/主图/2.jpg"), "missing");
    EXPECT_EQ(text_of(world, description), before_limit);
    EXPECT_EQ(text_of(world, package) == row, had_it);
    EXPECT_EQ(contains(text_of(world, package), ",50011740,\"166\","), !had_it);
  }
}

TEST(TaobaoItem, DescriptionsComeFromWhereTheyStand) {
  const Text words = "<p>高 20 厘米</p>",
             in_parts = R"({"ret":["SUCCESS::调用成功"],"data":{"components":{"layout":[{"ID":"a"}],)"
                        R"("componentData":{"a":{"model":{"text":")" +
                        words + R"("}}}}}})",
             closed = R"({"ret":["FAIL_SYS_API_NOT_FOUNDED"],"data":{}})";
  const struct {
    Reply file;
    Text answer, shown;
  } cases[] = {{{.body = "var desc='" + words + "';"}, closed, words},
               {{.status = 404}, in_parts, words},
               {{.body = "var desc='';"}, in_parts, words},
               {{.body = "var desc='';"}, closed, "missing"}};
  for (const auto& [file, answer, shown] : cases) {
    TestShop shop("taobao_today");
    shop.answer("itemcdn.tmall.com/desc/icoss!0680012!120", file);
    shop.page("h5api.m.taobao.com/h5/mtop.taobao.detail.getdesc/7.0/", answer);
    ItemWorld world;
    EXPECT_TRUE(world.run(download_taobao_family_item, newer_link).finished());
    const Text page = text_of(world, "春季碎花连衣裙 收腰-新款/细节图/远程详情页.html");
    EXPECT_TRUE(page.ends_with(shown)) << page;
  }
}

TEST(TaobaoItem, AHostilePageLeavesNothingOutsideItsFolder) {
  TestShop shop("none");
  shop.page("item.taobao.com/item.htm",
            R"x(<meta charset="gbk"><title>..\..\..\evil</title><i data-itemid="..\..\7" data-sellerid="8">
<ul id="J_UlThumb"><li><img src="//img.test/x/..\..\a.jpg_50x50.jpg"><li><img src="//img.test/empty.jpg_50x50.jpg"></ul>
<ul class="tb-img"><li><a style="background:url(//img.test/b.jpg_30x30.jpg)"><span>..\..\..\evil</span></li>
<!-- begin:自定义代码 --><img src="//img.test/c/..\..\..\c.jpg"><img src="//img.test/d.jpg"><a href="<!-- end:自定义代码 -->
货号:&nbsp;..\..\..\x<)x");
  shop.answer("img.test/empty.jpg", {.body = "", .type = "image/jpeg"});
  for (const bool sorted : {true, false}) {
    ItemWorld world;
    world.wishes.options.folder_for_each_kind = sorted;
    world.wishes.store.naming.文件夹标题 = "货号";
    world.wishes.store.comments = {};
    world.wishes.options.review_pictures = false;
    const Outcome outcome =
        world.run(download_taobao_family_item, "https://item.taobao.com/item.htm?id=..%5C..%5C7");
    EXPECT_FALSE(outcome.finished());
    EXPECT_GT(outcome.failed, 0);
    for (const auto& entry : std::filesystem::recursive_directory_iterator(world.folder.path()))
      EXPECT_TRUE(entry.is_directory() || entry.file_size() > 0) << entry.path();
    std::set<std::string> tops;
    for (const std::string& file : world.files()) tops.insert(file.substr(0, file.find('/')));
    EXPECT_EQ(tops.size(), 5u);  // the item, the package with its pictures, and the batch's tables
  }
}

TEST(TaobaoItem, ALoginOrACheckIsNoItem) {
  const Text link = "https://detail.tmall.com/item.htm?id=7", login = "login.taobao.com/member/login.jhtml";
  const Text check = "<title>登录</title><img src=\"//img.test/logo.png\">";
  for (const bool elsewhere : {true, false}) {
    TestShop shop("none");
    elsewhere ? shop.redirect(link, "https://" + login) : shop.page(link, check);
    shop.page(login, check);
    ItemWorld world;
    EXPECT_FALSE(world.run(download_taobao_family_item, link).finished());
    EXPECT_EQ(world.files(), std::set<std::string>{});
  }
}

TEST(TaobaoItem, ComesOnceTheUserSignedIn) {
  struct Member : ItemWorld {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      const bool asked =
          request.profile.wants_user("<title>登录</title>") && request.profile.ready(item_page);
      return {asked ? BrowserPage::End::ready : BrowserPage::End::closed, item_page, request.address, 200,
              true};
    }
  };
  const Text
      link = "https://detail.tmall.com/item.htm?id=7",
      without_item =
          R"(<title>tmall.com天猫</title><script>window.__ICE_APP_CONTEXT__={"loaderData":{"home":{"data":)"
          R"({"ret":["FAIL_SYS_SESSION_EXPIRED::Session过期"],"data":{}}}}}</script>)";
  for (const auto& [ignore_checks, in_page] : {std::pair{false, false}, {true, false}, {false, true}}) {
    TestShop shop("none");
    shop.redirect(link, "https://login.taobao.com/member/login.jhtml");
    shop.page("login.taobao.com/member/login.jhtml", "<title>登录</title>");
    if (in_page) shop.page(link, without_item);
    Member world;
    world.wishes.store.batch.passes_over_checks = ignore_checks;
    world.run(download_taobao_family_item, link);
    EXPECT_TRUE(world.files().contains(to_path("单鞋/主图/1.jpg")))
        << "the user passes over those of reviews alone";
  }
}

TEST(TaobaoItem, ComesFromTheBrowserInPopUpMode) {
  struct Window : ItemWorld {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      const bool there = request.profile.ready(item_page) && !request.profile.ready("<title>登录</title>");
      return {there ? BrowserPage::End::ready : BrowserPage::End::closed, item_page, request.address, 200,
              true};
    }
  };
  TestShop shop("none");
  Window world;
  world.wishes.store.batch.popup_mode = true;
  const Text link = "https://detail.tmall.com/item.htm?id=7";
  world.run(download_taobao_family_item, link);
  EXPECT_TRUE(world.files().contains(to_path("单鞋/主图/1.jpg")));
  EXPECT_EQ(shop.requests_for(link), 0);
}

}  // namespace
