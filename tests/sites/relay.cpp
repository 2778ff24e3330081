// Pages that a shop gives to nobody here: a relay that the user names gets them.
#include <gtest/gtest.h>

#include <thread>

#include "sites/sites.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"

namespace {

// Answers while the program waits.
struct RelayWorld : ItemWorld {
  explicit RelayWorld(TestShop& shop) : shop(shop) {}
  void pause(std::chrono::milliseconds time, const std::stop_token&) override {
    if (time < std::chrono::seconds(3)) return;
    for (int i = 0; i < 500 && shop.texts().empty(); ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    ASSERT_FALSE(shop.texts().empty());
    const Text text = shop.texts().back(), id = before(text, "|||");
    EXPECT_GT(id.size(), 30u) << "one could guess where the page lies";
    if (text == id + "|||http://apiv2.yangkeduo.com/goods/7")
      shop.page("relay.test.com/quorbelsin/" + id + ".txt",
                R"({"goods_name":"杯子","gallery":[{"type":1,"url":"//t00img.yangkeduo.com/a.jpg"}]})");
  }
  TestShop& shop;
};

}  // namespace

TEST(Relay, GetsThePagesThatAShopRefuses) {
  TestShop shop("pinduoduo");
  shop.page("apiv2.yangkeduo.com/goods/7", R"({"error_code":40001})");
  shop.page("mobile.yangkeduo.com/goods.html?goods_id=7", R"(<script>window.rawData={"goods":{}}</script>)");
  const View link = "http://mobile.yangkeduo.com/goods.html?goods_id=7";
  RelayWorld world(shop);
  world.wishes.options.review_pictures = false;
  EXPECT_FALSE(world.run(download_pinduoduo_item, link).page_found);
  EXPECT_TRUE(shop.texts().empty()) << "nobody named a relay";

  world.wishes.services["relay.host"] = "relay.test.com";
  EXPECT_TRUE(world.run(download_pinduoduo_item, link).finished());
  EXPECT_TRUE(world.files().contains("杯子/主图/1.jpg"));
}
