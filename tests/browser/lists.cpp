// Lists of links and albums whose sites let in only who has passed their check.
#include <algorithm>

#include "collect/routes.h"
#include "tests/browser/user.h"
#include "tests/collect/world.h"
#include "tests/support/album_sites.h"
#include "tests/support/album_world.h"

namespace {

// A hidden page has one minute here, which the tests below also use as a measure of what counts as
// soon.
constexpr PageVisit::Limits quick{.hidden = std::chrono::minutes(1), .step = std::chrono::milliseconds(250)};

// One for each way in which the engines ask for pages.
struct Guarded {
  // Becomes part of the test's name, where GoogleTest takes only letters, digits and underscores.
  // For albums it is also the key of the site in album_sites.
  std::string name;
  Text wish;                // an address or keyword
  // Written as host and path without the query, because that is what the guard compares.
  std::vector<Text> pages;  // The check stands in front of them.
  int count;                // of the links or files behind it
};
// GoogleTest finds this by its name and argument, and prints the name instead of the raw bytes of
// the struct.
void PrintTo(const Guarded& list, std::ostream* out) {
  *out << list.name;
}

// Puts a check in front of the pages of the current parameter and takes it away afterwards, since
// the shop is shared by the whole program.
class BehindACheck : public testing::TestWithParam<Guarded> {
 protected:
  void SetUp() override {
    // The click leaves a cookie and loads the same address again, which the guard then lets
    // through. This works only if the browser's cookies reach the requests that follow.
    const Text pass = "document.cookie = 'passed=1;path=/'; location.reload()";
    const Reply check{.status = 403,
                      .body = "<button autofocus onclick=\"" + pass + "\">I am here</button>",
                      .type = "text/html"};
    // Copies what it needs, because the guard is called long after this method has returned.
    shop().set_guard([=](const SeenRequest& request) {
      const Text page = request.host + before(request.path, "?");
      const bool is_guarded = std::ranges::count(GetParam().pages, page) > 0;
      const bool has_passed = contains(request.header("Cookie"), "passed=1");
      return is_guarded && !has_passed ? std::optional(check) : std::nullopt;
    });
  }
  void TearDown() override { shop().set_guard({}); }
};

// What the window says in the end.
Text collect_before_user(const Search& search, bool user_is_asked, PageVisit::Limits limits = quick) {
  // Folder and world come before the browser, so they are still there when it is destroyed: it
  // uses the one's path and the other's cookies.
  const TemporaryFolder folder;
  LinkWorld world;
  PageService browser(world.http->cookies(), {.folder = folder / "browser", .limits = limits});
  world.user = [&](const PageRequest& request) { return browser.get(request, {}); };
  // Checks at the same time whether somebody had to act. A list that came without the user, where
  // one was expected, fails here.
  EXPECT_EQ(work_before_user(browser, [&] { collect_links(world.run(), {search}, ""); }), user_is_asked);
  return world.last_status;
}

struct Lists : BehindACheck {};
TEST_P(Lists, ComeWholeOnceTheUserHasPassed) {
  // An address that is no list of its own has no route, and is then taken as a shop.
  const Target page = list_at(GetParam().wish), list = page.route ? page : shop_at(GetParam().wish);
  EXPECT_EQ(collect_before_user({list.route, {.address = list.address, .last_page = 1}}, true),
            "共获得 " + std::to_string(GetParam().count) + " 个宝贝链接！");
}
INSTANTIATE_TEST_SUITE_P(
    Of, Lists,
    testing::Values(
        Guarded{"itself",
                "https://www.dhgate.com/wholesale/search.do?searchkey=summer+dress",
                {"www.dhgate.com/wholesale/search.do"},
                2},
        Guarded{
            "behind_the_shop", "https://www.aliexpress.com/store/100", {"www.aliexpress.com/store/100"}, 2},
        Guarded{"in_the_browser", "https://s.taobao.com/search?q=茶杯", {"s.taobao.com/search"}, 2}),
    [](const auto& info) { return info.param.name; });

// Its check may forget which page it guards. Whole pages hold its scripts, too.
TEST(ListsOfAliExpress, GoOnThoughTheCheckLeadsToTheFrontPage) {
  const Text list = "shoprenderview.aliexpress.com/async/execute?page=2",
             script = "<script>__baxia__ = {}</script>";
  // The front page carries the same script as a check. Whoever took that script for a check would
  // go on waiting after the user has passed.
  shop().page("www.aliexpress.com/", "<meta property=\"og:type\"><title>AliExpress</title>" + script);
  // The second page of the list is refused twice, first in a form for scripts, then with a page to
  // click on. The click leads to the front page, so the list must be asked for again from there.
  shop().once(list, {.body = R"(cb({"code":601,"data":{"punishPath":"/punish"}}))"});
  shop().once(list, {.body = "<a autofocus href=https://www.aliexpress.com/>Slide</a>", .type = "text/html"});
  const Target store = shop_at("https://www.aliexpress.com/store/100");
  EXPECT_EQ(collect_before_user({store.route, {.address = store.address}}, true), "共获得 3 个宝贝链接！");
}

void expect_limit(Reply limit, View more, bool user_is_asked) {
  PageVisit::Limits limits = quick;
  // A page in unknown words would otherwise be left open for longer than these tests want to wait.
  limits.unknown = std::chrono::seconds(1);
  // The addition can turn a plain refusal into a page with something to click on, which decides
  // whether the user is asked.
  limit.body += more;
  limit.type = "text/html";
  shop().answer("category.vip.com/suggest.php", limit);
  const Text said = collect_before_user({&search_vip_keyword, {.keyword = "茶"}}, user_is_asked, limits);
  EXPECT_TRUE(contains(said, "访问太频繁")) << said;
}

const Reply says_too_often{.body = "<meta charset=utf-8><h1>访问过于频繁，请稍后再试</h1>"};

TEST(Searches, EndSoonWhereTheSiteIsAskedTooOften) {
  for (const Reply& limit : {Reply{.status = 429, .body = "<p>Slow down"}, says_too_often}) {
    const auto begin = std::chrono::steady_clock::now();
    expect_limit(limit, "", false);
    // Must lie below the minute that a hidden page has, or a search that merely ran out of time
    // would pass.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(50));
  }
}

// It may be a check.
TEST(Searches, ShowALimitThatOffersSomething) {
  expect_limit(says_too_often, "<a href=/>首页</a>", true);
}

TEST(Searches, AskOnceMoreWhereTheSiteIsBusy) {
  const Text search = "category.vip.com/suggest.php";
  // The busy answer comes once and the good one after it, so a second try is enough and no window
  // may appear.
  for (const int status : {429, 503}) {
    shop().page(search, "<a href=\"//detail.vip.com/detail-77-5200.html\">Tea</a>");
    shop().once(search, {.status = status, .body = "<p>Busy", .type = "text/html"});
    EXPECT_EQ(collect_before_user({&search_vip_keyword, {.keyword = "茶", .last_page = 1}}, false),
              "共获得 1 个宝贝链接！");
  }
}

TEST(Searches, ShowACheckThatComesWithTheStatusOfALimit) {
  const Text search = "category.vip.com/suggest.php";
  // Only the address with the query gives the list. The plain one keeps answering 429, so the way
  // there leads through the link in the check.
  shop().page(search + "?passed=1", "<a href=\"//detail.vip.com/detail-77-5200.html\">Tea</a>");
  // The first text speaks of too many visits as well as of a check, the second of a check alone.
  // Neither may be taken for a mere limit.
  for (const Text words : {"访问过于频繁，请完成验证后继续", "确认您是真人"}) {
    const Text check =
        "<meta charset=utf-8><title>提示</title><p>" + words + "</p><a autofocus href=?passed=1>验证</a>";
    shop().answer(search, {.status = 429, .body = check, .type = "text/html"});
    EXPECT_EQ(collect_before_user({&search_vip_keyword, {.keyword = "茶", .last_page = 1}}, true),
              "共获得 1 个宝贝链接！");
  }
}

struct Albums : BehindACheck {};
TEST_P(Albums, ComeWholeOnceTheUserHasPassed) {
  AlbumWorld world;
  PageService browser(world.http->cookies(), {.folder = world.folder / "browser", .limits = quick});
  // The world only borrows the browser, which is declared later and so is destroyed first.
  world.pages = &browser;
  // Fills both options with the same wish, as one site reads an address and another a keyword.
  world.order.options = {{"address", GetParam().wish}, {"keyword", GetParam().wish}};
  const AlbumSite& site = *album_sites.at(GetParam().name);
  Outcome outcome;
  EXPECT_TRUE(work_before_user(browser, [&] {
    // Sites with a list need it read before the download, and both steps may meet the check.
    if (site.list) world.list(site);
    outcome = world.run(site, AlbumWork::download);
  }));
  // An outcome that asks for another try would mean that the work stopped at the check.
  EXPECT_FALSE(outcome.try_again) << world.status_lines.back();
  EXPECT_EQ(outcome.new_files, GetParam().count);
}
INSTANTIATE_TEST_SUITE_P(
    Of, Albums,
    testing::Values(
        Guarded{"yupoo", "anna.x.yupoo.com", {"anna.x.yupoo.com/albums", "anna.x.yupoo.com/albums/101"}, 6},
        Guarded{"search", "风景", {"www.58pic.com/newpic/3001.html", "www.58pic.com/newpic/3002.html"}, 5},
        Guarded{"uootu", "www.uootu.com/3377", {"www.uootu.com/3377/1"}, 4}),
    [](const auto& info) { return info.param.name; });

}  // namespace
