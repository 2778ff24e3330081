// Front pages of shops, as a browser without scripts shows them.
#include <gtest/gtest.h>

#include "tests/support/item_world.h"
#include "tests/support/plain_browser.h"
#include "tests/support/test_shop.h"

namespace {

constexpr View link = "https://shop360.taobao.com/";
// The shop's folder is named after this title without the site's name at its end: 首页-青窑旗舰店.
const Text head = "<meta charset=utf-8><title>首页-青窑旗舰店-淘宝网</title>";

// The src is a placeholder. The picture's address waits in data-ks-lazyload with a size behind it,
// so tea has to lead to a request for imgextra/tea.jpg.
Text picture(View name) {
  return "<img src=\"//img.alicdn.com/tps/s.gif\" data-ks-lazyload=\"//img.alicdn.com/imgextra/" +
         Text(name) + ".jpg_790x790.jpg\">";
}

// Takes the place of the browser: get() loads pages through the test's own http and runs no
// scripts.
struct Seller : ItemWorld {
  Seller() { wishes.store.records = {}; }
  // Runs before each page is loaded, so a test can change the wishes while a fetch is under way.
  std::function<void()> on_page = [] {};
  BrowserPage get(const PageRequest& request, std::stop_token stop) override {
    on_page();
    return plain_page(*http, request, std::move(stop));
  }
  // The link tells each time anew where he found the shop.
  Outcome fetch() {
    // The number of status lines so far is the changing part. What an earlier fetch saved has to
    // be found again all the same.
    const Job job = job_for(Text(link) + "?spm=" + std::to_string(status_lines.size()), false);
    return run(job.worker, job.link);
  }
};

TEST(ShopFront, IsNoOtherPageThatShowsPictures) {
  const Text others = picture("a") + picture("b"), login = "login.taobao.com/member/login.jhtml";
  // With an empty leads_to the shop's own address gives the reply; otherwise it redirects there.
  // All cases but the fourth show two posters, enough for a shop front, so the status, the
  // password field, the login frame or the final address has to rule them out. The fourth has one
  // poster and an icon.
  const struct {
    Text leads_to;
    Reply reply;
  } cases[] = {
      {"", {.status = 404, .body = head + others, .type = "text/html"}},
      {"", {.body = head + others + "<input type=password>", .type = "text/html"}},
      {"", {.body = head + others + "<iframe src=//" + login + "></iframe>", .type = "text/html"}},
      {"", {.body = head + picture("logo") + "<img src=//img.alicdn.com/tfs/app.png>", .type = "text/html"}},
      {"www.taobao.com/", {.body = head + others, .type = "text/html"}},
      {"guang.taobao.com/street/", {.body = head + others, .type = "text/html"}},
      {"store.taobao.com/shop/noshop.htm", {.body = head + others, .type = "text/html"}},
  };
  for (const auto& [leads_to, reply] : cases) {
    TestShop shop("none");
    if (!leads_to.empty()) shop.redirect(link, "https://" + leads_to);
    shop.answer(leads_to.empty() ? Text(link) : leads_to, reply);
    Seller seller;
    EXPECT_FALSE(seller.fetch().finished()) << leads_to << reply.body;
    EXPECT_EQ(seller.files(), std::set<std::string>{});
    EXPECT_FALSE(contains(seller.status_lines.back(), "商品")) << seller.status_lines.back();
  }
}

TEST(ShopFront, WantsTheTickForOtherPictures) {
  TestShop shop("none");
  shop.page(link, head + picture("a") + picture("b"));
  for (const bool from_the_start : {true, false}) {
    Seller seller;
    seller.wishes.options.other_pictures = !from_the_start;
    // In the second pass the option is on at the start and goes off when the page is asked for, so
    // there are requests, where the first pass makes none.
    seller.on_page = [&] { seller.wishes.options.other_pictures = false; };
    EXPECT_FALSE(seller.fetch().finished());
    EXPECT_TRUE(contains(seller.status_lines.back(), "下载其他图")) << seller.status_lines.back();
    EXPECT_EQ(shop.requests().empty(), from_the_start);
  }
}

// He isn't shown it again.
TEST(ShopFront, MayStandBehindALoginThatTheUserHasClosedBefore) {
  struct : ItemWorld {
    BrowserPage get(const PageRequest&, std::stop_token) override {
      // The status 200 says nothing of the login; only the address does.
      return {.end = BrowserPage::End::unreachable, .address = "https://login.taobao.com/", .status = 200};
    }
  } seller;
  EXPECT_FALSE(seller.run(job_for(link, false).worker, link).finished());
  EXPECT_TRUE(contains(seller.status_lines.back(), "要求登录")) << seller.status_lines.back();
}

TEST(ShopFront, BringsOnlyNewPostersTheNextTime) {
  TestShop shop("none");
  Seller seller;
  const auto fetch = [&](const Text& page) {
    shop.page(link, head + page);
    return seller.fetch().new_files;
  };
  EXPECT_EQ(fetch(picture("logo") + picture("spring") + picture("tea")), 3);
  EXPECT_EQ(fetch(picture("logo") + picture("spring") + picture("tea")), 0);
  // autumn takes the second place from spring. S2.jpg stays with spring in it, so the new poster
  // is saved as S2_2.jpg, and tea isn't fetched again.
  EXPECT_EQ(fetch(picture("logo") + picture("autumn") + picture("tea")), 1);
  EXPECT_EQ(shop.requests_for("img.alicdn.com/imgextra/tea.jpg"), 1);
  const std::string folder = "首页-青窑旗舰店/其他图片/";
  EXPECT_EQ(seller.files(), (std::set<std::string>{folder + "S1.jpg", folder + "S2.jpg", folder + "S2_2.jpg",
                                                   folder + "S3.jpg"}));
  // The site wants no browser for its items.
  EXPECT_FALSE(seller.sites->wants_browser(link));
}

// Sites refuse programs the areas that the browser has shown. Only one that it shows empty holds the link.
TEST(ShopFront, WantsTheAnswersOfItsEmptyAreas) {
  const Text login = "<form action=/in><img src=//img.alicdn.com/imgextra/login.jpg><input type=password>";
  // logo and spring make 2 posters; tea, from the page or from the answer, makes 3. A login page
  // as answer holds the link only where the area shows neither picture nor text, and its login.jpg
  // never counts as a poster.
  const struct {
    Text area, answer;
    int posters;
    bool is_whole;
  } cases[] = {
      {"", "callbackGetMods71({\"71\":\"<img src=\\\"//img.alicdn.com/imgextra/tea.jpg\\\">\"})", 3, true},
      {"", "callbackGetMods71({\"71\":\"\"})", 2, true},
      {"", "", 2, true},  // The site no longer has it.
      {"<div class=skin> <s></s></div>", login, 2, false},
      {picture("tea"), login, 3, true},
      {"<p>全场包邮", login, 2, true},
  };
  for (const auto& [area, answer, posters, is_whole] : cases) {
    TestShop shop("none");
    shop.page(link, head + picture("logo") + picture("spring") +
                        "<div data-widgetid=\"71\" data-title=\"自定义内容区\">" + area + "</div>");
    if (!answer.empty()) shop.page("shop360.taobao.com/widgetAsync.htm", answer);
    Seller seller;
    const Outcome outcome = seller.fetch();
    EXPECT_EQ(outcome.new_files, posters) << area << answer;
    EXPECT_EQ(outcome.finished(), is_whole) << area << answer;
    // Areas that already show something are asked for too, and a refusal isn't followed by a
    // second try.
    EXPECT_EQ(shop.requests_for("shop360.taobao.com/widgetAsync.htm"), 1) << area << answer;
  }
}

TEST(ShopFront, HoldsItsLinkWhileAPosterIsMissing) {
  TestShop shop("none");
  shop.page(link, head + picture("logo") + picture("spring"));
  // A 503 keeps the fetch unfinished, and the poster is reported by its place on the page, the
  // second, not by its file name.
  shop.answer("img.alicdn.com/imgextra/spring.jpg", {.status = 503});
  Seller seller;
  const Outcome outcome = seller.fetch();
  EXPECT_FALSE(outcome.finished());
  EXPECT_EQ(outcome.missing, std::vector<Text>{"其他图片第2张"});
}

}  // namespace
