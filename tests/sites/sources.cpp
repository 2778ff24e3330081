// Shops that tell the same thing in several places.
#include <gtest/gtest.h>

#include "sites/sites.h"
#include "tests/support/item_world.h"
#include "tests/support/test_picture.h"
#include "tests/support/test_shop.h"
#include "toolkit/html.h"

namespace {

std::string folder_of(const ItemWorld& world, const std::string& name) {
  for (const std::string& file : world.files())
    if (file.ends_with("/" + name)) return file.substr(0, file.size() - name.size());
  return "no " + name;
}

TEST(Sources, OfTheDescriptionAreTriedInTurn) {
  const View suning = "https://product.suning.com/1_2.html", tianhong = "https://www.tianhong.cn/item-3.html",
             yahoo = "https://tw.mall.yahoo.com/item/pen-p1";
  struct {
    const Site& site;
    View link, page, description;  // as the page with remote pictures shows it
    std::string file = "001.jpg";  // beside that page
  } const cases[] = {
      {download_suning_item, suning,
       R"(<script>x = {"html":"<img onload=\"a>b\" src2=\"\/\/s.com\/a.jpg\"><\/div>","hasphonedetail":"0"}</script>)",
       R"(<img src="http://s.com/a.jpg">)"},
      {download_suning_item, suning,
       R"(<div moduleId=1><div>空调</div><img src2="//s.com/a.jpg"></div><div moduleId=2> <div style="text-align: center;">&nbsp;</div></div>)",
       R"(<div moduleId=1><div>空调</div><img src="http://s.com/a.jpg"></div><div moduleId=2></div>)"},
      {download_suning_item, suning, R"(<div moduleId=1>&nbsp;</div><img src2="//s.com/a.jpg">)",
       R"(<img src="http://s.com/a.jpg">)"},
      {download_suning_item, suning,
       R"(<div class="pro-detail-pics"><video src="https://s.com/a.mp4"></video><i class="d-icon"></i></div>)"
       R"(<script></script> <p><img src="//s.com/a.jpg"></p> </div>)",
       R"(<img src="http://s.com/a.jpg">)", "2_B.mp4"},
      {download_yahoo_tw_mall_item, yahoo,
       R"(Yahoo<center><br><center>鋼筆</center><img src="//y.com/a.jpg"></center><img src="//y.com/b.jpg">)",
       R"(<center>鋼筆</center><img src="https://y.com/a.jpg">)"},
      {download_yahoo_tw_mall_item, yahoo,
       R"(Yahoo<div class="pic"><div>鋼筆</div><img src="//y.com/a.jpg"></div><img src="//y.com/b.jpg">)",
       R"(<div>鋼筆</div><img src="https://y.com/a.jpg">)"},
      {download_tianhong_item, tianhong,
       R"(<title>毛巾</title><html><title></title><body><img src="//t.cn/a.jpg"></body></html>)",
       R"(<img src="http://t.cn/a.jpg">)"},
  };
  for (const auto& told : cases) {
    TestShop shop("none");
    shop.page(told.link, R"(<ul class="imgzoom-thumb-main"><li src-large="//s.com/1.jpg"></ul>)"
                         R"(<ul class="itemlist"><li data-lsrc="//y.com/1.jpg"></ul>)"
                         R"(<div style="position:absolute"><img src="//t.cn/1.jpg"><div class="fr"></div>)" +
                             Text(told.page));
    shop.page("www.tianhong.cn/catalog/product_detail_ajax!refreshPic.html",
              "<title>Powered By Tianhong</title><body><img src=\"//t.cn/b.jpg\"></body>");
    ItemWorld world;
    EXPECT_TRUE(world.run(told.site, told.link).finished());
    const std::string page = "远程详情页.html", folder = folder_of(world, page);
    EXPECT_EQ(read_text(world.wishes.options.save_folder / folder / page), saved_page(told.description));
    EXPECT_EQ(folder_of(world, told.file), folder);
  }
}

TEST(Sources, OfAlibabasNumberAreTheLinkAndThePage) {
  const Text page = "spanish.alibaba.com/product-detail/Ceramic-Travel-Mug-1600987654321.html";
  for (const Text& link : {page, Text("www.alibaba.com/mugs/Ceramic-Travel-Mug-2024.html")}) {
    TestShop shop("alibaba_intl_today");
    shop.page(link, read_text(shops() / "alibaba_intl_today" / page));
    ItemWorld world;
    EXPECT_TRUE(world.run(download_alibaba_intl_item, "https://" + link).finished());
    EXPECT_NE(folder_of(world, "002.jpg"), "no 002.jpg") << link;
  }
}

TEST(Sources, OfPicturesAreTriedInTurn) {
  struct {
    const Site& site;
    View page;
    std::set<std::string> pictures;  // as the server was asked for them
  } const cases[] = {
      {download_okbuy_item,
       R"(好乐买<a class="zoomPicFlag" href="//x.com/nbn/s59_59_crop/a.jpg"></a> <a href="//x.com/shop.jpg"></a>)"
       R"(<a class="zoomPicFlag" href="//x.com/b.jpg"></a>)",
       {"x.com/a.jpg", "x.com/b.jpg"}},
      {download_13qh_goods,
       R"(俏货网<ul class="thumb-cont clearfix"><li big="//x.com/1.jpg"></ul><table><tbody><tr><td>尺码</td></tr></tbody></table><script>var sku = [{"pic":"x.com\/a_400x400.jpg",)"
       R"("text":"\"红\""},{"pic":"https:\/\/x.com\/b_40x40.jpg"}];</script>)",
       {"x.com/1.jpg", "x.com/a.jpg", "x.com/b.jpg"}},
      {download_17huo_item,
       R"(一起火<ul class="img_list"><img class="lit_img" src="//x.com/a.jpg_80x80.jpg"></ul>)",
       {"x.com/a.jpg"}},
  };
  for (const auto& told : cases) {
    TestShop shop("none");
    shop.page("shop.com/goods/1.html", told.page);
    ItemWorld world;
    world.run(told.site, "http://shop.com/goods/1.html");
    std::set<std::string> asked;
    for (const SeenRequest& request : shop.requests())
      if (request.host == "x.com") asked.insert(request.host + request.path);
    EXPECT_EQ(asked, told.pictures);
  }
}

TEST(Sources, AnArticleThatCantBeReadKeepsItsLink) {
  const struct {
    const Site& site;
    View link, page;
  } cases[] = {
      {download_weixin_article, "https://mp.weixin.qq.com/s?mid=5",
       "<title></title><link href=\"//res.wx.qq.com/weixin.css\">"
       "<img src=\"//res.wx.qq.com/warn.png\">该内容已被发布者删除"},
      {download_weixin_article, "https://mp.weixin.qq.com/s/AbC",
       "<meta property=\"og:title\" content=\"春季\"><img "
       "src=\"//mmbiz.qpic.cn/mmbiz_jpg/COVER/0?wx_fmt=jpeg\">"
       "<script>window.item_show_type = '8'; window.msg_title = '春季';"
       "window.picture_page_info_list = unpack('eJzT0yMAAGTvBe8=');</script>"},
      {download_xiaohongshu_note, "https://www.xiaohongshu.com/explore/5",
       R"(<title>小红书 - 你的生活兴趣社区</title><script>a={"user":{"desc":""},"note":{"noteDetailMap":{}},)"
       R"("feeds":[{"noteCard":{"cover":{"urlDefault":"http://sns.xhscdn.com/other.jpg"}}}]}</script>)"},
  };
  for (const auto& told : cases) {
    TestShop shop("none");
    shop.page(told.link, told.page);
    ItemWorld world;
    EXPECT_FALSE(world.run(told.site, told.link).finished());
    EXPECT_TRUE(world.files().empty());
  }
}

TEST(Sources, APictureThatIsGoneFromAPostIsTold) {
  TestShop shop("weixin_pictures_old");
  shop.answer("mmbiz.qpic.cn/mmbiz_jpg/DDD/0", {.status = 404});
  ItemWorld world;
  const Outcome outcome = world.run(download_weixin_article, "http://mp.weixin.qq.com/s?mid=2247");
  EXPECT_EQ(outcome.failed, 1);
  EXPECT_EQ(folder_of(world, "001.jpg"), "一周穿搭/");
}

TEST(Sources, ADescriptionThatDoesNotComeIsTold) {
  struct {
    const Site& site;
    std::string pages;
    View link, interface;
    int status;
    bool finished;  // gone for good: a later try would be in vain
  } const cases[] = {
      {download_9ji_item, "9ji", "https://www.9ji.com/product/42.html",
       "www.9ji.com/web/api/sc/products/detailIntroduction/v2", 503, false},
      {download_xiaomi_youpin_item, "youpin", "https://www.xiaomiyoupin.com/detail?gid=42",
       "www.xiaomiyoupin.com/app/shop/content", 503, false},
      {download_gome_item, "gome", "https://item.gome.com.cn/A1-2.html", "desc.gome.com.cn/1.html", 404,
       true},
      {download_suning_item, "suning", "https://product.suning.com/0070067092/115558.html",
       "product.suning.com/pds-web/ajax/itemUniqueInfo_000000000115558_.html", 404, true},
      {download_ule_item, "ule", "http://www.ule.com/item/308.html", "static.ule.com/308.html", 404, true},
      {download_dangdang_item, "dangdang", "http://product.dangdang.com/25.html", "product.dangdang.com/",
       404, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.pages);
    TestShop shop(c.pages);
    shop.answer(c.interface, {.status = c.status, .body = "busy"});
    ItemWorld world;
    EXPECT_EQ(world.run(c.site, c.link).finished(), c.finished);
    EXPECT_EQ(shop.requests_for(c.interface), c.finished ? 1 : 3);
    EXPECT_TRUE(contains(world.status_lines.back(), "失败"));
    EXPECT_EQ(folder_of(world, "详情.html"), "no 详情.html");
  }
}

TEST(Sources, WhatNoAnswerHoldsIsMissing) {
  const Text page = "https://shop1.youzan.com/wscgoods/detail/3nv?x=1",
             shared = "https://h5.youzan.com/v2/goods/3nv";
  TestShop shop("youzan_today");
  shop.redirect(shared, page);
  for (const Text& link : {page, shared}) {
    ItemWorld world;
    const Outcome outcome = world.run(download_youzan_goods, link);
    EXPECT_TRUE(outcome.finished());
    EXPECT_EQ(outcome.failed, 1);
    EXPECT_TRUE(contains(world.status_lines.back(), "描述"));
    const std::string folder = "大米／5kg/", main = folder + "主图/";
    EXPECT_EQ(world.files(), (std::set{main + "1.jpg", main + "2.png", folder + "大米／5kg.url"}));
  }
}

TEST(Sources, SmallerCopiesComeOnlyWhereTheWholePicturesAreRefused) {
  const Text pictures = "qimg.xiaohongshu.com/", main = pictures + "material_space/cream-1.jpg",
             described = pictures + "arkgoods/use.jpg",
             link = "https://www.xiaohongshu.com/goods-detail/65a1b2c3d4e5f60001abcdef";
  TestShop shop("xiaohongshu_today");
  for (const Text& picture : {main, described}) shop.answer(picture, {.status = 403, .body = "sign"});
  for (const Text& copy :
       {main + "?imageView2/2/w/1080/format/jpg", described + "?imageMogr2/thumbnail/720x/quality/80"})
    shop.answer(copy, {.body = test_picture(90, 90), .type = "image/jpeg"});
  shop.answer("mall.xiaohongshu.com/api/store/jpd/edith/detail/h5/toc/variant",
              {.status = 461, .body = R"({"success":false,"msg":"sign"})"});
  ItemWorld world;
  const Outcome outcome = world.run(download_xiaohongshu_goods, link);
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.missing, std::vector<Text>{"属性图"});
  for (const View file : {"主图/1.jpg", "细节图/001.jpg"})
    EXPECT_TRUE(world.files().contains("玻尿酸面霜 50ml／瓶/" + Text(file)));
}

// Its older interface may be gone, and the newer one lets only members in.
TEST(Sources, ShopeeTellsMembersInTheBrowser) {
  const View link = "https://shopee.vn/universal-link?itemid=222&shopid=111",
             interface = "/api/v4/pdp/get_pc?shop_id=111&item_id=222";
  struct Member : ItemWorld {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      const Text answer =
          signed_in
              ? R"(<pre>{"data":{"item":{"item_id":222,"title":"Jacket &amp; hood","images":["vn-1_tn","vn-2@resize_w900"],)"
                R"("models":[{"title":"Black"}],"description":"Warm\nlight"}}}</pre>)"
              : R"(<pre>{"is_login":false,"error":90309999}</pre>)";
      asked.push_back(request.address);
      if (!request.profile.hint.empty()) {
        signed_in = signs_in;
        return {.end = BrowserPage::End::closed};
      }
      const bool comes = request.profile.ready(answer);
      EXPECT_NE(comes, request.profile.wants_user(answer));
      return {comes ? BrowserPage::End::ready : BrowserPage::End::unreachable, comes ? answer : "",
              request.address, 200, true};
    }
    bool signed_in = false, signs_in = true;
    std::vector<Text> asked;
  };
  for (const bool signs_in : {true, false}) {
    TestShop shop("none");
    for (const Text& picture : {Text("vn-1"), Text("vn-2")})
      shop.answer("down-vn.img.susercontent.com/file/" + picture,
                  {.body = test_picture(400, 300, picture), .type = "image/jpeg"});
    Member world;
    world.signs_in = signs_in;
    const Text data = "https://shopee.vn" + Text(interface);
    EXPECT_EQ(world.run(download_shopee_item, link).finished(), signs_in);
    EXPECT_EQ(world.asked, (std::vector<Text>{data, Text(link), data}));
    EXPECT_EQ(contains(world.status_lines.back(), "要求登录"), !signs_in);
    if (!signs_in) continue;
    EXPECT_TRUE(world.files().contains("Jacket & hood/主图/2.jpg"));
    EXPECT_TRUE(world.run(download_shopee_item, link).finished());
    EXPECT_EQ(world.asked.size(), 4u) << "who is signed in sees no login";
  }
}

// Each time that somebody shares it, Pinduoduo gives an item another link.
TEST(Sources, AnItemIsKnownByThePageToWhichItsLinksLead) {
  TestShop shop("pinduoduo_new");
  ItemWorld world;
  const Path page = shops() / "pinduoduo_new/mobile.yangkeduo.com/goods.html?ps=Xy7";
  shop.page("mobile.yangkeduo.com/goods1.html?goods_id=32", read_file(page).value());
  for (const char* link :
       {"https://mobile.yangkeduo.com/goods.html?ps=Ab1", "https://mobile.yangkeduo.com/goods.html?ps=Ab2"}) {
    shop.redirect(link, "/goods1.html?goods_id=32&page_from=35");
    EXPECT_TRUE(world.run(download_pinduoduo_item, link).finished());
  }
  for (const std::string& file : world.files()) EXPECT_FALSE(file.starts_with("Cup_2/")) << file;
}

TEST(Sources, AnItemIsGoneOnlyWhereTheShopSaysSo) {
  const View weidian = "https://weidian.com/item.html?itemID=7",
             taobao = "https://item.taobao.com/item.htm?id=7",
             xiaohongshu = "https://www.xiaohongshu.com/goods-detail/7",
             kaola = "http://goods.kaola.com/product/7.html", vvic = "https://www.vvic.com/item/7",
             gone = "已下架", unread = "商品页打开失败";
  const struct {
    const Worker worker;
    View link, asked;
    Reply reply;
    View told;
  } cases[] = {
      {download_weidian_item,
       weidian,
       "thor.weidian.com/detail/getItemInfo/1.0",
       {.body = R"({"status":{"code":831013,"message":"商品不存在"},"result":null})"},
       gone},
      {download_weidian_item,
       weidian,
       "thor.weidian.com/detail/getItemInfo/1.0",
       {.status = 404, .body = "no such interface"},
       unread},
      {download_weidian_item,
       weidian,
       "thor.weidian.com/detail/getItemInfo/1.0",
       {.body = R"({"status":{"code":2,"message":"用户登录状态已失效，请重新登录"},"result":null})"},
       unread},
      {download_taobao_family_item,
       taobao,
       taobao,
       {.body = "<meta charset=utf-8><title>淘宝网</title><h2>很抱歉，您查看的宝贝不存在</h2>"},
       gone},
      {download_taobao_family_item,
       taobao,
       taobao,
       {.body = "<meta charset=utf-8><title>淘宝网</title><script>var words = '宝贝不存在';</script>"},
       unread},
      {download_taobao_family_item,
       taobao,
       taobao,
       {.body =
            "<meta charset=utf-8><title>下架清仓 连衣裙</title><p>宝贝不存在色差</p><li>红色（已下架）</li>"},
       unread},
      {download_xiaohongshu_goods,
       xiaohongshu,
       "mall.xiaohongshu.com/api/store/jpd/edith/detail/h5/toc",
       {.body = R"({"code":-1,"success":false,"msg":"访问过于频繁"})"},
       "访问太频繁"},
      {download_kaola_item, kaola, kaola, {.status = 404}, gone},
      {download_vvic_item, vvic, "www.vvic.com/apif/item/7/detail", {.status = 404}, gone},
      {download_vvic_item, vvic, "www.vvic.com/apif/item/7/detail", {.status = 403}, "要求登录或验证"},
  };
  for (const auto& [worker, link, asked, reply, told] : cases) {
    TestShop shop("none");
    shop.page(link, "<div id=\"app\"></div>");
    shop.answer(asked, reply);
    ItemWorld world;
    EXPECT_FALSE(world.run(worker, link).finished());
    EXPECT_TRUE(contains(world.status_lines.back(), told)) << link << world.status_lines.back();
  }
}

// Its link holds the title and one picture, which lies on two servers.
TEST(Sources, DouyinShowsTheRestInItsAppAlone) {
  const Text item =
      R"({"title":"亚麻/围裙 & 口袋","img":{"url_list":["https://p3-item.ecombdimg.com/img/a~tplv-5mm-image.png",)"
      R"("https:\/\/p26-item.ecombdimg.com\/img\/a~tplv-5mm-image.png"]},"min_price":2990})";
  TestShop shop("none");
  shop.answer("p3-item.ecombdimg.com/img/a~tplv-5mm-image.png", {.status = 404});
  ItemWorld world;
  const Outcome outcome =
      world.run(download_douyin_item,
                "https://haohuo.jinritemai.com/ecommerce/trade/detail/index.html?alkey=1&goods_detail=" +
                    url_encode(item) + "&id=3818580136710766755");
  EXPECT_FALSE(outcome.finished());
  EXPECT_EQ(outcome.failed, 0);
  EXPECT_TRUE(contains(world.status_lines.back(), "抖音只在它的应用里显示其余内容"));
  EXPECT_TRUE(world.files().contains("亚麻-围裙 & 口袋/主图/1.jpg"));
}

TEST(Sources, VipsScriptsMayBringTheDescriptionLater) {
  TestShop shop("none");
  const Text link = "https://detail.vip.com/detail-12-35.html";
  shop.page(link,
            "<h1 class=\"pib-title-detail\" title=\"Scarf\"></h1><div class=\"pic-sliderwrap\">"
            "<img src=\"//a.vpimg2.com/1.jpg\"></div><div class=\"dc-img-detail\"></div>");
  ItemWorld world;
  const Outcome outcome = world.run(download_vip_item, link);
  EXPECT_TRUE(outcome.page_found);
  EXPECT_FALSE(outcome.finished());
}

constexpr View lamp = "https://www.aliexpress.com/item/1005006123456789.html";

TEST(Sources, ACheckIsNoDescription) {
  TestShop shop("aliexpress_today");
  shop.page(
      "aeproductsourcesite.alicdn.com/product/description/pc/v2/en_US/desc.htm",
      "<script>location.href=\"https://aeproductsourcesite.alicdn.com/_____tmd_____/punish?x5secdata=1\""
      "</script><!--rgv587_flag:sm-->");
  ItemWorld world;
  EXPECT_FALSE(world.run(download_aliexpress_item, lamp).finished());
}

TEST(Sources, AliExpressMayWantALogin) {
  TestShop shop("aliexpress_today");
  shop.once("acs.aliexpress.com/h5/mtop.aliexpress.pdp.pc.query/1.0/",
            {.body = R"( mtopjsonp1({"ret":["FAIL_SYS_SESSION_EXPIRED::Session expired"],"data":{}}))"});
  struct : ItemWorld {
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      shown.push_back(host_of(request.address));
      return {.end = BrowserPage::End::ready};
    }
    std::vector<Text> shown;
  } user;
  EXPECT_TRUE(user.run(download_aliexpress_item, lamp).finished());
  EXPECT_EQ(user.shown, std::vector<Text>{"login.aliexpress.com"});
}

// Which asks for an older address of the same page.
TEST(Sources, AliExpressIsTheSameInTheUsualMode) {
  TestShop shop("aliexpress_today");
  const Job job = job_for(lamp, true);
  ItemWorld world;
  EXPECT_TRUE(world.run(job.worker, job.link).finished());
  for (const View file : {"主图/2.png", "属性图/White-Gold_1.jpg", "属性图/Black_2.png", "细节图/A1.jpg"})
    EXPECT_TRUE(world.files().contains("Cordless Reading Lamp with 3 Colours/" + Text(file))) << file;
  const Path table = world.wishes.options.save_folder / to_path("SKU记录.xls");
  EXPECT_TRUE(contains(read_file(table).value(), "S4black.png\tBlack\t"));
}

// The window closes, and nobody is told to sign in once more.
TEST(Sources, BehindALoginOrCheckTheItemMayBeGone) {
  struct Member : ItemWorld {
    int asked = 0;
    BrowserPage get(const PageRequest& request, std::stop_token) override {
      const Text gone =
          R"(<script>window.rawData={"store":{"initDataObj":{"goods":null,"needLogin":false}}};</script>)";
      ++asked;
      const bool closes = request.profile.tells_why({.url = request.address}, gone);
      return {closes ? BrowserPage::End::timed_out : BrowserPage::End::closed, gone, request.address, 200};
    }
  };
  const View link = "https://mobile.yangkeduo.com/goods.html?goods_id=33";
  for (const Text page :
       {R"(<script>rawData={"store":{"initDataObj":{"needLogin":true}}}</script>)",
        R"(<script>rawData={"url":"a"}</script><script src="/js/psnl_verification_1.js">)"}) {
    TestShop shop("none");
    shop.page(link, page);
    Member world;
    EXPECT_FALSE(world.run(download_pinduoduo_item, link).finished());
    EXPECT_EQ(world.asked, 1);
    EXPECT_EQ(world.status_lines.back(), "商品已下架，链接已保留！");
  }
}

TEST(Sources, ANewerPageOfVmallMayLackTheProduct) {
  const View link = "https://www.vmall.com/product/10086.html",
             interface = "openapi.vmall.com/mcp/product/queryDisplayProductByVersion?prdId=10086";
  const struct {
    View answer, last_word;
    std::set<std::string> files;
  } cases[] = {
      {R"({"success":false,"resultCode":"50004","info":"商品不存在"})", "商品已下架，链接已保留！", {}},
      {R"({"success":true,"code":"0","displayPrdVo":{"name":"耳机","functionPhotoList":[],"gbomAttrMappings":)"
       R"({"颜色":[{"attrValue":"白","sbomCode":"26"}]},"sbomList":[{"sbomCode":"25","groupPhotoList":)"
       R"([{"photoPath":"/p/","photoName":"other.png"}]},{"sbomCode":"26","photoPath":"/p/","photoName":"w.png",)"
       R"("groupPhotoList":[{"photoPath":"/p/","photoName":"1.png"},{"photoPath":"/p/","photoName":"2.png"}]}]}})",
       "有1个文件下载失败！华为商城没有给出描述。",
       {"耳机/主图/1.png", "耳机/主图/2.png", "耳机/属性图/白.jpg", "耳机/耳机.url"}},
  };
  for (const auto& [answer, last_word, files] : cases) {
    TestShop shop("none");
    shop.page(interface, answer);
    shop.page("item.vmall.com/product/comdetail/index.html?prdId=10086",
              R"(<title>华为商城</title><script id="__NEXT_DATA__" type="application/json">)"
              R"({"props":{"pageProps":{"mainData":{"current":null},"extData":{"productRelDetailResp":)"
              R"({"querySkuPicDetailResp":{"success":false,"code":"1"}}}}}}</script>)");
    // The two hosts lead to each other until they know the visitor.
    shop.set_guard([](const SeenRequest& request) -> std::optional<Reply> {
      const bool is_www = request.host == "www.vmall.com";
      if (!is_www && (request.host != "item.vmall.com" || !request.header("Cookie").empty())) return {};
      return Reply{.status = 302,
                   .headers = {Text("Location: https://") + (is_www ? "item" : "www") +
                                   ".vmall.com/product/comdetail/index.html?prdId=10086",
                               "Set-Cookie: HWWAFSESID=5f3; path=/"}};
    });
    ItemWorld world;
    EXPECT_FALSE(world.run(download_vmall_product, link).finished());
    EXPECT_EQ(world.status_lines.back(), last_word);
    EXPECT_EQ(world.files(), files);
  }
}

TEST(Sources, AShopIsNotAskedForKindsThatItLacks) {
  const struct {
    const char* shop;
    bool Options::*ticked;
    bool asked;
  } cases[] = {
      {"1688", &Options::mobile_description, false}, {"1688", &Options::review_pictures, false},
      {"jd", &Options::other_pictures, false},       {"hznzcn", &Options::other_pictures, false},
      {"tmall", &Options::review_pictures, true},  // It has none yet.
      {"weixin", &Options::review_pictures, true},
  };
  for (const auto& [name, ticked, asked] : cases) {
    const TestShop shop(name);
    ItemWorld world;  // Its user also wants records, data packages and shortcuts.
    Options& options = world.wishes.options;
    options.main_pictures = options.sku_pictures = options.description_pictures = false;
    options.mobile_description = options.review_pictures = options.other_pictures = false;
    options.*ticked = true;
    const Job job = job_for(lines(read_text(shops() / name / "expected.txt"))[0], false);
    EXPECT_EQ(world.run(job.worker, job.link).finished(), asked) << job.link;
    EXPECT_EQ(shop.requests().empty(), !asked) << job.link;
    EXPECT_EQ(contains(world.status_lines.back(), "不支持下载您勾选的图片"), !asked) << job.link;
  }
}

}  // namespace
