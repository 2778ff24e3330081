// Shops whose pages only the browser gets, and what they ask of the user.
#include "tests/browser/user.h"
#include "tests/support/whole_item.h"
#include "visit/shared_links.h"

namespace {

using namespace std::chrono_literals;

// A user before the built-in browser.
struct User : ItemWorld {
  PageService browser;
  bool asked = false;  // for something

  explicit User(PageVisit::Limits limits = {})
      : browser(http->cookies(), {.folder = folder / "browser", .limits = limits}) {
    // The world keeps a pointer to a member of this object, so a User has to stay where it was
    // constructed. A copy would still point at the browser of the old one.
    pages = &browser;
  }
  // `run` works on a second thread while this thread turns the event loop that the browser needs.
  // `work_before_user` collects that thread's result before it returns, so `outcome` is complete
  // when it is read here. It also closes the browser, so the tests make a new User for the next
  // link.
  Outcome fetch(const Worker& worker, const Text& link) {
    Outcome outcome;
    asked = work_before_user(browser, [&] { outcome = run(worker, link); });
    return outcome;
  }
};

// Returns whether the user was asked for something.
bool expect_item_from_browser(const Path& list, const Text& more_of_the_link = {}) {
  User user;
  expect_whole_item(list, shop(), user, [&](const Worker& worker, const Text& link) {
    return user.fetch(worker, link + more_of_the_link);
  });
  return user.asked;
}

// Three arguments select this overload, since its second parameter has no default. The call below
// with two arguments goes to the one that returns a bool, so there is no recursion.
void expect_item_from_browser(const Path& list, const Text& more_of_the_link, bool user_is_asked) {
  EXPECT_EQ(expect_item_from_browser(list, more_of_the_link), user_is_asked);
}

}  // namespace

TEST(PageShops, ScriptsBuildMogujiePages) {
  expect_item_from_browser(shops() / "mogujie/expected_in_browser.txt", "", false);
}

// Adverts change some pages for ever.
TEST(PageShops, ColoursThatAPageDoesntAddInTimeHoldTheLink) {
  // The class names are cut in two, as in 'J_' + 'SmallImgs', so the source doesn't contain
  // J_SmallImgs. The whole name exists only in the document that the script builds, and a reader
  // of the bare source finds neither pictures nor colours.
  const Text link = "https://shop.mogujie.com/detail/1k8abc?restless=1",
             begin =
                 "<meta charset=utf-8><title>连衣裙</title><body><script>document.body.innerHTML = "
                 "'<ul class=J_' + 'SmallImgs><li><img src=//s.mogucdn.com/1.jpg></ul>';",
             adverts = "setInterval(() => document.body.append(new Image), 1500);",
             list = "setTimeout(() => { document.body.innerHTML += '<ol class=J_' + 'GoodsSku>",
             empty = list + "</ol>' }, 500);", words = list + "<li title=红>红</ol>' }, 4000);",
             colours = list + "<li title=红><img data-src=//s.mogucdn.com/red.jpg></ol>' }, 4000);";
  // `adverts` adds an image every 1.5 s, so such a page doesn't come to rest. A page that rests is
  // whole even without colours. A restless one is whole once a colour has come, be it only a word,
  // or when nobody wants colours. An empty list, there after 0.5 s, is no colour: adverts + empty
  // stays incomplete.
  struct {
    Text scripts;
    bool wants_colours, is_whole;
  } const cases[] = {{"", true, true},
                     {words, true, true},
                     {adverts, true, false},
                     {adverts, false, true},
                     {adverts + empty, true, false},
                     {adverts + words, true, true},
                     {adverts + colours, true, true}};
  for (const auto& [scripts, wants_colours, is_whole] : cases) {
    shop().page(link, begin + scripts + "</script>");
    // The late colours come after 4 s, well within 10 s, while the restless cases that wait in
    // vain don't hold the test for a minute.
    User user({.hidden = scripts.starts_with(adverts) ? 10s : 60s});
    user.wishes.options.sku_pictures = wants_colours;
    EXPECT_EQ(user.fetch(job_for(link, false).worker, link).finished(), is_whole) << scripts;
    EXPECT_EQ(contains(user.status_lines.back(), "内容可能不全"), !is_whole) << user.status_lines.back();
    // A colour told in words counts for completeness but brings no file; the one case with red.jpg
    // has to save it.
    EXPECT_EQ(user.files().contains("连衣裙/属性图/1_红.jpg"), contains(scripts, "red.jpg"));
  }
}

TEST(PageShops, ScriptsBuildVipPages) {
  expect_item_from_browser(shops() / "vip_today/expected_in_browser.txt", "", false);
}

// The colours are added 2.5 s after the first picture, so a visit that ends as soon as pictures
// stand there would miss them. Turning the description off mustn't shorten that wait.
TEST(PageShops, ColoursOfVipComeAlsoWhereNobodyWantsTheDescription) {
  const Text link = "https://detail.vip.com/detail-1-77.html", image = "<img data-original=//a.vpimg2.com/";
  shop().page(link,
              "<meta charset=utf-8><title>围巾</title><body><script>document.body.innerHTML = "
              "'<div class=\"pic-' + 'sliderwrap\">" +
                  image +
                  "1.jpg></div>';"
                  "setTimeout(() => { document.body.innerHTML += '<div class=\"color-' + 'list\">" +
                  image + "red.jpg alt=红></div>' }, 2500);</script>");
  User user;
  user.wishes.options.description_pictures = false;
  EXPECT_TRUE(user.fetch(job_for(link, false).worker, link).finished());
  EXPECT_TRUE(
      std::ranges::any_of(user.files(), [](const auto& file) { return contains(file, "属性图/红.jpg"); }));
}

// The script sets a cookie and reloads, and each request for the item uses up one of the prepared
// answers. After the third the shop's normal page comes. The callback is refused once in the same
// way. All this has to pass without the user, so no window is expected.
TEST(PageShops, DangdangWantsABrowserFirst) {
  const Bytes script =
      "<html><head></head><body><textarea id=\"renderData\" "
      "style=\"display:none\">{\"l1\":\"当当\"}</textarea>"
      "<script name=\"aliyunwaf_6a6f5ea8\">document.cookie = 'acw_sc__v2=1;path=/'; "
      "location.reload();</script></body></html>";
  for (int i = 0; i < 3; ++i) shop().once("product.dangdang.com/25.html", {.body = script});
  shop().once("product.dangdang.com/?r=callback%2Fdetail", {.body = script});
  expect_item_from_browser(shops() / "dangdang/expected.txt", "", false);
}

TEST(PageShops, AliexpressWantsALogin) {
  expect_item_from_browser(shops() / "aliexpress/expected_in_browser.txt", "", true);
}

// The check stands at the address with check=1, and its link leads to the same item without it,
// where the shop serves the real page. The click of `work_before_user` on the element with
// `autofocus` thus passes the check.
TEST(PageShops, AliexpressMakesSureThatSomebodySitsThere) {
  const Text page = "/item/1005006123456789.html";
  shop().page("www.aliexpress.com" + page + "?check=1",
              "<a autofocus href=" + page + ">Slide</a><!-- /_____tmd_____/punish -->");
  expect_item_from_browser(shops() / "aliexpress_today/expected.txt", "&check=1", true);
}

// Both prepared redirects must be used up before the click, or the link back to the item would
// lead to the check again.
TEST(PageShops, JdMakesSureThatSomebodySitsThere) {
  const Text item = "item.jd.com/100071.html", check = "cfe.m.jd.com/privatedomain/risk_handler/03101900/";
  for (int i = 0; i < 2; ++i)  // the program, then its browser
    shop().once(item, {.status = 302, .headers = {"Location: https://" + check + "?returnurl=x"}});
  shop().page(check,
              "<meta charset=utf-8><title>京东验证</title><a autofocus href=//" + item + ">快速验证</a>");
  expect_item_from_browser(shops() / "jd_today/expected.txt", "", true);
}

TEST(PageShops, AmazonMakesSureThatSomebodySitsThere) {
  const Text item = "www.amazon.com/Linen-Shirt/dp/B0LINEN001/ref=sr_1_3", check = "/errors/validateCaptcha";
  for (int i = 0; i < 2; ++i)  // the program, then its browser
    shop().once(item, {.body = "<title>Amazon.com</title><h4>Click the button below to continue shopping</h4>"
                               "<form method=\"get\" action=\"" +
                               check + "\"><button autofocus>Continue shopping</button></form>"});
  shop().redirect("www.amazon.com" + check, "https://" + item);
  expect_item_from_browser(shops() / "amazon_today/expected.txt", "", true);
}

TEST(PageShops, ShopeeWantsALogin) {
  shop().once("shopee.vn/api/v4/pdp/get_pc",
              {.status = 403, .body = R"({"is_login":false,"error":90309999})", .type = "application/json"});
  expect_item_from_browser(shops() / "shopee_today/expected_in_browser.txt", "", true);
}

// In words that nobody has met yet: its address tells.
TEST(PageShops, AliexpressAlsoChecksWhoWantsColoursAndDescription) {
  const Text colours = "acs.aliexpress.com/h5/mtop.aliexpress.pdp.pc.query/1.0/",
             description = "aeproductsourcesite.alicdn.com/product/description/pc/v2/en_US/desc.htm";
  // Both interfaces refuse once, each with a check of its own; the number behind x5secdata is the
  // length of the refused address, 55 and 71. Each check is a new document in which
  // `window.clicked` isn't set yet, so the user clicks in both.
  for (const Text& address : {colours, description}) {
    const Text check = address + "/_____tmd_____/punish?x5secdata=" + std::to_string(address.size());
    shop().page(check, "<title>Captcha Interception</title><a autofocus href=//" + address + ">Slide</a>");
    shop().once(address, {.body = R"({"ret":["FAIL_SYS_USER_VALIDATE","RGV587_ERROR::SM"],"data":{"url":")"
                                  "https://" +
                                  check + "&action=captcha\"}}"});
  }
  expect_item_from_browser(shops() / "aliexpress_today/expected.txt", "", true);
}

TEST(PageShops, WeixinMakesSureThatSomebodySitsThere) {
  const Text post = "mp.weixin.qq.com/s/Kx7_pQ2w", check = "mp.weixin.qq.com/mp/wappoc_appmsgcaptcha";
  for (int i = 0; i < 3; ++i)  // the program, which tries again, then its browser
    shop().once(post, {.status = 302, .headers = {"Location: https://" + check + "?poc_token=x"}});
  shop().page(check,
              "<meta charset=utf-8><title>微信公众平台</title><script>var biz = '', "
              "msg_title = '';</script><h2>环境异常</h2>"
              "<p>当前环境异常，完成验证后即可继续访问。</p><a autofocus href=//" +
                  post + ">去验证</a>");
  expect_item_from_browser(shops() / "weixin_pictures/expected.txt", "", true);
}

TEST(PageShops, AlibabaWantsALogin) {
  const Text item = "www.alibaba.com/product-detail/Tea-Cup_60599.html";
  for (int i = 0; i < 2; ++i)  // the program, then its browser
    shop().once(item, {.body = "<title>Alibaba.com</title><form class=login-form><a autofocus href=//" +
                               item + ">Sign In</a></form>"});
  expect_item_from_browser(shops() / "alibaba_intl/expected_in_browser.txt", "", true);
}

// `page` sets a lasting answer, and `once` goes before it for a single request. The description's
// interface therefore refuses throughout, and the descriptions have to come from the page that the
// browser built. The ratings are refused once and then come as an empty list.
TEST(PageShops, TaobaoWantsALoginAndBuildsDescriptions) {
  const Text interface = "h5api.m.taobao.com/h5/mtop.taobao.",
             reviews = interface + "rate.detaillist.get/6.0/",
             refusal = R"({"ret":["FAIL_SYS_SESSION_EXPIRED::Session过期"]})";
  shop().page(interface + "detail.getdesc/7.0/", refusal);
  shop().page(reviews, R"({"ret":["SUCCESS::调用成功"],"data":{"rateList":[]}})");
  shop().once(reviews, {.body = refusal});
  shop().page("login.taobao.com/member/login.jhtml",
              "<a autofocus href=\"//item.taobao.com/item.htm?id=680777&signed_in=1\">登录</a>");
  expect_item_from_browser(shops() / "taobao_login/expected_in_browser.txt", "", true);
}

TEST(PageShops, PinduoduoWantsALogin) {
  expect_item_from_browser(shops() / "pinduoduo_today/expected_in_browser.txt", "", true);
}

TEST(PageShops, PinduoduoPagesAreReadAsTheirScriptsDo) {
  expect_item_from_browser(shops() / "pinduoduo_scrambled/expected_in_browser.txt", "", false);
}

TEST(PageShops, YihaodianWantsAClick) {
  shop().page("item.yhd.com/123.html?from=list", "<a autofocus href=/123.html>进入商品页</a>");
  expect_item_from_browser(shops() / "yhd/expected.txt", "&from=list", true);
}

// Where they lead is enough: the item's page itself comes later.
TEST(PageShops, AdvertsLeadOnlyBrowsersOn) {
  // The advert's address includes its query, and the guard compares it whole. So the address with
  // passed=1, to which the check's link leads, isn't guarded and gets the redirect to the item.
  const Text
      advert = "dj.1688.com/ci_bb?e=1",
      item = "https://detail.1688.com/offer/731.html",
      check =
          "<meta charset=utf-8><title>验证码拦截</title><a autofocus href='/ci_bb?e=1&passed=1'>拖动滑块</a>";
  // `refusal` goes to the program and `way` to the browser. Either `end` or `problem` is filled:
  // the address that must be found, or a part of the message. In the second case the address has
  // to come back without its "?spm=a1".
  const struct {
    Reply refusal, way;
    Text end = {}, problem = {};
    bool user_is_asked = false;
  } cases[] = {
      {{.status = 403}, {.status = 302, .headers = {"Location: " + item}}, item},
      {{.status = 403}, {.body = "<script>location.replace('" + item + "?spm=a1')</script>"}, item},
      {{.body = check}, {.body = check}, item, "", true},
      {{.status = 403}, {.status = 302, .headers = {"Location: https://shop900.1688.com/"}}, "", "店铺"},
      {{.status = 403}, {.status = 404}, "", "已失效"},
      {{.status = 403}, {.status = 429}, "", "访问太频繁"},
  };
  shop().redirect(advert + "&passed=1", item);
  for (const auto& [refusal, way, end, problem, user_is_asked] : cases) {
    // The guard refers to variables of this round, so it is valid only until the round ends. The
    // next round replaces it, and the last one is taken away behind the loop.
    shop().set_guard([&](const SeenRequest& request) {
      const bool is_advert = request.host + request.path == advert;
      const bool is_browser = !request.header("Upgrade-Insecure-Requests").empty();
      return is_advert ? std::optional(is_browser ? way : refusal) : std::nullopt;
    });
    User user;
    SharedLink found;
    const auto begin = std::chrono::steady_clock::now();
    const bool asked = work_before_user(user.browser, [&] {
      found = follow_shared_link({user, *user.http, user.browser, {}}, "https://" + advert);
    });
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 15s);
    EXPECT_EQ(found.problem.empty() ? found.address : "", end) << found.problem;
    EXPECT_TRUE(!end.empty() || contains(found.problem, problem)) << found.problem;
    EXPECT_EQ(asked, user_is_asked);
  }
  shop().set_guard({});
}

// Who scans it touches nothing. Shops offer the same login as a link, above any notice.
TEST(PageShops, ACodeForThePhoneHasTheTimeOfALogin) {
  // The page shows the code for 10 s and then reloads with a cookie, as if the phone had scanned
  // it. The limit `unknown` is 1 s here, so only a page taken for a login lasts long enough. Words
  // split by a tag still count; the same words in a link, or above a notice of too many visits,
  // don't.
  const Text link = lines(read_file(shops() / "dhgate_today/expected.txt").value())[0];
  for (const auto& [words, is_login] : {std::pair{"<p>打开手机，<b>扫码</b>登录", true},
                                        {"<a href=/in>扫码登录</a><p>请稍候", false},
                                        {"<p>扫码登录</p><p>访问过于频繁", false}}) {
    const Reply code{.body = "<html><meta charset=utf-8><title>DHgate</title><img src=/code.jpg>" +
                             Text(words) +
                             "<script>setTimeout(() => { document.cookie = 'scanned=1;path=/';"
                             " location.reload() }, 10000)</script>"};
    shop().set_guard([&](const SeenRequest& request) {
      // Pictures are let through, or the image of the code would get this page in place of a
      // picture.
      const bool is_shown = request.host == "www.dhgate.com" && !request.path.ends_with(".jpg");
      const bool is_in = contains(request.header("Cookie"), "scanned=1");
      return is_shown && !is_in ? std::optional(code) : std::nullopt;
    });
    User user({.unknown = 1s});
    EXPECT_EQ(user.fetch(job_for(link, false).worker, link).finished(), is_login) << words;
    EXPECT_TRUE(user.asked);
  }
  shop().set_guard({});
}

TEST(PageShops, AnItemThatIsGoneCostsSecondsAndOpensNoWindow) {
  const Text link = "https://detail.vip.com/detail-4-04.html";
  shop().page(link,
              "<meta charset=utf-8><title>唯品会</title><body><script>setTimeout(() => { "
              "document.body.textContent = '商品已下架'; }, 500)</script>");
  User user;
  const auto begin = std::chrono::steady_clock::now();
  user.fetch(job_for(link, false).worker, link);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, 15s);
  EXPECT_TRUE(contains(user.status_lines.back(), "已下架")) << user.status_lines.back();
  EXPECT_FALSE(user.asked);
}

// The other colour's page is missing for the program and for its browser. The item still counts as
// finished, and the last status line tells of the failure, so the user learns that something is
// missing.
TEST(PageShops, AColourThatIsGoneHoldsNoLink) {
  const Text colour = "www.amazon.com/dp/B0LINEN002";
  for (int i = 0; i < 2; ++i)  // the program, then its browser
    shop().once(colour, {.status = 404, .body = "<title>Page Not Found</title>", .type = "text/html"});
  const Text link = lines(read_file(shops() / "amazon_today/expected.txt").value())[0];
  User user;
  EXPECT_TRUE(user.fetch(job_for(link, false).worker, link).finished()) << user.status_lines.back();
  EXPECT_TRUE(contains(user.status_lines.back(), "下载失败")) << user.status_lines.back();
}

// What shops show in place of an item's page, in words that nobody has met yet.
class Walls : public testing::TestWithParam<std::string> {
 protected:
  // The guard calls into this object and sits in the shop that all tests share, so it has to go
  // before the fixture is destroyed.
  void TearDown() override { shop().set_guard({}); }
  // `lets` decides who gets the page; others get `refusal`. Both are copied into the guard, which
  // lives on after this function has returned. Only the item's own host is walled, so pictures on
  // other hosts come through.
  void guard(Reply refusal, std::function<bool(const SeenRequest&)> lets) {
    shop().set_guard([=, this](const SeenRequest& request) {
      const bool is_page = request.host == host && !request.path.starts_with("/?");  // an interface
      return is_page && !lets(request) ? std::optional(refusal) : std::nullopt;
    });
  }

  // `host` is read from this list, so `list` must be declared first: members are initialised in
  // the order of their declaration.
  const Path list = shops() / GetParam() / "expected.txt";
  const Text host = host_of(lines(read_file(list).value())[0]);
};

TEST_P(Walls, LetBrowsersIn) {
  guard({.status = 403, .body = "<title>403</title><h1>Forbidden</h1>", .type = "text/html"},
        [](const SeenRequest& request) { return !request.header("Upgrade-Insecure-Requests").empty(); });
  EXPECT_FALSE(expect_item_from_browser(list));
}

bool has_passed(const SeenRequest& request) {
  return contains(request.header("Cookie"), "passed=1");
}

TEST_P(Walls, LetInWhoRunsTheirScript) {
  guard({.body = "<script>document.cookie = 'passed=1;path=/'; location.reload()</script>",
         .type = "text/html"},
        has_passed);
  EXPECT_FALSE(expect_item_from_browser(list));
}

// Neither the title nor the button's words say that this is a check, yet the page must be brought
// to the user, for the cookie comes only with his click.
TEST_P(Walls, LetInWhoPassesTheirCheck) {
  guard({.body = "<title>Hello</title><button autofocus onclick=\"document.cookie = 'passed=1;path=/'; "
                 "location.reload()\">I am here</button>",
         .type = "text/html"},
        has_passed);
  EXPECT_TRUE(expect_item_from_browser(list));
}

// The shops of which it is certain that they refuse programs.
INSTANTIATE_TEST_SUITE_P(Of, Walls,
                         testing::Values("amazon_today", "dangdang", "dhgate_today", "ebay_today",
                                         "etsy_today", "lazada"),
                         [](const auto& info) { return info.param; });

TEST(PageShops, FrontPagesGiveTheirPosters) {
  // Until then the page shows the shop's logo.
  shop().once("shop360.taobao.com/api/shelves.json", {.body = "{}", .delay = 8s});
  for (const char* list : {"shop_front", "shop_front_old"})
    expect_item_from_browser(shops() / list / "expected_in_browser.txt", "", false);
}
