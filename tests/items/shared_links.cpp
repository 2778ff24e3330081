/*
 * Follows shared short links through a TestShop that plays all the sites, and checks which item
 * address, or which message, comes out. The link goes through World::follow to follow_shared_link,
 * which asks the prepared pages one after another. World also stands in for the browser, which is
 * opened when the client's own request is refused or answered with a check. Besides the result,
 * the tests count requests and browser openings and look at the cookies sent, because what must
 * not be asked matters as much as the answer. Some tests keep one World for several links, since
 * it carries the state between them.
 */
#include "visit/shared_links.h"

#include <gtest/gtest.h>

#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"

namespace {

// An ItemWorld that is its own browser: it hands itself to follow_shared_link, and get() answers
// at once with a prepared address. No page content is returned, so whatever follows depends on the
// address alone.
struct World : ItemWorld {
  SharedLink follow(View link) { return follow_shared_link({*this, *http, *this, {}, sites}, link); }
  BrowserPage get(const PageRequest&, std::stop_token) override {
    ++asked;
    return {.address = ends_at};
  }
  Text ends_at;  // where the browser is led
  // Counts the openings of the browser. Requests by the client are counted by the shop instead.
  int asked = 0;
};

struct Hop {
  Text address, answer;  // a page, or "-> " and where a redirect leads
};

// Prepares the hops in the shop and follows the link in a new World, so that cookies and rests of
// one case do not reach the next.
SharedLink follow(TestShop& shop, const std::vector<Hop>& hops, View link) {
  // The arrow and its space are three characters, so substr(3) leaves the target: "-> /d/2"
  // redirects to /d/2.
  for (const auto& [address, answer] : hops)
    answer.starts_with("-> ") ? shop.redirect(address, answer.substr(3)) : shop.page(address, answer);
  return World().follow(link);
}

}  // namespace

// As the sites answer. What lies behind the item's address is never asked: it may be a login.
TEST(SharedLinks, LeadToTheItem) {
  // The next address may stand in a redirect, a script variable, a refresh tag, an app link in a
  // frame, or encoded in a parameter of another address. In the s.click.taobao.com case the
  // redirect goes to a t_js page, but its tu parameter already holds the next address, so that
  // page is not asked: two hops, two requests. The jd.com risk page is passed over in the same way
  // by its returnurl.
  const struct {
    Text link;
    // The pages that must be asked, one request each. The list is empty where the link itself
    // carries the item's address, as origin_link does in the shopee.vn case.
    std::vector<Hop> hops;
    // The full address expected. Some sites get a short standard form: goodsId=34 and brandId=12
    // become detail-12-34.html. Others keep their query as it came, tokens included.
    Text item;
  } cases[] = {
      {"https://e.tb.cn/h.hX1?tk=Ab12",
       {{"e.tb.cn/h.hX1",
         "<!DOCTYPE html><html><head><meta charset=\"utf-8\"><title>淘宝</title><script>window.g_config={};\n"
         "var extra = {\"urlType\":\"item\"};\n  var url = 'https://item.taobao.com/item.htm?ut_sk=1.Ya_217"
         "&sourceType=item&id=967494320598&price=12.2&suid=5F';\n var isIOS = "
         "false;</script></head></html>"}},
       "https://item.taobao.com/item.htm?id=967494320598"},
      {"https://m.tb.cn/h.5abc",
       {{"m.tb.cn/h.5abc",
         "<script> var url = 'https://detail.tmall.com/item.htm?id=66&ut_sk=1'; </script>"}},
       "https://detail.tmall.com/item.htm?id=66"},
      {"https://s.click.taobao.com/AbCd",
       {{"s.click.taobao.com/AbCd",
         "-> https://s.click.taobao.com/t_js?tu=https%3A%2F%2Fs.click.taobao.com%2Ft%3Fe%3Dm%253D2%26ref%3D"},
        {"s.click.taobao.com/t?e=m%3D2", "-> https://item.taobao.com/item.htm?ali_trackid=2&id=967"}},
       "https://item.taobao.com/item.htm?id=967"},
      {"https://qr.1688.com/s/Ab1",
       {{"qr.1688.com/s/Ab1",
         "<html><body><script>var "
         "u=\"wireless1688://ma.m.1688.com/plugin?url=https%3A%2F%2Fm.1688.com%2Foffer"
         "%2F945020396141.html%3Fspm%3Da%26offerId%3D945020396141&amp;src=qr\";</script></body></html>"}},
       "https://detail.1688.com/offer/945020396141.html"},
      {"https://qr.1688.com/share.html?secret=X",
       {{"qr.1688.com/share.html",
         "<iframe style='display:none' src=\"wireless1688://ma.m.1688.com/offer?id=841393674653.html?offerId="
         "841393674653&amp;amp;__zhi_token=a\"></iframe>"}},
       "https://detail.1688.com/offer/841393674653.html"},
      {"https://3.cn/2Abc",
       {{"3.cn/2Abc", "-> https://item.m.jd.com/product/1007.html?utm_source=iosapp&gx=RnA"}},
       "https://item.jd.com/1007.html"},
      {"https://3.cn/2Abd?jkl=@x1@",
       {{"3.cn/2Abd",
         "<html><head><meta content=\"0; URL=https://item.m.jd.com/product/1008.html?gx=1\" "
         "http-equiv=\"refresh\"></head></html>"}},
       "https://item.jd.com/1008.html"},
      {"https://3.cn/2Abe",
       {{"3.cn/2Abe",
         "-> https://cfe.m.jd.com/privatedomain/risk_handler/03101900/?returnurl=https%3A%2F%2Fitem.m.jd.com"
         "%2Fproduct%2F1009.html%3Fgx%3D1&rpid=rp-1"}},
       "https://item.jd.com/1009.html"},
      {"https://u.jd.com/kM1",
       {{"u.jd.com/kM1", "<script>var hrl='https://u.jd.com/jda?e=&p=AyI&a=';location.replace(hrl)</script>"},
        {"u.jd.com/jda", "-> https://union-click.jd.com/jdc?e=&p=AyI"},
        {"union-click.jd.com/jdc", "-> //item.jd.com/1010.html?cu=true"}},
       "https://item.jd.com/1010.html"},
      {"https://mobile.yangkeduo.com/goods.html?ps=Xy7",
       {{"mobile.yangkeduo.com/goods.html",
         "-> /goods1.html?goods_id=1012262932814&page_from=35&_oak_share_time=1"}},
       "https://mobile.yangkeduo.com/goods1.html?goods_id=1012262932814&page_from=35&_oak_share_time=1"},
      {"https://mobile.pinduoduo.com/goods2.html?ps=Xy8",  // its own page shows the login
       {{"mobile.yangkeduo.com/goods2.html",
         "-> /login.html?from=https%3A%2F%2Fmobile.yangkeduo.com%2Fgoods2.html"
         "%3Fps%3DXy8"}},
       "https://mobile.yangkeduo.com/goods2.html?ps=Xy8"},
      {"https://p.pinduoduo.com/AbC",
       {{"p.pinduoduo.com/AbC",
         "-> https://mobile.yangkeduo.com/duo_coupon_landing.html?goods_id=740502588926&pid=1&goods_sign=a"}},
       "https://mobile.yangkeduo.com/goods.html?goods_id=740502588926&pid=1&goods_sign=a"},
      {"http://xhslink.com/m/Ab1",
       {{"xhslink.com/m/Ab1", "-> http://xhslink.com/o/9"},
        {"xhslink.com/o/9",
         "-> "
         "https://www.xiaohongshu.com/discovery/item/6612aa34000000001b00c0de?xsec_token=AB-c=&type=normal"}},
       "https://www.xiaohongshu.com/discovery/item/6612aa34000000001b00c0de?xsec_token=AB-c=&type=normal"},
      {"https://k.youshop10.com/Ab1",
       {{"k.youshop10.com/Ab1", "-> https://weidian.com/item.html?spider=seller&itemID=7781230000"}},
       "https://weidian.com/item.html?itemID=7781230000"},
      {"https://j.youzan.com/AbC",
       {{"j.youzan.com/AbC",
         "<script>window.location.href = 'https://shop123.m.youzan.com/wscgoods/detail/"
         "2xc9k?dc_ps=1';</script>"}},
       "https://shop123.m.youzan.com/wscgoods/detail/2xc9k?dc_ps=1"},
      {"https://sugs.suning.com/AbC",
       {{"sugs.suning.com/AbC", "-> https://m.suning.com/product/0070067092/58.html?utm_source=share"}},
       "https://product.suning.com/0070067092/58.html"},
      {"https://v.douyin.com/AbC/",
       {{"v.douyin.com/AbC/",
         "-> "
         "https://haohuo.jinritemai.com/ecommerce/trade/detail/index.html?alkey=1&goods_detail=%7B%22title%22"
         "%3A%22%E8%A3%99%22%7D&id=3818580136710766755"}},
       "https://haohuo.jinritemai.com/ecommerce/trade/detail/index.html?alkey=1&goods_detail=%7B%22title%22"
       "%3A%22%E8%A3%99%22%7D&id=3818580136710766755"},
      {"https://a.co/d/0aB",
       {{"a.co/d/0aB", "-> https://www.amazon.com/dp/B0966H25Z8?ref=cm_sw_r_cp"}},
       "https://www.amazon.com/dp/B0966H25Z8?ref=cm_sw_r_cp"},
      {"https://link.amazon/B0aB1cD2e",
       {{"link.amazon/B0aB1cD2e", "-> https://www.amazon.com/Linen-Shirt/dp/B0966H25Z8/?tag=x"}},
       "https://www.amazon.com/Linen-Shirt/dp/B0966H25Z8/?tag=x"},
      {"https://amzn.in/d/0aB",
       {{"amzn.in/d/0aB", "-> https://www.amazon.in/dp/B0966H25Z8?ref=cm"}},
       "https://www.amazon.in/dp/B0966H25Z8?ref=cm"},
      {"https://s.lazada.com.my/s.0aB",
       {{"s.lazada.com.my/s.0aB", "-> https://www.lazada.com.my/products/cup-i3001-s4.html?dsource=share"}},
       "https://www.lazada.com.my/products/cup-i3001-s4.html?dsource=share"},
      {"https://etsy.me/3aB",  // Etsy itself refuses programs
       {{"etsy.me/3aB", "-> https://www.etsy.com/listing/1201/linen-cup?utm_source=Copy"}},
       "https://www.etsy.com/listing/1201/linen-cup?utm_source=Copy"},
      {"https://www.alibaba.com/x/B2XYex?ck=pdp",
       {{"www.alibaba.com/x/B2XYex",
         "-> https://spanish.alibaba.com/product-detail/subject-1601952873179.html?from=share"}},
       "https://spanish.alibaba.com/product-detail/subject-1601952873179.html?from=share"},
      {"https://s.tb.cn/h.5abd",
       {{"s.tb.cn/h.5abd", "<script>var url = 'https://item.taobao.com/item.htm?id=67&ut_sk=1';</script>"}},
       "https://item.taobao.com/item.htm?id=67"},
      {"https://dj.1688.com/ci_bb?a=123&e=Xy.Z",
       {{"dj.1688.com/ci_bb", "-> https://m.1688.com/offer/673532698422.html?tracelog=p4p"}},
       "https://detail.1688.com/offer/673532698422.html"},
      {"https://click.simba.taobao.com/cc_im?p=%B2%E8&s=7&k=9&e=Ab",
       {{"click.simba.taobao.com/cc_im", "-> https://detail.tmall.com/item.htm?ali_refid=a3_4&id=68"}},
       "https://detail.tmall.com/item.htm?id=68"},
      {"https://ebay.us/m/AbC",
       {{"ebay.us/m/AbC", "-> https://www.ebay.com/itm/117298301199?mkcid=16"}},
       "https://www.ebay.com/itm/117298301199?mkcid=16"},
      {"https://a.aliexpress.com/_mAbC",
       {{"a.aliexpress.com/_mAbC",
         "-> "
         "https://star.aliexpress.com/share/share.htm?redirectUrl=https%3A%2F%2Fvi.aliexpress.com%2Fitem%2F"
         "1005006.html%3Fsrc%3Dapp&platform=AE"}},
       "https://vi.aliexpress.com/item/1005006.html?src=app"},
      {"https://s.click.aliexpress.com/e/_oAbC",
       {{"s.click.aliexpress.com/e/_oAbC",
         R"(<script>location.href="https:\/\/fr.aliexpress.com\/item\/1005007.html?aff=1"</script>)"}},
       "https://fr.aliexpress.com/item/1005007.html?aff=1"},
      {"https://vn.shp.ee/AbC",
       {{"vn.shp.ee/AbC", "-> https://shopee.vn/Vay-dam-i.111.222?is_from_login=true"}},
       "https://shopee.vn/Vay-dam-i.111.222?is_from_login=true"},
      {"https://s.shopee.vn/"
       "an_redir?origin_link=https%3A%2F%2Fshopee.vn%2Fproduct%2F111%2F222&affiliate_id=1",
       {},
       "https://shopee.vn/product/111/222"},
      {"https://t.vip.com/AbC",
       {{"t.vip.com/AbC", "-> https://mst.vip.com/uploadfiles/a.php?wapid=1&goodsId=34&brandId=12"}},
       "https://detail.vip.com/detail-12-34.html"},
  };
  for (const auto& [link, hops, item] : cases) {
    TestShop shop("none");
    const SharedLink shared = follow(shop, hops, link);
    EXPECT_EQ(shared.address, item);
    EXPECT_EQ(shared.problem, "") << shared.problem;
    // As many requests as hops means that each prepared page was asked and that the item's own
    // address was not.
    EXPECT_EQ(shop.requests().size(), hops.size()) << link;
  }
}

// A link that leads to no item must say what it leads to instead. The address reached decides
// this, even where the page behind it wants a login: the shop365 case ends in a redirect to the
// login and still reports a shop.
TEST(SharedLinks, SayWhatElseTheyLeadTo) {
  const struct {
    Text link;
    std::vector<Hop> hops;
    // A part of the message, not all of it: second-hand goods, a shop, a promotion, a video, an
    // expired link, or a login or check being wanted.
    View problem;
  } cases[] = {
      {"https://m.tb.cn/h.5a",
       {{"m.tb.cn/h.5a", "<script>var url = 'https://h5.m.goofish.com/item?id=8123&ut_sk=1';</script>"},
        {"h5.m.goofish.com/item", "<title>闲鱼</title>"}},
       "二手商品"},
      {"https://qr.1688.com/s/Ab2",
       {{"qr.1688.com/s/Ab2", "<iframe src=\"wireless1688://ma.m.1688.com/shop?memberId=b2b-22\"></iframe>"}},
       "店铺"},
      {"https://k.youshop10.com/Ab2",
       {{"k.youshop10.com/Ab2", "-> https://weidian.com/?userid=12"},
        {"weidian.com/", "<title>茶铺</title>"}},
       "店铺"},
      {"https://m.tb.cn/h.5b",
       {{"m.tb.cn/h.5b", "<script>var url = 'https://shop365.taobao.com/?ut_sk=1';</script>"},
        {"shop365.taobao.com/",
         "-> "
         "https://login.taobao.com/member/"
         "login.jhtml?redirectURL=https%3A%2F%2Fshop365.taobao.com%2F%3Fut_sk%3D1"}},
       "店铺"},
      {"https://p.pinduoduo.com/Ab2",
       {{"p.pinduoduo.com/Ab2", "-> https://mobile.yangkeduo.com/promotion_op.html?type=21&id=8"},
        {"mobile.yangkeduo.com/promotion_op.html",
         "<title>限时秒杀</title><script>function back() { location.href = '/index.html'; }</script>"}},
       "活动"},
      {"https://v.douyin.com/Ab2/",
       {{"v.douyin.com/Ab2/", "-> https://www.iesdouyin.com/share/video/731/?region=CN"},
        {"www.iesdouyin.com/share/video/731/", "<title>抖音</title><script>location.href='/home'</script>"}},
       "视频"},
      {"https://dj.1688.com/ci_king?e=1",
       {{"dj.1688.com/ci_king", "-> https://shop900.1688.com/page/index.html"},
        {"shop900.1688.com/page/index.html", "<title>茶铺</title>"}},
       "店铺"},
      {"https://etsy.me/3aC",
       {{"etsy.me/3aC", "-> https://www.etsy.com/shop/Cups"},
        {"www.etsy.com/shop/Cups", "<title>Cups</title>"}},
       "店铺"},
      {"https://3.cn/2Ab", {{"3.cn/2Ab", "<title>京东</title>"}}, "已失效"},
      {"https://3.cn/404", {}, "已失效"},
      {"https://u.jd.com/Ab",
       {{"u.jd.com/Ab", "-> https://passport.jd.com/new/login.aspx?ReturnUrl=a"}},
       "要求登录或验证"},
      {"https://a.co/d/1", {{"a.co/d/1", "-> /d/2"}, {"a.co/d/2", "-> /d/1"}}, "要求登录或验证"},
  };
  for (const auto& [link, hops, problem] : cases) {
    TestShop shop("none");
    const SharedLink shared = follow(shop, hops, link);
    EXPECT_TRUE(contains(shared.problem, problem)) << link << shared.problem;
    // A link without prepared hops, such as 3.cn/404, is still asked once, hence the lower bound
    // of 1.
    EXPECT_EQ(shop.requests().size(), std::max<std::size_t>(hops.size(), 1)) << link;
  }
}

// Status 429 and 567 both mean that the site wants a rest.
TEST(SharedLinks, AreNotAskedAgainWhereTheSiteWantsARest) {
  for (const int status : {429, 567}) {
    TestShop shop("none");
    shop.answer("m.tb.cn/h.5a", {.status = status});
    // One World for both links, because it has to remember the rest. With a new one for each link
    // the second would be asked as well.
    World world;
    for (const View link : {"https://m.tb.cn/h.5a", "https://m.tb.cn/h.5b"})
      EXPECT_TRUE(contains(world.follow(link).problem, "访问太频繁"));
    // The second link gets the same message without a request, although it is another address on
    // that host.
    EXPECT_EQ(shop.requests().size(), 1u);
  }
}

// Each short link host gets the cookies of its own domain, but the address behind the last one
// must be asked without any, since a request with the login could act in the user's name.
TEST(SharedLinks, TakeTheUsersLoginToOtherShortLinksAlone) {
  TestShop shop("none");
  shop.page("m.tb.cn/h.5c", "<script>var url = 'https://s.click.taobao.com/t?e=1';</script>");
  // This host also belongs to .taobao.com, so matching by domain alone would send it the cookie
  // user=2.
  shop.redirect("s.click.taobao.com/t", "https://trade.taobao.com/delete?id=1");
  World world;
  world.http->cookies().put({{.domain = ".tb.cn", .name = "user", .value = "1"},
                             {.domain = ".taobao.com", .name = "user", .value = "2"}});
  // The result does not matter here, only the requests recorded by the shop.
  world.follow("https://m.tb.cn/h.5c");
  Text sent;
  for (const SeenRequest& request : shop.requests())
    sent += request.host + " " + request.header("Cookie") + "|";
  // Gives hosts, order and cookies in one string. Nothing between the last host and its bar means
  // that no cookie was sent.
  EXPECT_EQ(sent, "m.tb.cn user=1|s.click.taobao.com user=2|trade.taobao.com |");
}

// The browser opens what is kept from the client. Where that leads, the client goes without a login.
TEST(SharedLinks, MayLeadOnlyBrowsersOn) {
  // The advert's address is the link followed in each case of the table; the check is a page that
  // asks for a verification instead of showing content.
  const Text advert = "https://dj.1688.com/ci_bb?a=123&e=Xy", item = "https://detail.1688.com/offer/673.html",
             check = "<title>验证码拦截</title><script src=//g.alicdn.com/punish.js></script>";
  const struct {
    Reply answer;
    // Where the browser ends, and a part of the message expected. An empty problem means that the
    // item must be found.
    Text ends_at, problem;
    // The browser is opened once unless a case says otherwise. A bare 429 gives 0, because the
    // site wants a rest; a 429 with a page in it opens the browser after all.
    int opened = 1;
  } cases[] = {
      {{.status = 403}, item + "?spm=a1", ""},
      {{.body = check}, item + "?spm=a1", ""},
      {{.status = 302, .headers = {"Location: https://sec.1688.com/query.htm?back=1"}}, item, ""},
      {{.status = 302, .headers = {"Location: https://login.1688.com/member/signin.htm"}}, item, ""},
      {{.body = "<title>1688</title><script src=//g.alicdn.com/go.js></script>"}, item, ""},
      {{.status = 403}, "https://shop900.1688.com/", "店铺"},
      {{.status = 403}, "https://www.1688.com/", "活动或其他页面"},
      {{.status = 403}, "https://login.1688.com/member/signin.htm", "要求登录或验证"},  // he closed it
      {{.status = 403}, advert, "要求登录或验证"},
      {{.status = 429}, item, "访问太频繁", 0},
      {{.status = 429, .body = "<a href=/>首页</a>"}, item, ""},  // It may be a check.
  };
  for (const auto& [answer, ends_at, problem, opened] : cases) {
    TestShop shop("none");
    shop.answer(advert, answer);
    // A redirect to this page must count as a check too, so the browser is opened although the
    // first answer was no error.
    shop.page("sec.1688.com/query.htm", check);
    shop.page("shop900.1688.com/", "<title>茶铺</title>");
    shop.page("www.1688.com/", "<title>1688</title>");
    World world;
    // The cookie is valid for all hosts under 1688.com, so leaving it out for the others has to be
    // a decision of the code under test.
    world.http->cookies().put({{.domain = ".1688.com", .name = "user", .value = "1"}});
    world.ends_at = ends_at;
    const SharedLink found = world.follow(advert);
    // Holds in both directions: the item is found exactly where no problem is expected. An end at
    // 673.html?spm=a1 must also lose its query to be equal.
    EXPECT_EQ(found.address == item, problem.empty()) << found.address;
    EXPECT_TRUE(problem.empty() ? found.problem.empty() : contains(found.problem, problem)) << found.problem;
    EXPECT_EQ(world.asked, opened) << answer.status;
    for (const SeenRequest& request : shop.requests())
      EXPECT_EQ(request.header("Cookie").empty(), request.host != "dj.1688.com") << request;
  }
  // This shop has no page for the link, and the address where the browser ends must come back
  // unchanged as the item's.
  const TestShop shop("none");
  World world;
  world.ends_at = "https://www.alibaba.com/product-detail/subject-1601952873179.html";
  EXPECT_EQ(world.follow("https://www.alibaba.com/x/B2?ck=pdp").address, world.ends_at);
}

// Two links to one host share a World whose browser comes back without having got any further.
TEST(SharedLinks, ShowOnlyOnePageThatMayBeACheck) {
  struct PasserBy : World {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      // Adds 1 only if the profile does not let by a page that holds no more than a link. An
      // opening with a profile that does so adds 0.
      asked += !request.profile.was_let_by({}, "<a href=/>?</a>");
      // The address is the one asked for, so the link has led nowhere and the message about a
      // login or check is expected.
      return {.end = BrowserPage::End::let_by, .address = request.address};
    }
  };
  TestShop shop("none");
  // Prepared without a query, so it answers for both e=1 and e=2.
  shop.answer("dj.1688.com/ci_bb", {.status = 403});
  PasserBy world;
  for (const View link : {"https://dj.1688.com/ci_bb?e=1", "https://dj.1688.com/ci_bb?e=2"})
    EXPECT_TRUE(contains(world.follow(link).problem, "要求登录或验证"));
  // The second link may not show such a page again: either the browser stays closed, or its
  // profile already lets the page by.
  EXPECT_EQ(world.asked, 1);
}
