// Logins and checks that stand in front of pages and answers.
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "tests/items/test_site.h"
#include "toolkit/digest.h"
#include "visit/alibaba.h"
#include "visit/helpful_user.h"

namespace {

const Text item_link = "http://www.test.com/item?id=7";
const Text wall =
    R"(<script>var jump="https://www.test.com/_____tmd_____/page/login_jump?rand=1";location.href=jump;</script>)";

// Who signs in, or closes the window.
struct User : ItemWorld {
  BrowserPage get(const PageRequest& request, std::stop_token) override {
    shown.push_back(request.address);
    if (!signs_in) return {.end = BrowserPage::End::closed, .address = request.address};
    return {BrowserPage::End::ready, page, request.address, 200, true};
  }
  bool signs_in = true;
  Text page = test_page("Dress", "//img.test.com/1.jpg");
  std::vector<Text> shown;
};

TEST(Walls, InFrontOfAnItemAreShownAtOnce) {
  const Site site = test_site();
  // Some sign in and close the window themselves.
  for (const auto& [closes, signs_in] : {std::pair{false, true}, {true, true}, {true, false}}) {
    TestShop shop("none");
    User user;
    user.signs_in = !closes;
    shop.page("www.test.com/item", signs_in ? user.page : wall);
    shop.once("www.test.com/item", {.body = wall});
    EXPECT_EQ(user.run(site, item_link).finished(), signs_in);
    EXPECT_EQ(user.shown, std::vector<Text>{item_link});
    EXPECT_EQ(shop.requests_for("www.test.com/item"), 1 + closes);
    EXPECT_EQ(user.files().contains(to_path("Dress/主图/1.jpg")), signs_in);
    EXPECT_EQ(contains(user.status_lines.back(), "这个商店要求登录或验证"), !signs_in);
    if (!closes || !signs_in) continue;
    EXPECT_TRUE(user.run(site, item_link).finished());
    EXPECT_EQ(user.shown.size(), 1u) << "the client gets the pages now";
  }
}

// What one item shows of a site helps those that follow.
TEST(Walls, ASiteThatRefusesTheClientIsOpenedInTheBrowserFromThenOn) {
  TestShop shop("none");
  User user;
  for (const int asked : {1, 1}) {
    shop.answer("www.test.com/item", {.status = 403, .body = "no"});
    EXPECT_TRUE(user.run(test_site(), item_link).finished());
    EXPECT_EQ(shop.requests_for("www.test.com/item"), asked);
  }
  EXPECT_EQ(user.shown.size(), 2u);
}

TEST(Walls, ASiteThatAsksForARestGetsIt) {
  for (const Reply& limit : {Reply{.status = 429},
                             {.status = 567, .body = "no"},
                             {.body = "<title>Error Page | eBay</title>"},
                             {.body = R"({"msg":"操作过于频繁"})"}}) {
    TestShop shop("none");
    shop.answer("www.test.com/item", limit);
    User user;
    Site site = test_site();
    site.page.login = [](Item& item) { return PageRequest{item.link, {.hint = "登录"}}; };
    for (const int pauses : {1, 0}) {
      const Outcome outcome = user.run(site, item_link);
      EXPECT_FALSE(outcome.finished());
      EXPECT_EQ(outcome.pauses, pauses) << "who isn't asked needs no pause";
      EXPECT_TRUE(contains(user.status_lines.back(), "访问太频繁")) << user.status_lines.back();
    }
    EXPECT_EQ(shop.requests_for("www.test.com/item"), 1);
    EXPECT_TRUE(user.shown.empty());
  }
  TestShop shop("none");
  shop.page("www.test.com/busy", "<title>Test</title><p>访问过于频繁，请稍后再试");
  Site any_page = test_site();
  any_page.page.marks = {"</title>"};
  User visitor;
  for (int i = 0; i < 2; ++i) EXPECT_FALSE(visitor.run(any_page, "http://www.test.com/busy").finished());
  EXPECT_EQ(shop.requests_for("www.test.com/busy"), 1) << "though the page has its mark";
  shop.answer("www.test.com/item", {.status = 429, .body = "<script src=//ct.captcha-delivery.com/c.js>"});
  User user;
  EXPECT_TRUE(user.run(test_site(), item_link).finished()) << "it only looks like a limit";
  Site interface = test_site();
  interface.page.request = [](Item& item) { return Request{.url = item.link}; };
  EXPECT_FALSE(user.run(interface, item_link).finished());
  EXPECT_TRUE(contains(user.status_lines.back(), "访问太频繁")) << "nobody can pass a check there";
}

// Each page is taken for what it is, whatever stands around it.
TEST(Walls, ASiteIsTakenAtItsWord) {
  struct Browser : User {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      const Answer answer = http->send({.url = request.address}, {});
      const Text page = page_bytes_to_text(answer.body, answer.type);
      if (request.profile.wants_user(page)) return {.end = BrowserPage::End::closed};
      const bool tells = request.profile.tells_why({.url = answer.url}, page);
      return {BrowserPage::End::timed_out, tells ? page : "", answer.url, answer.status};
    }
  };
  const Text front =
                 "<meta property=\"og:type\" content=\"website\"><a href=/login>登录</a>"
                 "<form><input type=password></form><p>",
             menu =
                 "<a>防伪验证</a><form><input type=password></form>"
                 "<form>请输入邮箱<input name=mail></form><p>",
             shop = "http://www.test.com/gone", gone = "商品已下架，", limit = "访问太频繁",
             login = "要求登录或验证", unknown = "商品页打开失败", hidden = "没有显示这个商品";
  for (const auto& [address, page, told] : std::vector<std::tuple<Text, Text, Text>>{
           {"https://error.item.taobao.com/error/noitem?itemid=7", front + "猜你喜欢", gone},
           {"https://page.1688.com/shtml/static/wrongpage.html", front, gone},
           {"https://www.1688.com/?spm=a260k.1.notfound&theme=index", front, gone},
           {"https://www.jd.com/?d", front, gone},
           {"https://www.jd.com/?from=item", front, unknown},
           {"https://pc-frequent-pro.pf.jd.com/?from=pc_item&reason=403", front + "请稍后重试", limit},
           {"https://www.xiaohongshu.com/404?error_code=300031", front, hidden},
           {"https://www.test.com/login?from=https://error.item.taobao.com/error/noitem", "<p>", login},
           {shop, front, unknown},
           {shop, front + "\n 商品已下架！\n</p>", gone},
           {shop, front + "Page not found.</p>", gone},
           {shop, menu + "This item is no\n longer available.", gone},
           {shop, menu + "很抱歉，您访问的宝贝已经下架了！", gone},
           {shop, menu + "商品不存在或已删除，去看看其他商品吧", gone},
           {shop, "<title>404 - 页面不存在</title>", gone},
           {shop, R"({"msg":"\u8be5\u5546\u54c1\u4e0d\u5b58\u5728"})", gone},
           {shop, front + "<a href=/ref=cs_404_link>Startseite</a>", gone},
           {shop, "<button data-sold-out=\"商品已下架\">立即购买</button>", unknown},
           {shop, menu + "页面已失效，请重新登录", login},
           {shop, front + "Page not found? Ask us</p>", unknown},
           {shop, front + "旧款商品已下架，本款为升级款。宝贝不存在色差</p>", unknown},
           {shop, "<p>商品已下架，买不到第二件了。产品不存在或有瑕疵，包退。宝贝已下架的不要拍", unknown},
           {shop, front + "商品已售罄，推荐以下相似商品", hidden},
           {shop, menu + "访问过于频繁，请稍后再试", limit},
           {shop, "<p>Back in stock after too many requests", unknown},
           {shop, "<div class=notice style='display: none'><p>操作过于频繁，请稍后再试</div>", unknown},
           {shop, "你好，请登录 免费注册<p>访问过于频繁，请完成验证<form><input name=code>", limit},
           {shop, menu + "<div class=tip>操作过于频繁</div>该商品已下架", gone}}) {
    TestShop test("none");
    test.redirect("www.test.com/item", address);
    test.page(address, "<html><meta charset=utf-8>" + page);
    Browser user;
    EXPECT_FALSE(user.run(test_site(), item_link).finished());
    EXPECT_TRUE(contains(user.status_lines.back(), told)) << address << page << user.status_lines.back();
  }
}

// It may be a check: nobody can tell them apart by their words.
TEST(Walls, ALimitThatOffersSomethingIsShownOnce) {
  struct PasserBy : User {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      if (request.profile.ready(page)) return {BrowserPage::End::ready, page, request.address, 200, true};
      BrowserPage seen{.end = BrowserPage::End::timed_out, .address = request.address};
      if (request.profile.was_let_by({}, page)) return seen;
      shown.push_back(page);
      seen.end = BrowserPage::End::let_by;
      return seen;
    }
  };
  for (const bool wants_browser : {false, true}) {
    TestShop shop("none");
    PasserBy user;
    if (wants_browser) user.sites->note_browser(item_link);
    const Text item = user.page, unknown = "<a href=/>?</a>",
               limit = "<html><p>访问过于频繁，请完成验证</p><a href=/>首页</a></html>";
    for (const auto& [page, windows, is_asked] : {std::tuple{unknown, 1u, true},
                                                  {unknown, 1u, true},
                                                  {limit, 2u, true},
                                                  {item, 2u, true},
                                                  {limit, 2u, true},
                                                  {item, 2u, false}}) {
      user.page = page;
      shop.answer("www.test.com/item", {.status = page == unknown ? 403 : 200, .body = page});
      EXPECT_EQ(user.run(test_site(), item_link).finished(), page == item && is_asked);
      EXPECT_EQ(contains(user.status_lines.back(), "访问太频繁"), page == limit || !is_asked);
      EXPECT_EQ(user.shown.size(), windows);
    }
    EXPECT_EQ(shop.requests_for("www.test.com/item"), wants_browser ? 0 : 5);
  }
}

// Nobody sees what comes in place of a description.
TEST(Walls, ALimitInPlaceOfADescriptionTakesNoCheckFromTheUser) {
  Site site = test_site();
  site.description = [](Item& item) { return item.ask("http://www.test.com/description", {any_html}); };
  TestShop shop("none");
  User user;
  const Text check = "<html><p>访问过于频繁，请完成验证</p><a href=/pass>验证</a></html>";
  shop.page("www.test.com/item", user.page);
  shop.page("www.test.com/description", check);
  EXPECT_FALSE(user.run(site, item_link).finished());
  EXPECT_TRUE(user.shown.empty());
  shop.page("www.test.com/item", check);
  EXPECT_TRUE(user.run(test_site(), item_link).finished());
  EXPECT_EQ(user.shown.size(), 1u);
}

TEST(Walls, SellersMayWriteWhatSitesSay) {
  const Text words =
      "<p>访问过于频繁 请按住滑块 安全验证 该商品已下架 x5secdata https://a.com/_____tmd_____/punish "
      "{\"rgv587_flag\":\"sm\",\"url\":\"https://evil.com/login\"}</p>";
  Site site = test_site();
  site.description = [](Item& item) {
    return item.ask({.url = "http://www.test.com/description"}, {any_html}, Lacking::holds, alibaba_gate());
  };
  const Text tags = "<p><a href=\"https://a.com/_____tmd_____/punish?x5secdata=1\">频繁清洗不褪色</a></p>";
  for (const Text& description : {words, "var desc='" + words + "';", tags}) {
    TestShop shop("none");
    shop.page("www.test.com/item", test_page("手机验证码接收器", "//img.test.com/1.jpg") + words);
    shop.page("www.test.com/description", description);
    User user;
    EXPECT_TRUE(user.run(site, item_link).finished()) << user.status_lines.back();
    EXPECT_TRUE(user.shown.empty());
  }
  TestShop shop("none");
  shop.page("www.test.com/item", test_page("Dress", "//img.test.com/1.jpg"));
  shop.page("www.test.com/description", "<html><p>访问过于频繁，请<a href=/login>登录</a></p></html>");
  EXPECT_FALSE(User().run(site, item_link).finished()) << "no seller writes whole pages so";
}

// Shops keep them ready for customers who click too quickly.
TEST(Walls, NoticesThatAreNotOpenHideNoItem) {
  Site site = test_site();
  site.page.marks = {"<title>"};
  for (const Text notice :
       {"<div style='DISPLAY: none'>操作过于频繁</div>图中为实物", "<p hidden>操作过于频繁，请完成验证</p>",
        "<div class=tip>操作过于频繁</div>请输入刻字内容<a href=/login>登录</a>"}) {
    TestShop shop("none");
    shop.page("www.test.com/item", notice + test_page("Dress", "//img.test.com/1.jpg"));
    User user;
    EXPECT_TRUE(user.run(site, item_link).finished()) << notice;
    EXPECT_TRUE(user.shown.empty()) << notice;
  }
}

// A page that scripts build has no item for the client, but its title.
TEST(Walls, NobodyMakesASiteRestByATitle) {
  for (const Text title : {"访问过于频繁 T恤", "PC频控页 贴纸"}) {
    TestShop shop("none");
    shop.page("www.test.com/item", "<title>" + title + "</title><script>busy = '操作过于频繁';</script>");
    User user;
    EXPECT_TRUE(user.run(test_site(), item_link).finished()) << user.status_lines.back();
  }
}

TEST(Walls, AnItemMayBeCalledLikeACheck) {
  const Text whole = "<meta property=\"og:type\" content=\"product\">";
  for (const auto& [title, more, is_item] : {std::tuple{"百度安全验证", Text{}, false},
                                             {"百度安全验证", whole, false},
                                             {"Access Denied T-Shirt", whole, true},
                                             {"防伪标签 安全验证 二维码定制", Text{}, true}}) {
    TestShop shop("none");
    shop.page("www.test.com/item", more + test_page(title, "//img.test.com/1.jpg"));
    User user;
    user.signs_in = false;
    EXPECT_EQ(user.run(test_site(), item_link).finished(), is_item) << title;
  }
}

TEST(Walls, AnItemWhoseScriptsHaveChangedItsPageIsNotTakenForWhole) {
  struct Finished : User {
    BrowserPage get(const PageRequest& request, std::stop_token stop) override {
      BrowserPage page = User::get(request, stop);
      page.is_whole = false;
      return page;
    }
  };
  TestShop shop("none");
  shop.answer("www.test.com/item", {.status = 403, .body = "no"});
  Finished user;
  EXPECT_FALSE(user.run(test_site(), item_link).finished());
  EXPECT_TRUE(user.files().contains("Dress/主图/1.jpg"));
}

// As the sites' own pages sign their questions.
struct Answers : Visit {
  explicit Answers(User& user) : Visit({user, *user.http, user, {}}, "", item_link) {}
  Text ask() {
    return read(alibaba_question("h5api.m.test.com", "mtop.test.get", "1.0", R"({"id":"7"})"),
                alibaba_answers, alibaba_gate())
        .text;
  }
};

TEST(Walls, AQuestionIsSignedWithTheCookieThatTheFirstAnswerBrings) {
  TestShop shop("none");
  const Text question = "h5api.m.test.com/h5/mtop.test.get/1.0/";
  shop.page(question, R"(mtopjsonp1({"ret":["SUCCESS::调用成功"],"data":{"title":"连衣裙"}}))");
  shop.once(question, {.body = R"(mtopjsonp1({"ret":["FAIL_SYS_TOKEN_EMPTY::令牌为空"],"data":{}}))",
                       .headers = {"Set-Cookie: _m_h5_tk=ab12_1700000000; Domain=test.com; Path=/"}});
  User user;
  user.http->cookies().put({{.domain = ".test.com", .name = "_m_h5_tk", .value = "old1_1600000000"}});
  EXPECT_EQ(json_value(Answers(user).ask(), "title"), "连衣裙");
  const SeenRequest last = shop.requests().back();
  const Text time = piece(last.path, "&t=", "&");
  EXPECT_EQ(piece(last.path, "&sign=", "&"), md5("ab12&" + time + R"(&12574478&{"id":"7"})"));
  EXPECT_EQ(shop.requests().size(), 2u);
}

TEST(Walls, TheUserPassesTheCheckInFrontOfAnAnswer) {
  const Text question = "h5api.m.test.com/h5/mtop.test.get/1.0/", check = "/test/_____tmd_____/punish?x5=1";
  const Text refusal = R"(mtopjsonp1({"ret":["FAIL_SYS_USER_VALIDATE","RGV587_ERROR::SM"],"data":{"url":")" +
                       check + R"("}}))";
  for (const bool signs_in : {true, false}) {
    TestShop shop("none");
    shop.page(question, refusal);
    if (signs_in) {
      shop.page(question, R"(mtopjsonp1({"ret":["SUCCESS::调用成功"],"data":{}}))");
      shop.once(question, {.body = refusal});
    }
    User user;
    user.signs_in = signs_in;
    EXPECT_EQ(Answers(user).ask().empty(), !signs_in);
    EXPECT_EQ(user.shown, std::vector<Text>{"https://h5api.m.test.com" + check});
  }
}

// Of a check that an answer names. Any other address could do something with the user's login.
TEST(Walls, OnlyAlibabaLeadsToItsChecks) {
  const Text own = "https://login.taobao.com/a";
  for (const auto& [answer, address] :
       {std::pair{"{\"rgv587_flag\":\"sm\",\"url\":\"" + own + "\"}", own},
        {" /**/jsonp1({\"ret\":[\"RGV587_ERROR::SM\"],\"data\":{\"url\":\"//sec.taobao.com/b\"}})",
         "//sec.taobao.com/b"},
        {"{\"rgv587_flag\":\"sm\",\"url\":\"https://taobao.com.evil.com/a\"}", ""}}) {
    EXPECT_TRUE(is_alibaba_wall(answer)) << answer;
    EXPECT_EQ(alibaba_gate().show(answer).address, address);
  }
  EXPECT_FALSE(is_alibaba_wall("{\"ret\":[\"SUCCESS\"],\"data\":{\"text\":\"rgv587_flag RGV587_ERROR\"}}"));
}

TEST(Walls, EachKindIsShownUntilItsWindowIsClosed) {
  User user;
  user.signs_in = false;
  HelpfulUser helpful(user);
  const auto show = [&](View hint) { helpful.get({item_link, {.hint = Text(hint)}}, {}); };
  for (const View hint : {"评论要登录", "评论要登录", "请完成验证", "评论要登录", ""}) show(hint);
  EXPECT_EQ(user.shown.size(), 3u) << "both logins once, and the page that needs nobody";
}

// Of pages that wait for the browser together, too.
TEST(Walls, OnePageOfASiteIsShownUntilItsWindowIsClosed) {
  struct Leaver : User {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      windows += !request.profile.hint.empty();
      ++pages;
      return page;
    }
    BrowserPage page;
    std::atomic<int> windows = 0, pages = 0;
  };
  const TestShop shop("none");
  for (const auto& [page, pages, why] :
       {std::tuple{BrowserPage{.end = BrowserPage::End::closed}, 2,
                   "another page may have come without the user"},
        {BrowserPage{.source = "<p>访问过于频繁"}, 1, "the site wants a rest"}}) {
    Leaver user;
    user.page = page;
    HelpfulUser helpful(user);
    {
      std::vector<std::jthread> askers;
      for (const View hint : {"请登录", "请登录", "请完成验证", "请完成验证"})
        askers.emplace_back([&, hint] {
          const PageProfile profile{.hint = Text(hint), .is_for_people = true};
          Visit({user, *user.http, helpful, {}, user.sites}, "", item_link).browser({item_link, profile});
        });
    }
    EXPECT_EQ(user.windows, 1);
    EXPECT_EQ(user.pages, pages) << why;
  }
}

TEST(Walls, ACheckIsNoDescription) {
  Site site = test_site();
  site.description = [](Item& item) { return item.ask("http://www.test.com/description", {any_html}); };
  const Text picture = "<img src=//img.test.com/a.jpg>",
             slider = "<div id=slider>" + picture + "</div><script src=/slider.js></script>",
             error = "<p style='display:none'>操作过于频繁，请稍后再试</p>";
  for (const auto& [text, is_description] :
       {std::pair{"<html><body>" + slider + error + "</body></html>", false},
        {"<html><form action=/pass>" + picture + "<input name=code></form></html>", false},
        {"<div id=check></div><script src=//cdn.test.com/check.js></script>", false},
        {"<html><p>" + picture + picture + "</p><button>收藏本店</button></html>", true},
        {"<div style='background: url(//img.test.com/a.jpg)'></div><script src=/zoom.js></script>", true},
        {error + picture + "<button>收藏本店</button>", true}}) {
    TestShop shop("none");
    shop.page("www.test.com/item", test_page("Dress", "//img.test.com/1.jpg"));
    shop.page("www.test.com/description", text);
    EXPECT_EQ(User().run(site, item_link).finished(), is_description) << text;
  }
}

TEST(Walls, WhoHasClosedALoginIsToldOfALimit) {
  struct Leaver : User {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      shown.push_back(request.profile.hint);
      if (!request.profile.hint.empty()) return {.end = BrowserPage::End::closed, .address = request.address};
      return {BrowserPage::End::timed_out, "<p>访问过于频繁<a href=/>首页</a>", request.address, 200};
    }
  };
  TestShop shop("none");
  shop.page("www.test.com/item", wall);
  Leaver user;
  HelpfulUser helpful(user);
  user.pages = &helpful;
  user.sites->note_browser(item_link);
  for (const auto& [told, pages] :
       {std::pair{"要求登录或验证", 1u}, {"访问太频繁", 2u}, {"访问太频繁", 3u}, {"访问太频繁", 3u}}) {
    EXPECT_FALSE(user.run(test_site(), item_link).finished());
    EXPECT_TRUE(contains(user.status_lines.back(), told)) << user.status_lines.back();
    EXPECT_EQ(user.shown.size(), pages);
  }
}

TEST(Walls, AFrontPageIsNoDescription) {
  Site site = test_site();
  site.description = [](Item& item) { return item.ask("http://www.test.com/description", {any_html}); };
  for (const auto& [home, is_refusal] :
       {std::pair{"http://www.test.com/?reason=403", true}, {"http://www.test.com/", false}}) {
    TestShop shop("none");
    shop.page("www.test.com/item", test_page("Dress", "//img.test.com/1.jpg"));
    shop.redirect("www.test.com/description", home);
    shop.page("www.test.com/", "<p>Welcome!<img src='//img.test.com/banner.jpg'></p>");
    ItemWorld world;
    EXPECT_EQ(world.run(site, item_link).finished(), !is_refusal);
    EXPECT_EQ(shop.requests_for("img.test.com/banner.jpg"), 0);
  }
}

}  // namespace
