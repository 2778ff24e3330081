// What a page names is its wish, and not what the user wants.
#include <gtest/gtest.h>

#include "sites/sites.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"

namespace {

constexpr View link = "https://item.taobao.com/item.htm?id=7";
const Text orders = "buyertrade.taobao.com/orders.htm", description = "dscnew.taobao.com/i1/7.desc";

// Who is signed in, and closes each window that he doesn't know.
struct Member : ItemWorld {
  Member() {
    wishes.options.review_pictures = wishes.options.mobile_description = false;
    http->cookies().put({{.domain = ".taobao.com", .name = "user", .value = "7"},
                         {.domain = ".taobao.com", .name = "_m_h5_tk", .value = "ab12_1700000000"}});
  }
  BrowserPage get(const PageRequest& request, std::stop_token) override {
    shown.push_back(request.address);
    return {.end = BrowserPage::End::closed};
  }
  std::vector<Text> shown;
};

Text cookies_at(const TestShop& shop, View address) {
  Text cookies = "not asked";
  for (const SeenRequest& request : shop.requests())
    if (request.host + before(request.path, "?") == address) cookies = request.header("Cookie");
  return cookies;
}

Text older_page(View description_address) {
  return "<title>杯子-淘宝网</title><ul id=\"J_UlThumb\"><li><img "
         "data-src=\"//img.alicdn.com/1.jpg_50x50.jpg\">"
         "</li></ul><script>g={\"descriptionUrl\":\"//evil.com/open\",\"descUrl\":\"" +
         Text(description_address) + "\"}</script>";
}

TEST(HostilePages, ReadNothingThatOnlyTheUserSees) {
  const struct {
    Text named, leads_to, login;
  } cases[] = {
      {orders, "", ""},
      {"evil.com/a", "https://" + orders, ""},
      {description, "", "_m_h5_tk=ab12_1700000000; user=7"},  // it may want to see who asks
      {"dscnew.taobao.com/away", "https://" + orders, ""},
      {"h5api.m.taobao.com/h5/mtop.trade.order.delete/1.0/?appKey=12574478&api=mtop.trade.order.delete", "",
       ""},
  };
  for (const auto& [named, leads_to, login] : cases) {
    SCOPED_TRACE(named);
    TestShop shop("none");
    shop.page(link, older_page("//" + named));
    shop.page("evil.com/open", "<p><img src='http://evil.com/s?");
    for (const Text& page : {orders, description}) shop.page(page, "<p>收货人：小满 13800000000</p>'");
    if (!leads_to.empty()) shop.redirect(named, leads_to);
    Member user;
    user.run(download_taobao_family_item, link);
    EXPECT_EQ(cookies_at(shop, leads_to.empty() ? before(named, "?") : orders), login);
    for (const SeenRequest& request : shop.requests())
      EXPECT_FALSE(contains_any(request.path, {"138", "&sign="})) << request;
  }
}

TEST(HostilePages, OpenNoWindow) {
  const Text newer =
      R"(<title>杯子-淘宝网</title><script>window.__ICE_APP_CONTEXT__={"loaderData":{"home":{"data":{"res":{"item":{)"
      R"("itemId":"7","title":"杯子","images":["//img.alicdn.com/1.jpg"],"pcADescUrl":"https://)" +
      orders + R"("}}}}}};</script>)";
  for (const Text& page : {older_page("//evil.com/check"), newer}) {
    TestShop shop("none");
    shop.page(link, page);
    shop.page("evil.com/check", R"({"rgv587_flag":"sm","url":"https://evil.com/login"})");
    Member user;
    user.run(download_taobao_family_item, link);
    EXPECT_EQ(user.shown, std::vector<Text>{});
  }
}

TEST(HostilePages, WithEndlessNumbersAreRead) {
  const Text endless(200'000, '1');
  const struct {
    const Site& site;
    View link;
    Text page, large;
  } cases[] = {
      {download_vip_item, "https://detail.vip.com/detail-1-2.html",
       "<title>围巾_唯品会</title><div class=\"pic-sliderwrap\"><img src=\"//a.vpimg2.com/1.jpg\"></div>"
       "<div class=\"dc-img-detail\">_" +
           endless + "<img src=\"//a.vpimg2.com/a_1_95X120_90.jpg\"></div>",
       "a.vpimg2.com/a_1.jpg"},
      {download_ebay_item, "https://www.ebay.com/itm/12",
       "<div class=\"ux-image-carousel-item\"><img src=\"https://i.ebayimg.com/images/g/a/s-l" + endless +
           ".webp\"></div>",
       "i.ebayimg.com/images/g/a/s-l1600.jpg"},
      {download_etsy_listing, "https://www.etsy.com/listing/12/ring",
       "<ul><li data-carousel-pane><img src=\"https://i.etsystatic.com/1/il_75x" + endless +
           ".2_k.jpg\"></li>",
       "i.etsystatic.com/1/il_fullxfull.2_k.jpg"},
      {download_amazon_item, "https://www.amazon.com/dp/B01",
       "<link rel=\"canonical\" href=\"https://www.amazon.com/dp/B01\"><script>var d = {'colorImages': "
       "{'initial': [{\"hiRes\":null,\"thumb\":\"https://m.media-amazon.com/images/I/2._AC_US40_" +
           endless + "_.jpg\"}]}};</script>",
       "m.media-amazon.com/images/I/2._SL1500_.jpg"},
  };
  for (const auto& [site, link, page, large] : cases) {
    TestShop shop("none");
    shop.page(link, page);
    ItemWorld world;
    world.wishes.options.other_pictures = false;
    world.run(site, link);
    EXPECT_EQ(shop.requests_for(large), 1) << link;
  }
}

}  // namespace
