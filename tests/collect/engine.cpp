/*
 * Runs the collecting of links, the reading of a shop's categories and the check of whole lists
 * against shops that answer from prepared pages. A test sets up a `TestShop`, changes single
 * answers (`once` for one request, `page`, `answer` and `redirect` for good) and makes a
 * `LinkWorld`, whose `user` function plays the person before the browser window. Typed addresses
 * become a `Target` and then a `Search`; `collect_links` works through the searches and leaves
 * links, status line and pauses in the world, where the test reads them. Changed answers must be
 * in place before that call.
 */
#include "collect/engine.h"

#include <gtest/gtest.h>

#include "collect/categories.h"
#include "collect/link_check.h"
#include "collect/routes.h"
#include "tests/collect/world.h"

namespace {

Search search_at(const Target& target) {
  return {target.route, {.address = target.address}};
}

TEST(Addresses, LeadToTheirSite) {
  // Different spellings of a shop have to meet in one address. A shop number in the query wins
  // over the user's number, so shop_id=5&user_id=7 leads to the host shop5, while user_id=7 alone
  // leads to view_shop.htm with user_number_id=7. A host that already names the shop wins over
  // both. Items and unknown sites give an empty address and no route.
  const struct {
    View typed, address;
    const CrawlRoute* route;
  } shops[] = {
      {"https://shop1.taobao.com/search.htm?q=1", "http://shop1.taobao.com", &crawl_shop_by_seller_id},
      {"itemhouse.tmall.com", "http://itemhouse.tmall.com", &crawl_shop_by_seller_id},
      {"https://store.taobao.com/category.htm?spm=a1.b2&appUid=RAzN8HWK&topIds=680012#x",
       "http://store.taobao.com/category.htm?appUid=RAzN8HWK", &crawl_shop_by_seller_id},
      {"https://shop5.m.taobao.com/?ut_sk=1.a", "http://shop5.taobao.com", &crawl_shop_by_seller_id},
      {"https://shop.m.taobao.com/shop/shop_index.htm?shop_id=5&user_id=7", "http://shop5.taobao.com",
       &crawl_shop_by_seller_id},
      {"https://shop.m.taobao.com/shop/shop_index.htm?spm=a1.b2&shopId=5&user_id=7",
       "http://shop5.taobao.com", &crawl_shop_by_seller_id},
      {"shop.m.taobao.com/shop/shop_index.htm?ut_sk=1.a&user_id=7#top",
       "http://store.taobao.com/shop/view_shop.htm?user_number_id=7", &crawl_shop_by_seller_id},
      {"https://store.taobao.com/shop/view_shop.htm?spm=a1.b2&user_number_id=7",
       "http://store.taobao.com/shop/view_shop.htm?user_number_id=7", &crawl_shop_by_seller_id},
      {"https://shop5.taobao.com/shop/view_shop.htm?user_number_id=7", "http://shop5.taobao.com",
       &crawl_shop_by_seller_id},
      {"https://tea.m.taobao.com/?shopId=5&user_id=7", "http://tea.taobao.com", &crawl_shop_by_seller_id},
      {"https://tea.m.tmall.com/?shop_id=5", "http://tea.tmall.com", &crawl_shop_by_seller_id},
      {"https://shop.m.tmall.com/?shop_id=5", "http://shop5.taobao.com", &crawl_shop_by_seller_id},
      {"https://store.tmall.com/shop/view_shop.htm?user_number_id=7",
       "http://store.taobao.com/shop/view_shop.htm?user_number_id=7", &crawl_shop_by_seller_id},
      {"http://mall.jd.com/index-12.html?from=pc", "http://mall.jd.com/index-12.html",
       &collect_jd_shop_links},
      {"https://shop.m.jd.com/?from=app&shopId=12", "http://mall.jd.com/index-12.html",
       &collect_jd_shop_links},
      {"https://tents.jd.com/?shopId=12", "http://tents.jd.com", &collect_jd_shop_links},
      {"https://ru.aliexpress.com/store/7.html?x=1", "http://www.aliexpress.com/store/7",
       &collect_aliexpress_store_links},
      {"https://www.aliexpress.com/store/1102/pages/all-items.html#top",
       "http://www.aliexpress.com/store/1102", &collect_aliexpress_store_links},
      {"//shop1.1688.com/page/offerlist.htm?from=www.taobao.com", "http://shop1.1688.com", &crawl_1688_shop},
      {"https://winport.m.1688.com/page/index.html?spm=a2&memberId=b2b-22&x=1",
       "http://winport.m.1688.com/page/index.html?memberId=b2b-22", &crawl_1688_shop},
      {"m.1688.com/winport/b2b-22.html", "http://winport.m.1688.com/page/index.html?memberId=b2b-22",
       &crawl_1688_shop},
      {"https://shop1.1688.com/page/index.html?memberId=b2b-22", "http://shop1.1688.com", &crawl_1688_shop},
      {"https://item.taobao.com/item.htm?id=5", "", nullptr},
      {"https://detail.1688.com/offer/610.html", "", nullptr},
      {"https://www.example.com", "", nullptr},
  };
  for (const auto& shop : shops) {
    const Target target = shop_at(shop.typed);
    EXPECT_EQ(target.address, shop.address);
    EXPECT_EQ(target.route, shop.route) << shop.typed;
    // Except for AliExpress stores, the address for reading categories is the same as the one for
    // collecting. This includes the last rows, where both are empty because the address belongs to
    // no shop.
    if (shop.route != &collect_aliexpress_store_links) {
      EXPECT_EQ(category_shop_at(shop.typed), shop.address);
    }
  }
  // Only `keyword` is percent-encoded, in UTF-8; `wq` stays as it was typed.
  EXPECT_EQ(list_at("search.jd.com/Search?keyword=T恤&wq=T恤").address,
            "http://search.jd.com/Search?keyword=T%E6%81%A4&wq=T恤");
  // This site gets its words in GBK: 女包 becomes C5 AE B0 FC, two bytes for each character.
  EXPECT_EQ(list_at("s.1688.com/selloffer/offer_search.htm?keywords=女包").address,
            "http://s.1688.com/selloffer/offer_search.htm?keywords=%C5%AE%B0%FC");
  EXPECT_EQ(page_in_address("http://s.com/a?x=1#pageNum=7"), 7);
  // JD's address counts two steps for each page that the collector counts. The number plus one is
  // halved and rounded down: 5 becomes 3, and 2 becomes 1.
  EXPECT_EQ(page_in_address("https://search.jd.com/Search?keyword=a&page=5"), 3);
  EXPECT_EQ(page_in_address("https://search.jd.com/Search?keyword=a&page=2"), 1);
  EXPECT_EQ(page_in_address("https://s.taobao.com/search?page=4&q=a&tab=all"), 4);
  EXPECT_EQ(page_in_address("http://s.com/a?page=5"), 0);
  // The setting gives the login's host for this kind of shop. The shop's address goes along
  // percent-encoded, or its own ? and = would be taken for parts of the login's query.
  EXPECT_EQ(login_page({{"tmall.login", "login.example.com"}}, "http://a.tmall.com/?b=1"),
            "https://login.example.com/?redirectURL=http%3A%2F%2Fa.tmall.com%2F%3Fb%3D1");
}

// The refusal as an interface writes it. It names the address to show in `url` and has escaped
// quotes in `tip`, which mustn't upset the reading.
constexpr const char* check =
    R"({"rgv587_flag":"sm","url":"https://sec.taobao.com/query.htm?action=1","tip":"\"慢点\""})";

TEST(Collecting, GoesOnBehindACheck) {
  TestShop shop("taobao");
  // The check comes once, so page 2 gives its items as soon as it is asked for again.
  shop.once("shop100.taobao.com/i/asynSearch.htm?pageNo=2", {.body = check});
  LinkWorld world;
  std::vector<Text> shown;
  world.user = [&](const PageRequest& request) {
    shown.push_back(request.address);
    // The request's profile tells when the user is needed and when the page is ready. While the
    // container of the captcha is there he is needed, and the page isn't ready even if a part of
    // the shop (J_TWidget) stands beside it.
    EXPECT_TRUE(request.profile.wants_user("<div id=J_CodeContainer></div>"));
    EXPECT_FALSE(request.profile.ready("<div id=J_CodeContainer></div><i class=J_TWidget></i>"));
    // Three ways in which a passed check may look: a part of the shop's page, a script of it, or
    // the interface's own answer with items.
    for (View passed : {"<i class=J_TWidget></i>", "<script>SecurityMatrix.init()</script>",
                        "jsonp_1({\"items\":[{\"item_id\":5}]})"})
      EXPECT_TRUE(request.profile.ready(passed)) << passed;
    EXPECT_FALSE(request.profile.ready("<title>X5</title><script>SecurityMatrix.init()</script>"));
    // No source is handed back, so the items can't come from the window: the engine has to ask for
    // page 2 again itself.
    return BrowserPage{.end = BrowserPage::End::ready};
  };
  collect_links(world.run(), {search_at(shop_at("shop100.taobao.com"))}, "");
  EXPECT_EQ(shown, std::vector<Text>{"https://sec.taobao.com/query.htm?action=1"});
  EXPECT_EQ(lines(world.list).size(), 4);
  EXPECT_EQ(world.last_status, "共获得 4 个宝贝链接！");
}

TEST(Collecting, GoesOnBehindTheCheckOfAliExpress) {
  const Text page = "shoprenderview.aliexpress.com/async/execute?page=2";
  const Text check =
      "https://shoprenderview.aliexpress.com:443/async/execute/_____tmd_____/punish?x5secdata=1";
  // The first refusal names only a path, so the window opens the refused page itself, recognised
  // by "&page=2&". The second names a full address, which is shown as it is, port included.
  const struct {
    Text refusal, shown;
  } cases[] = {
      {R"(cb({"code":601,"data":{"punishPath":"/punish?x5secdata=1"}}))", "&page=2&"},
      {R"({"ret":["FAIL_SYS_USER_VALIDATE","RGV587_ERROR::SM"],"data":{"url":")" + check + R"("}})", check}};
  for (const auto& [refusal, shown] : cases) {
    TestShop shop("aliexpress");
    shop.once(page, {.body = refusal});
    LinkWorld world;
    std::vector<Text> addresses;
    world.user = [&](const PageRequest& request) {
      addresses.push_back(request.address);
      EXPECT_TRUE(
          request.profile.wants_user("<title>Captcha Interception</title><div id=nc data-nc-lang=en></div>"));
      return BrowserPage{.end = BrowserPage::End::ready};
    };
    collect_links(world.run(), {search_at(shop_at("www.aliexpress.com/store/100"))}, "");
    ASSERT_EQ(addresses.size(), 1);
    EXPECT_TRUE(contains(addresses[0], shown)) << addresses[0];
    EXPECT_EQ(world.last_status, "共获得 3 个宝贝链接！");
  }
}

// So many sites lead a doubted visitor to their login page.
TEST(Collecting, ShowsALoginThatComesByRedirect) {
  const struct {
    const char* site;
    Text shop, page, login;
  } cases[] = {
      {"taobao", "shop100.taobao.com", "shop100.taobao.com/i/asynSearch.htm?pageNo=2",
       "https://login.taobao.com/member/login.jhtml?redirectURL=x"},
      {"aliexpress", "www.aliexpress.com/store/100", "shoprenderview.aliexpress.com/async/execute?page=2",
       "https://login.aliexpress.com/buyer.htm?return=x"},
      {"jd", "mall.jd.com/index-1000.html", "shop.m.jd.com/search/searchWareAjax.json?searchPage=1",
       "https://passport.jd.com/new/login.aspx?ReturnUrl=x"}};
  for (const auto& [site, address, page, login] : cases) {
    const Text form = "<title>Login</title><form id=\"login-form\"><input type='password'></form>";
    TestShop shop(site);
    shop.page(login, form);
    shop.once(page, {.status = 302, .headers = {"Location: " + login}});
    LinkWorld world;
    int shown = 0;
    world.user = [&](const PageRequest& request) {
      ++shown;
      // A login form must not count as the awaited page, or the window would close before the user
      // has signed in.
      EXPECT_FALSE(request.profile.ready(form));
      return BrowserPage{.end = BrowserPage::End::ready};
    };
    collect_links(world.run(), {search_at(shop_at(address))}, "");
    EXPECT_EQ(shown, 1);
    EXPECT_FALSE(contains(world.last_status, "没有取到")) << world.last_status;
  }
}

const Text wall =
    R"(<script>document.cookie="x5secdata=1";var jump="https://a.com/_____tmd_____/page/login_jump";
window.location.href=jump;</script><!--rgv587_flag:sm-->)";

// Their own page asks an interface for its items.
TEST(Collecting, ReadsNewerShopsOnceTheUserSignedIn) {
  const struct {
    const char* site;
    Text shop, page;
  } cases[] = {{"taobao_today", "shop900.taobao.com", "shop900.taobao.com/search.htm"},
               {"1688_today", "shop900.1688.com", "shop900.1688.com/page/offerlist.htm"}};
  for (const auto& [site, address, page] : cases) {
    TestShop shop(site);
    const Text source = page_bytes_to_text(read_file(shops() / site / page).value());
    shop.once(page, {.body = wall});
    LinkWorld world;
    // The wall isn't ready and needs the user; the shop's page, as read from the prepared file, is
    // ready. If the last of these failed, the window would stay open before a user who has already
    // signed in.
    world.user = [&](const PageRequest& request) {
      EXPECT_FALSE(request.profile.ready(wall));
      EXPECT_TRUE(request.profile.wants_user(wall));
      EXPECT_TRUE(request.profile.ready(source)) << "the window stays open";
      // The fields are the end, the source, the address, the status and whether the source can be
      // relied on to have its links. A false in the last one makes the engine name the page as
      // missing, as a later test shows.
      return BrowserPage{BrowserPage::End::ready, source, request.address, 200, true};
    };
    Search search = search_at(shop_at(address));
    search.wish.order = &Orders::newest;
    collect_links(world.run(), {search}, "");
    EXPECT_EQ(world.last_status, "共获得 3 个宝贝链接！");
  }
}

// Such an address leads to the shop's own host, by a redirect or a script.
TEST(Collecting, FollowsAnAddressThatNamesTheShopByItsUser) {
  const Text address = "https://store.taobao.com/shop/view_shop.htm?spm=a1&appUid=RAzN8HWK";
  const struct {
    const char* site;
    Text home, status;
    // The first reply leads on by a script, which a plain request doesn't run, the second by a
    // header. Both must end in the links of the shop to which they lead.
    Reply reply;
  } cases[] = {{"taobao_today",
                "https://shop900.taobao.com/search.htm",
                "共获得 3 个宝贝链接！",
                {.body = "<script>location.replace('//shop900.taobao.com/search.htm')</script>"}},
               {"taobao",
                "https://shop100.taobao.com/search.htm",
                "共获得 4 个宝贝链接！",
                {.status = 302, .headers = {"Location: https://shop100.taobao.com/search.htm"}}}};
  for (const auto& [site, home, status, reply] : cases) {
    TestShop shop(site);
    shop.answer("store.taobao.com/shop/view_shop.htm?appUid=RAzN8HWK", reply);
    LinkWorld world;
    world.user = [&](const PageRequest&) {
      // The window returns the shop's page under the address where it ended, not under the one
      // that was opened. From it the engine can learn the shop's own host.
      const Answer page = world.http->send({.url = home}, {});
      return BrowserPage{BrowserPage::End::ready, page_bytes_to_text(page.body, page.type), home, 200, true};
    };
    Search search = search_at(shop_at(address));
    search.wish.order = &Orders::newest;
    collect_links(world.run(), {search}, "");
    EXPECT_EQ(world.last_status, status) << site;
  }
}

TEST(Collecting, TakesNothingOfOthersForAClosedShop) {
  TestShop shop("taobao");
  // The front page carries the number of some other seller among its recommendations. An engine
  // that took `sellerId` from whatever page arrives would collect that seller's items. A redirect
  // to the front page or to noshop.htm must therefore end without links.
  shop.redirect("store.taobao.com/shop/view_shop.htm?user_number_id=7",
                "https://store.taobao.com/shop/noshop.htm");
  shop.page("store.taobao.com/shop/noshop.htm", "<title>没有找到相应的店铺信息-淘宝网</title>猜你喜欢");
  shop.redirect("shop7.taobao.com/search.htm", "https://www.taobao.com/");
  shop.redirect("www.taobao.com/search.htm", "https://www.taobao.com/");
  shop.page("www.taobao.com/",
            "<title>淘宝网</title><a data-x='{\"sellerId\":\"2200\",\"shopId\":\"200\"}'>猜你喜欢</a>");
  for (View address : {"store.taobao.com/shop/view_shop.htm?user_number_id=7", "shop7.taobao.com"}) {
    LinkWorld world;
    collect_links(world.run(), {search_at(shop_at(address))}, "");
    EXPECT_EQ(world.last_status, "没有获取到链接，请检查网址或稍候重试！");
    EXPECT_EQ(world.refused_pages, std::vector<Text>{}) << "the user can do nothing there";
  }
}

TEST(Collecting, TellsWhatIsMissingWhenTheCheckStays) {
  TestShop shop("taobao");
  shop.answer("shop100.taobao.com/i/asynSearch.htm?pageNo=2", {.body = check});
  // Item 711 is in the list from an earlier run, so it counts among the 2 links of the status but
  // isn't written again; only 712 is new.
  const Text known = "-------->旧<--------\r\nhttp://item.taobao.com/item.htm?id=711\r\n";
  // Refused, or passed without any use.
  for (const auto& [end, times] : {std::pair(BrowserPage::End::closed, 1), {BrowserPage::End::ready, 3}}) {
    LinkWorld world;
    int asked = 0;
    world.user = [&, end = end](const PageRequest& request) {  // clang captures no binding
      asked += !request.profile.hint.empty();
      return BrowserPage{.end = end};
    };
    collect_links(world.run(), {search_at(shop_at("shop100.taobao.com"))}, known);
    EXPECT_EQ(asked, times);
    EXPECT_EQ(world.list, "http://item.taobao.com/item.htm?id=712\r\n");
    EXPECT_EQ(world.last_status, "共获得 2 个宝贝链接！没有取到：第 2 页。");
  }
}

TEST(Collecting, LetsASiteRestThatWantsIt) {
  TestShop shop("sfbest");
  // A 429 without a body is a plain limit, and the site then rests for the whole run. The later
  // pages aren't asked for, nor is the second search, which stands as 茶 in the status. Two
  // requests are all that the shop sees, with one pause between them.
  shop.answer("www.sfbest.com/www/90-0-0-0-1-0.html", {.status = 429});
  LinkWorld world;
  Search search = search_at(list_at("www.sfbest.com/www/90-0-0-0-0-0.html"));
  search.wish.last_page = 9;
  Search next = search;
  next.folder = "茶";
  collect_links(world.run(), {search, next}, "");
  EXPECT_EQ(
      world.last_status,
      "共获得 1 个宝贝链接！没有取到：第 2 页起、茶。网站提示访问太频繁，请过一会儿再试，并加长间隔时间！");
  EXPECT_EQ(shop.requests().size(), 2u);
  EXPECT_EQ(world.paused, std::chrono::milliseconds(1000)) << "who isn't asked needs no pause";

  // One that may be a check makes no site rest, but the user is told of it, too.
  shop.answer("www.sfbest.com/www/90-0-0-0-1-0.html", {.status = 429, .body = "<a href=/>首页</a>"});
  search.wish.last_page = 2;
  collect_links(world.run(), {search}, "");
  EXPECT_TRUE(contains(world.last_status, "没有取到：第 2 页。网站提示访问太频繁")) << world.last_status;

  // The same limit, met in the browser. Three equal searches are given, and after the first answer
  // the other two aren't opened.
  LinkWorld in_browser;
  int asked = 0;
  in_browser.user = [&](const PageRequest&) {
    ++asked;
    return BrowserPage{.end = BrowserPage::End::unreachable, .status = 429};
  };
  const Search words{&search_taobao_keyword, {.keyword = "茶"}};
  collect_links(in_browser.run(), {words, words, words}, "");
  EXPECT_EQ(in_browser.last_status, "网站提示访问太频繁，请过一会儿再试，并加长间隔时间！");
  EXPECT_EQ(asked, 1);
}

TEST(Collecting, AsksForALoginOnce) {
  TestShop shop("example");
  const Text login = "<title>登录</title><form id=login-form></form>";
  shop.page("shop9.taobao.com/search.htm", login);
  for (View category : {"1", "2"}) shop.page("shop9.taobao.com/category-" + Text(category) + ".htm", login);
  const std::vector<Search> cases[] = {{search_at(shop_at("shop9.taobao.com"))},
                                       {search_at(category_at("shop9.taobao.com/category-1.htm")),
                                        search_at(category_at("shop9.taobao.com/category-2.htm"))}};
  // One shop alone and two categories of the same shop must both come to a single question: a user
  // who has closed the login isn't asked again for the next search.
  for (const std::vector<Search>& searches : cases) {
    LinkWorld world;
    int asked = 0;
    world.user = [&](const PageRequest& request) {
      asked += !request.profile.hint.empty();
      return BrowserPage{.end = BrowserPage::End::closed};
    };
    collect_links(world.run(), searches, "");
    EXPECT_EQ(asked, 1);
  }
}

// A page of offers, as 1688 writes it.
Text offers(int page, int count, bool has_items = true) {
  // Each page has at most one item, and its number depends on the page: page 2 offers 612. The
  // number of links found therefore equals the number of pages read with items.
  const Text id = std::to_string(610 + page);
  // The login link stands in the head of a page that is in order, so it alone mustn't count as a
  // login wall. The pager stays even if there are no items.
  return "<div class=\"alibar\"><a href=\"//login.1688.com\">请登录</a></div>"
         "<div class=\"wp_widget_offerhand_main_disp\">" +
         (has_items ? "<a href=\"//detail.1688.com/offer/" + id + ".html\">女包</a>" : "没有相关产品") +
         "</div><div data-title=\"&quot;分页器&quot;\"><em class=\"page-count\">" + std::to_string(count) +
         "</em></div>";
}

TEST(Collecting, NamesThePagesThatFailAndGoesOn) {
  constexpr int refused = 0;
  // Three refusals in a row end a search. With 9, 0, 9, 9, 9, 0, 0, 0, 9 the pages 1, 3, 4 and 5
  // give 4 links, page 2 is named singly, the rest as 第 6 页起, and page 9 isn't reached. The
  // highest count told holds, so 3, 1, 3 still gives three links. An empty page is forgiven as the
  // last one: 4, 4, -4, -4 names page 3 only.
  const struct {
    const char* what;
    std::vector<int> pages;  // how many each page tells; less than 0: it shows no items
    Text status;
  } cases[] = {
      {"one page fails", {5, refused, 5, 5, 5}, "共获得 4 个宝贝链接！没有取到：第 2 页。"},
      {"the last ones fail", {4, 4, refused, refused}, "共获得 2 个宝贝链接！没有取到：第 3 页起。"},
      {"the shop has had enough",
       {9, refused, 9, 9, 9, refused, refused, refused, 9},
       "共获得 4 个宝贝链接！没有取到：第 2 页、第 6 页起。"},
      {"later pages tell less", {3, 1, 3}, "共获得 3 个宝贝链接！"},
      {"items are added meanwhile", {2, 3, 3}, "共获得 3 个宝贝链接！"},
      {"items are taken down meanwhile", {3, 3, -2}, "共获得 2 个宝贝链接！"},
      {"the last page counts items that nobody sees", {3, 3, -3}, "共获得 2 个宝贝链接！"},
      {"fewer pages than it tells", {9, 9, -9, -9, -9}, "共获得 2 个宝贝链接！没有取到：第 3 页起。"},
      {"two pages fewer", {4, 4, -4, -4}, "共获得 2 个宝贝链接！没有取到：第 3 页。"},
      {"a page in the middle shows none", {3, -1, 3}, "共获得 2 个宝贝链接！没有取到：第 2 页。"},
  };
  for (const auto& each : cases) {
    TestShop shop("example");
    for (int page = 1; page <= std::ssize(each.pages); ++page) {
      const int count = each.pages[static_cast<std::size_t>(page - 1)];
      const Text address = "shop7.1688.com/page/offerlist.htm?pageNum=" + std::to_string(page);
      if (count == refused)
        shop.answer(address, {.status = 403, .body = "denied"});
      else
        shop.page(address, offers(page, std::abs(count), count > 0));
    }
    LinkWorld world;
    collect_links(world.run(), {search_at(shop_at("shop7.1688.com"))}, "");
    EXPECT_EQ(world.last_status, each.status) << each.what;
  }
}

TEST(Collecting, NamesPagesFromWhichScriptsMayHaveRemovedLinks) {
  TestShop shop("example");
  for (const int page : {1, 2})
    shop.answer("shop7.1688.com/page/offerlist.htm?pageNum=" + std::to_string(page),
                {.status = 403, .body = "no"});
  LinkWorld world;
  // The shop itself refuses both pages, so they come through the browser. Both links count, yet
  // page 2 is named as missing, because it is handed over with a false in the last field: its
  // scripts may have taken links away.
  world.user = [](const PageRequest& request) {
    const bool is_second = contains(request.address, "pageNum=2");
    return BrowserPage{BrowserPage::End::ready, offers(is_second ? 2 : 1, 2, true), request.address, 200,
                       !is_second};
  };
  collect_links(world.run(), {search_at(shop_at("shop7.1688.com"))}, "");
  EXPECT_EQ(world.last_status, "共获得 2 个宝贝链接！没有取到：第 2 页。");
}

TEST(Collecting, EndsWhereAListHasNothingMore) {
  const struct {
    const char* site;
    Search search;
    Text address, page;  // the last one, without items
    Text status;
  } cases[] = {
      {"alimama", search_at(list_at("pub.alimama.com/promo/search/index.htm?q=%E8%8C%B6")),
       "pub.alimama.com/items/search.json?toPage=3",
       R"({"data":{"head":{"status":"NORESULT"},"pageList":null},"ok":true})", "共获得 3 个宝贝链接！"},
      {"1688", search_at(list_at("shop100.1688.com/page/offerlist.htm")),
       "shop100.1688.com/event/app/offers.htm", R"({"success":true,"html":""})", "共获得 3 个宝贝链接！"},
  };
  for (const auto& each : cases) {
    TestShop shop(each.site);
    shop.page(each.address, each.page);
    Search search = each.search;
    // Nine pages are wished, so the answer without items must end the search and not the limit.
    // Such an answer is no failure, so no page may be named as missing.
    search.wish.last_page = 9;
    LinkWorld world;
    collect_links(world.run(), {search}, "");
    EXPECT_EQ(world.last_status, each.status);
    // Without this the test would also pass if the engine stopped before it came to the empty
    // page.
    EXPECT_GT(shop.requests_for(each.address), 0);
  }
}

TEST(Collecting, ReadsSearchesAsABrowserShowsThem) {
  const auto items = [](int id) {
    return "<div id=content_items_wrapper><a id=\"item_id_" + std::to_string(id) +
           "\">茶杯</a></div><div class=\"next-pagination-display\"><em>1</em>/100</div>";
  };
  const Text none =
      "<p>抱歉，没有找到相关的宝贝</p><div class=\"next-pagination-display\"><em>1</em>/100</div>";
  // The words 没有找到 stand here in a script and not in the visible text. The page just hasn't loaded
  // its items and mustn't be taken for an empty search.
  const Text loading = "<script>var texts = {empty: '没有找到'}</script><div id=content_items_wrapper></div>";
  const Text check = "<title>验证码拦截</title><div id=nocaptcha></div>";
  // A first page that is still loading makes the search a failure, even though the second says
  // that nothing was found. Behind pages with items those words mark the end: items(3) after them
  // isn't reached, and 2 links remain. A loading page in the middle is named and passed over, but
  // a check that stays ends the search from there on.
  const struct {
    const char* what;
    std::vector<Text> pages;
    Text status;
  } cases[] = {
      {"an empty search", {none}, "这里没有宝贝！"},
      {"one whose only page fails", {loading, none}, "没有获取到链接，请检查网址或稍候重试！"},
      {"one that ends before its pager does", {items(1), items(2), none, items(3)}, "共获得 2 个宝贝链接！"},
      {"a page without its items",
       {items(1), loading, items(3), none},
       "共获得 2 个宝贝链接！没有取到：第 2 页。"},
      {"a check that the user leaves",
       {items(1), check, items(3)},
       "共获得 1 个宝贝链接！没有取到：第 2 页起。"},
      {"a check in front of all", {check}, "这个商店要求登录或验证，请登录后重试！"},
  };
  for (const auto& each : cases) {
    TestShop shop("example");
    for (int page = 1; page <= std::ssize(each.pages); ++page)
      shop.page("s.taobao.com/search?page=" + std::to_string(page),
                each.pages[static_cast<std::size_t>(page - 1)]);
    LinkWorld world;
    collect_links(world.run(), {{route_for_keyword("淘宝"), {.keyword = "茶杯", .last_page = 9}}}, "");
    EXPECT_EQ(world.last_status, each.status) << each.what;
  }
}

TEST(Collecting, TellsEmptySearchesFromThoseThatFailed) {
  TestShop shop("example");
  shop.page("s.taobao.com/search?q=cup", "<a id=\"item_id_1\">Cup</a>");
  shop.page("s.taobao.com/search?q=cpu", "<p>没有找到相关的宝贝</p>");
  std::vector<Search> searches;
  // The word is also the folder's name, by which the status names the search. For cup there is an
  // item, for cpu the shop itself says that it has nothing, and for mug no page is prepared, so
  // that one counts as failed and is named without a remark.
  for (const char* word : {"cup", "cpu", "mug"})
    searches.push_back({route_for_keyword("淘宝"), {.keyword = word, .last_page = 1}, word});
  LinkWorld world;
  collect_links(world.run(), searches, "");
  EXPECT_EQ(world.last_status, "共获得 1 个宝贝链接！没有取到：cpu（没有宝贝）、mug。");
}

TEST(Collecting, TurnsThePagesOfASearchThatHasOneAddress) {
  TestShop shop("searches");
  // A 404 for number=3 ends the search without a complaint, although nine pages are wished: three
  // requests in all, and no page named as missing.
  shop.answer("search.jd.com/Search?number=3", {.status = 404});
  LinkWorld world;
  collect_links(world.run(), {{route_for_keyword("京东"), {.keyword = "T恤", .last_page = 9}}}, "");
  EXPECT_EQ(world.last_status, "共获得 3 个宝贝链接！");
  EXPECT_EQ(shop.requests_for("search.jd.com/Search"), 3);
}

TEST(Collecting, AsksForAllPagesOfAListThatOnlyTellsItsEnd) {
  TestShop shop("example");
  for (const int page : {1, 2, 3})
    shop.page("a.com/list?page=" + std::to_string(page), "<ul class=goods>" + Text(page < 3 ? "#" : ""));
  // This route has no rule for the number of pages, so the engine can only go on until a page
  // without links shows the sign in `nothing_more`. The sign is in all three pages; on the first
  // two it mustn't count, because they have links.
  const CrawlRoute route{.page = [](Crawl&, int number) -> Request {
                           return {.url = "http://a.com/list?page=" + std::to_string(number)};
                         },
                         .nothing_more = {"<ul class=goods>"},
                         .links =
                             [](Crawl& crawl, View page) {
                               // The link is made from the address just asked, so page 1 gives
                               // item?page=1 and page 2 gives item?page=2. They differ, and
                               // neither is dropped as a repetition.
                               return contains(page, "#")
                                          ? std::vector<Text>{replace(crawl.asked, "list", "item")}
                                          : std::vector<Text>{};
                             }};
  LinkWorld world;
  collect_links(world.run(), {{&route, {}}}, "");
  EXPECT_EQ(world.last_status, "共获得 2 个宝贝链接！");
}

TEST(Collecting, TakesAPageFromTheShopWhereItsScriptHasNone) {
  TestShop shop("taobao");
  // The shop's script answers with an error note of its own and not with an HTTP error. The engine
  // then has to fetch the ordinary page with the same number, which adds item 713 to the two links
  // found before.
  shop.page("shop100.taobao.com/i/asynSearch.htm?pageNo=2", "<!-- default render error-->");
  shop.page(
      "shop100.taobao.com/search.htm?pageNo=2",
      "<span class=page-info>2/2</span><a>下一页</a><a href='//item.taobao.com/item.htm?id=713'>风衣</a>");
  LinkWorld world;
  collect_links(world.run(), {search_at(shop_at("shop100.taobao.com"))}, "");
  EXPECT_EQ(world.last_status, "共获得 3 个宝贝链接！");
}

TEST(Collecting, TellsHowManyColoursItLeftOut) {
  const TestShop shop("jd");
  LinkWorld world;
  Search search = search_at(shop_at("mall.jd.com/index-1000.html"));
  search.wish.one_of_each = true;
  collect_links(world.run(), {search}, "");
  EXPECT_EQ(world.last_status, "共获得 2 个宝贝链接！");
  EXPECT_EQ(world.last_counter, "已过滤重复的商品 1 次。");
  // The first run's list goes into the second as the known one. The colour that was left out isn't
  // in that list, so it must be recognised by its product, or the second run would add it.
  const Text list = world.list;
  collect_links(world.run(), {search}, list);
  EXPECT_EQ(world.list, list) << "a second run knows the colours of the links that are there";
}

TEST(Collecting, SaysWhyItGotNothing) {
  // The interface reports SUCCESS and no items. That is an empty shop and not a failure, so its
  // message differs from the one for a page that can't be read.
  const Text empty_shop = R"(mtopjsonp1({"ret":["SUCCESS::调用成功"],"data":{"totalCnt":"0","data":[]}}))";
  const Text only_known_orders = "这家店铺只能按综合、人气或新品排序获取！";
  const struct {
    const char* site;
    Target target;
    Text page, answer, status;
    Order order = &Orders::usual;
  } cases[] = {
      {"example", shop_at("shop9.1688.com"), "a.com/", "", "没有获取到链接，请检查网址或稍候重试！"},
      {"example", category_at("shop9.tmall.com/category-1.htm"), "a.com/", "",
       "天猫网络限制或该分类无商品，请稍候重试！"},
      {"taobao_today", shop_at("shop900.taobao.com"),
       "h5api.m.taobao.com/h5/mtop.taobao.shop.simple.item.fetch/1.0/", empty_shop, "这里没有宝贝！"},
      {"taobao_today", shop_at("shop900.taobao.com"), "a.com/", "", only_known_orders, &Orders::dearest},
      {"taobao_today", shop_at("shop900.taobao.com"), "shop900.taobao.com/search.htm", wall,
       "这个商店要求登录或验证，请登录后重试！"},
      {"1688_today", category_at("shop900.1688.com/page/offerlist_77.htm"),
       "shop900.1688.com/page/offerlist_77.htm", "<script>window.shopPageDataApi = ''</script>",
       "新版店铺暂时读不到分类，请用整店宝贝下载！"},
      {"1688_today", shop_at("shop900.1688.com"),
       "h5api.m.1688.com/h5/mtop.alibaba.alisite.cbu.server.ModuleAsyncService/1.0/", "<title>Hello</title>",
       "没有获取到链接，请检查网址或稍候重试！"},
      {"1688", shop_at("shop100.1688.com"), "shop100.1688.com/page/offerlist.htm?pageNum=1", wall,
       "这个商店要求登录或验证，请登录后重试！"},
  };
  for (const auto& each : cases) {
    TestShop shop(each.site);
    shop.page(each.page, each.answer);
    LinkWorld world;
    Search search = search_at(each.target);
    search.wish.order = each.order;
    collect_links(world.run(), {search}, "");
    EXPECT_EQ(world.list, "");
    EXPECT_EQ(world.last_status, each.status) << each.target.address;
  }
}

TEST(Collecting, BlamesTheNetworkOnlyWhenTheSiteIsSilent) {
  TestShop shop("example");
  // A 503 counts as silence, and the network is blamed. The other shops answer something, if only
  // a refusal or a page without a shop, and then the message mustn't send the user to his network.
  shop.answer("tw.mall.yahoo.com/store/tea", {.status = 503});
  shop.page("tw.mall.yahoo.com/store/help", "<title>Yahoo奇摩超級商城</title>");
  const std::pair<Target, Text> cases[] = {
      {shop_at("tw.mall.yahoo.com/store/tea"), "网络超时，请重试！"},
      {shop_at("tw.mall.yahoo.com/store/help"), "雅虎台湾商城已在2023年底关闭！"},
      {list_at("shop9.taobao.com/search.htm?search=y"), "没有获取到链接，请检查网址或稍候重试！"},
      {list_at("search.jd.com/Search?keyword=T"), "没有获取到链接，请检查网址或稍候重试！"}};
  shop.answer("search.jd.com/Search", {.status = 403});
  for (const auto& [target, status] : cases) {
    LinkWorld world;
    collect_links(world.run(), {search_at(target)}, "");
    EXPECT_EQ(world.last_status, status) << target.address;
  }
}

TEST(Collecting, SortsIntoFoldersAndWaitsInBetween) {
  const TestShop shop("1688");
  LinkWorld world;
  const Target bags = category_at("//shop100.1688.com/page/offerlist_77.htm");
  const Target all = category_at("http://shop100.1688.com/page/offerlist.htm");
  const auto in_folder = [](const Target& target, const Text& name) {
    Search search = search_at(target);
    search.folder = name;
    return search;
  };
  // The middle search has neither address nor route. It fails by itself and is named in the
  // status, but its folder's heading is written and the search behind it still runs.
  const std::vector<bool> whole = collect_links(
      world.run(), {in_folder(bags, "女包"), in_folder({}, "无名"), in_folder(all, "女包")}, "");
  EXPECT_EQ(whole, (std::vector{true, false, true}));
  // Item 612 stands under the first heading and isn't repeated under the last, though both have
  // the same name: 1 + 2 links make the 3 of the status.
  EXPECT_EQ(world.list,
            "-------->女包<--------\r\nhttp://detail.1688.com/offer/612.html\r\n"
            "-------->无名<--------\r\n"
            "-------->女包<--------\r\nhttp://detail.1688.com/offer/611.html\r\n"
            "http://detail.1688.com/offer/613.html\r\n");
  EXPECT_EQ(world.last_status, "共获得 3 个宝贝链接！没有取到：无名。");
  // One second of the slider's before each new page and each new folder, and some more at random.
  EXPECT_GE(world.paused, std::chrono::seconds(3 + 1));
}

TEST(Collecting, StopsBetweenTwoPages) {
  const TestShop shop("taobao");
  LinkWorld world;
  // The stop is requested while the links of page 1 come in. These are kept, page 2 is no longer
  // asked for, and the search doesn't count as whole.
  world.on_found = [&] { world.stop.request_stop(); };
  EXPECT_EQ(collect_links(world.run(), {search_at(shop_at("shop100.taobao.com"))}, ""), std::vector{false});
  EXPECT_EQ(shop.requests_for("shop100.taobao.com/i/asynSearch.htm?pageNo=2"), 0);
  EXPECT_EQ(world.last_status, "已停止，共获得 2 个宝贝链接！");
}

// Puts name, rows and problem into one text, so that a test compares everything at once. A failure
// without name and rows begins with an empty line, as in the last rows of the table further down.
Text as_text(const Categories& found) {
  Text text = found.shop + "\n";
  for (const Category& row : found.rows) text += row.title + " " + row.address + "\n";
  return text + found.problem;
}

TEST(ShopCategories, OfAJdShopWithItsOwnAddressStandInTheMall) {
  TestShop shop("example");
  // The shop's own host gives its number, 55, in a script and its name in a greeting. The
  // categories are then read from a page of the mall whose address has that number.
  shop.page("tents.jd.com/", "<script>var a = {'appId' : \"55\"}</script>欢迎您再次光顾帐篷\"");
  shop.page(
      "mall.jd.com/view_search-55-0-5-1-24-1.html",
      "<div><a href=\"#\">所有商品</a></div><li><a href=\"//mall.jd.com/view_search-55-3.html\">灯</a>");
  LinkWorld world;
  EXPECT_EQ(as_text(read_categories(world.run(), "http://tents.jd.com")),
            "帐篷\n灯 http://mall.jd.com/view_search-55-3.html\n");
}

TEST(ShopCategories, StandOnTheHostToWhichAnAddressLeads) {
  TestShop shop("taobao");
  // The redirect moves the reader to shop100, and the relative addresses of its pages have to be
  // resolved there, not on the host that was asked first.
  shop.redirect("store.taobao.com/shop/view_shop.htm?user_number_id=7", "https://shop100.taobao.com/");
  shop.page(
      "shop100.taobao.com/",
      "<title>首页-小雨女装-淘宝网</title><div data-widgetid=7001></div><a href=/search.htm>所有宝贝</a>"
      "<h4><a href='//item.taobao.com/item.htm?id=711'>风衣</a></h4>");
  shop.page("shop100.taobao.com/category.htm",
            "<title>首页-小雨女装-淘宝网</title><h4><a href=/search.htm>所有宝贝</a></h4>"
            "<h4><a href='/category-55.htm?search=y'>半身裙</a></h4>");
  LinkWorld world;
  const Text address = category_shop_at("store.taobao.com/shop/view_shop.htm?user_number_id=7");
  const Categories found = read_categories(world.run(), address);
  ASSERT_EQ(found.rows.size(), 1);
  EXPECT_EQ(found.rows[0].address, "http://shop100.taobao.com/category-55.htm?search=y");
}

TEST(ShopCategories, AreToldFromWhatAliExpressShowsInTheirPlace) {
  const Text groups = "www.aliexpress.com/store/productGroupsAjax.htm";
  const Text store = "http://www.aliexpress.com/store/1102345678";
  TestShop shop("aliexpress");
  shop.once(groups, {.body = R"({"ret":["FAIL_SYS_USER_VALIDATE"],"data":{"url":"https://www.aliexpress.com)"
                             R"(/_____tmd_____/punish?x5secdata=1"}})"});
  LinkWorld world;
  int shown = 0;
  world.user = [&](const PageRequest&) {
    ++shown;
    return BrowserPage{.end = BrowserPage::End::ready};
  };
  EXPECT_EQ(read_categories(world.run(), store).rows.size(), 2);
  EXPECT_EQ(shown, 1);
  // From here on the same address gives a page that has no groups and is no check. It must be
  // reported as a failure, for an empty list would look like a shop without categories.
  shop.page(groups, "<title>AliExpress</title><script>var data = {}</script>Sorry, something went wrong.");
  EXPECT_EQ(read_categories(world.run(), store).problem, "没有读到分类，请检查网址或稍候重试！");
}

TEST(ShopCategories, AreReadAsEachSiteWritesThem) {
  // `expected` is the whole text that `as_text` makes of the answer. An AliExpress address with a
  // path and a query comes down to the store's number, 1102345678. Newer 1688 shops give a message
  // that sends the user to the download of the whole shop.
  const struct {
    const char* site;
    Text shop, expected;
  } cases[] = {
      {"taobao", "http://shop100.taobao.com",
       "小雨女装\n半身裙 http://shop100.taobao.com/category-55.htm?search=y&catName=%B0%EB%C9%ED%C8%B9#bd\n"
       "外套/风衣 http://shop100.taobao.com/category-60.htm?search=y\n"},
      {"tmall", "http://shop100.tmall.com",
       "花间旗舰店\n旗袍 http://shop100.tmall.com/category-1234-5678.htm?search=y&catName=x\n"
       "丝巾 /手包 http://shop100.tmall.com/category-1300.htm\n"},
      {"1688", "http://shop100.1688.com", "义乌小包厂\n女包 http://shop100.1688.com/page/offerlist_77.htm\n"},
      {"jd", "http://mall.jd.com/index-1000.html",
       "山野户外旗舰店\n帐篷 http://mall.jd.com/view_search-5501-300-5-1-24-1.html\n"
       "睡袋/垫子 http://mall.jd.com/view_search-5501-301-5-1-24-1.html\n"},
      {"aliexpress", "http://www.aliexpress.com/store/100",
       "速卖通100\nAll \"Lamps\" http://www.aliexpress.com/store/group/All/100_500.html\n"
       "Desk Lamps http://www.aliexpress.com/store/group/Desk-Lamps/100_510.html\n"},
      {"aliexpress", "http://www.aliexpress.com/store/1102345678/pages/all-items.html?spm=a1",
       "速卖通1102345678\nAll \"Lamps\" http://www.aliexpress.com/store/group/All/100_500.html\n"
       "Desk Lamps http://www.aliexpress.com/store/group/Desk-Lamps/100_510.html\n"},
      {"1688_today", "http://winport.m.1688.com/page/index.html?memberId=b2b-22001ab",
       "\n这个手机版地址读不到分类，请用整店宝贝下载！"},
      {"1688_today", "http://shop900.1688.com", "\n新版店铺暂时读不到分类，请用整店宝贝下载！"},
      {"example", "http://shop100.1688.com", "\n没有读到分类，请检查网址或稍候重试！"}};
  for (const auto& each : cases) {
    const TestShop shop(each.site);
    LinkWorld world;
    EXPECT_EQ(as_text(read_categories(world.run(), each.shop)), each.expected);
  }
}

TEST(CheckedLists, LoseOnlyWhatIsGone) {
  // Things that pages in order have and that mustn't mislead the check: a login link, letters of
  // another script and a row of emoji, none of which is a sign of a login wall or of lost letters.
  const Bytes head = "<meta charset=utf-8><a>登录</a><option>العربية</option><p>😀😀😀😀😀</p>";
  const Bytes buy = "<button>立即购买</button>", gone = "<b>商品已下架</b>";
  // The first sign of `verdicts` comes from words that pages of gone items have, the second from
  // words that the others must have. Take "-+" for the lost letters: the first rule drops the
  // page, because question marks stand where a notice might be, while the second finds 立即购买 and
  // keeps it.
  const struct {
    const char* what;
    Text link;
    Reply reply;
    Text verdicts;  // by words of pages that are gone, and by words of the others; ?: none
  } cases[] = {
      {"an item", "http://a.com/1", {.body = head + buy}, "++"},
      {"one that is gone", "http://a.com/1", {.body = head + gone}, "--"},
      {"lost letters", "http://a.com/1", {.body = head + "<h1>????? </h1>" + buy}, "-+"},
      {"no such page", "http://a.com/1", {.status = 404}, "--"},
      {"none any more", "http://a.com/1", {.status = 410, .body = head}, "--"},
      {"a refusal", "http://a.com/1", {.status = 403, .body = head}, "??"},
      {"an outage", "http://a.com/1", {.status = 503}, "??"},
      {"nothing", "http://a.com/1", {}, "--"},
      {"nothing, of which a browser makes a page", "http://a.com/empty", {}, "--"},
      {"one that is off sale, with its pictures",
       "http://detail.tmall.com/item.htm?id=1",
       {.body = head +
                "<ul id=J_UlThumb><li><img src=//img.alicdn.com/1.jpg></ul><strong>商品已经下架啦</strong>" +
                buy},
       "--"},
      {"the same in the words of another shop",
       "http://item.jd.com/3.html",
       {.body = head + "<div class=itemover-title>该商品已下柜，非常抱歉！</div><img src=1.jpg>" + buy},
       "--"},
      {"the same as that shop says it today",
       "http://item.jd.com/5.html",
       {.body = head + "<div class=\"itemover-tip\">该商品已下柜，非常抱歉！</div><img src=1.jpg>" + buy},
       "--"},
      {"a notice in place of the item",
       "http://detail.tmall.com/item.htm?id=21",
       {.body = head + "<h2>很抱歉，您查看的商品找不到了！</h2>" + buy},
       "--"},
      {"an item whose buyers and seller write so, with a notice that is hidden",
       "http://item.jd.com/4.html",
       {.body = head +
                "<li>红色（已下架）</li><p>旧款产品已下架，本款为升级款。<p>买完第二天，该商品已下柜</p>"
                "<div class=itemover-title style='display: none'><i></i>该商品已下柜，非常抱歉！</div>"
                "<div class=comment-con>又来买，该商品已下柜，客服帮我找到了</div>" +
                buy},
       "++"},
      {"a script that leads to the page of gone items",
       "http://item.taobao.com/item.htm?id=4",
       {.body = "<script>location.href = 'https://error.item.taobao.com/error/' + page</script>"},
       "--"},
      {"a limit", "http://a.com/1", {.body = "<meta charset=utf-8><p>访问过于频繁，请稍后再试</p>"}, "??"},
      {"a limit that may be a check",
       "http://a.com/1",
       {.body = "<meta charset=utf-8><p>访问过于频繁，请稍后再试</p><a href=/>首页</a>"},
       "??"},
      {"a note that the site shows only to whom it was shared with",
       "http://www.xiaohongshu.com/explore/1",
       {.status = 302, .headers = {"Location: https://www.xiaohongshu.com/404?error_code=300031"}},
       "??"},
      {"a login that the user leaves", "http://item.taobao.com/item.htm?id=1", {.body = head}, "??"},
      {"a login that he passes", "http://item.taobao.com/item.htm?id=2", {.body = head}, "++"},
      {"an item whose scripts know logins and checks",
       "http://www.aliexpress.com/item/1.html",
       {.body = "<title>Lamp - AliExpress 15</title><meta name=description content='The Best Value Online'>"
                "<script>if (r.rgv587_flag === 'sm') location.href = r.url;"
                "window._d_c_.DCData = {\"imagePathList\":[]}</script>" +
                buy},
       "++"},
      {"a sale that has ended, of an item that is still there",
       "https://detail.ju.taobao.com/home.htm?id=1&item_id=3",
       {.status = 404},
       "++"},
      {"a link from a phone",
       "https://m.tb.cn/h.1",
       {.body = "<script>var url = 'https://item.taobao.com/item.htm?id=3';</script>"},
       "++"},
      {"an advert that names its item",
       "https://click.simba.taobao.com/cc_im?e=1&id=3",
       {.status = 404},
       "++"},
      {"one that has run out", "https://m.tb.cn/h.2", {.body = head}, "??"},
      {"a wall that he leaves", "http://detail.1688.com/offer/1.html", {.body = wall}, "??"},
      {"a redirect to a login",
       "http://item.jd.com/1.html",
       {.status = 302, .headers = {"Location: https://passport.jd.com/new/login.aspx"}},
       "??"},
      {"a redirect to a check",
       "http://item.jd.com/2.html",
       {.status = 302, .headers = {"Location: https://cfe.m.jd.com/privatedomain/risk_handler/03101900/"}},
       "??"},
      {"a login that the page's script makes",
       "http://mobile.yangkeduo.com/goods.html?goods_id=2",
       {.body = "<title></title><script>window.rawData={\"store\":{\"needLogin\":true}}</script>"},
       "??"},
      {"a login without a host of its own",
       "http://mobile.yangkeduo.com/goods.html?goods_id=1",
       {.status = 302, .headers = {"Location: /login.html?from=goods"}},
       "??"},
  };
  for (const auto& each : cases) {
    TestShop shop("example");
    // The short link, the advert and the ended sale in the table lead to this item 3. It can be
    // bought, so their verdict is "++", whatever the typed address itself answers.
    shop.page("item.taobao.com/item.htm?id=3", "<a>登录</a><ul id=J_UlThumb></ul>立即购买");
    shop.page("passport.jd.com/new/login.aspx", "<title>京东-欢迎登录</title><input type=password>");
    shop.page("cfe.m.jd.com/privatedomain/risk_handler/03101900/", "<title>京东</title><div id=app></div>");
    shop.page("mobile.yangkeduo.com/login.html", "<title>登录</title><div id=phone>手机登录</div>");
    shop.answer(each.link, each.reply);
    LinkWorld world;
    // The user acts by the address. An empty page becomes the empty document that a browser makes
    // of it, item 4 ends on the site's error page, a login for item 2 is passed, and other windows
    // are closed.
    world.user = [&](const PageRequest& request) {
      if (contains(request.address, "empty"))
        return BrowserPage{.end = BrowserPage::End::ready,
                           .source = "<html><head></head><body></body></html>"};
      // The window ends on an address with 404 in it, but with status 200 and by running out of
      // time. That doesn't prove the note gone, so it has to count as unopened.
      const Text hidden = "https://www.xiaohongshu.com/404?error_code=300031";
      if (contains(request.address, "xiaohongshu"))
        return BrowserPage{.end = BrowserPage::End::timed_out, .address = hidden, .status = 200};
      if (request.address.ends_with("id=4"))
        return BrowserPage{.address = "https://error.item.taobao.com/error/noitem?itemid=4", .status = 200};
      // The item's address is a parameter of the login's, so its = arrives encoded: id=2 is seen
      // as id%3D2.
      const bool passes = contains(request.address, "%3D2");
      return passes ? BrowserPage{.end = BrowserPage::End::ready, .source = "<a>登录</a>立即购买"}
                    : BrowserPage{.end = BrowserPage::End::closed};
    };
    Text verdicts;
    // The `true` turns the second rule round: a page without 立即购买 is invalid.
    for (const LinkRules& rules : {LinkRules{{"商品已下架"}}, LinkRules{{"立即购买"}, true}}) {
      const CheckedLinks checked = check_links(world.run(), {each.link}, rules);
      verdicts += !checked.invalid.empty() ? "-" : checked.unopened > 0 ? "?" : "+";
    }
    EXPECT_EQ(verdicts, each.verdicts) << each.what;
    for (const SeenRequest& request : shop.requests())
      EXPECT_TRUE(request.host != "mobile.yangkeduo.com" ||
                  request.header("User-Agent").ends_with(phone_agent.substr(12)));
  }
}

TEST(CheckedLists, KeepFoldersAndPackagesAndAskAgainForAnEmptyPage) {
  TestShop shop("example");
  shop.page("a.com/1", "<title>裙</title>");
  // `once` goes before the lasting page, so the first answer is empty. The link must survive that:
  // a single empty answer isn't proof that the item is gone.
  shop.once("a.com/1", {});
  LinkWorld world;
  const Text folder = "-------->长 裙<--------", package = "/home/u/淘宝 数据包.csv";
  const CheckedLinks checked = check_links(world.run(), {folder, "//a.com/1", package, "a.com/2"}, {});
  // Folder headings and packages keep their place among the links, and the address gets its
  // missing "http:". Only the one real link is in `valid_count`.
  EXPECT_EQ(checked.valid, (std::vector<Text>{folder, "http://a.com/1", package}));
  EXPECT_EQ(checked.invalid, std::vector<Text>{"http://a.com/2"});
  EXPECT_EQ(checked.valid_count, 1);
}

// The other shops' searches come through the browser, which asks again by itself.
TEST(Collecting, OneLimitEndsNoSearch) {
  TestShop shop("pfhoo");
  // Both pages refuse once with 429 and answer the next time. The status must end with the count
  // of links, so neither a missing page nor a warning may follow it.
  for (const Text page : {"1", "2"}) shop.once("www.pfhoo.com/search?pagenumber=" + page, {.status = 429});
  LinkWorld world;
  collect_links(world.run(), {{route_for_keyword("批发户"), {.keyword = "鞋"}}}, "");
  EXPECT_TRUE(world.last_status.ends_with("个宝贝链接！")) << world.last_status;
}

}  // namespace
