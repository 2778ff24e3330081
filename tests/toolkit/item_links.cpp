#include "toolkit/item_links.h"

#include <gtest/gtest.h>

TEST(ItemLinks, PhonesAndComputersNameTheSameItem) {
  const struct {
    View link, for_computers, name;
  } cases[] = {
      {"https://h5.m.taobao.com/awp/core/detail.htm?ut_sk=1.a&id=967&price=12",
       "https://item.taobao.com/item.htm?id=967", "taobao:967"},
      {"http://a.m.taobao.com/i967.htm?spm=1", "http://item.taobao.com/item.htm?id=967", "taobao:967"},
      {"a.m.tmall.com/i66.htm", "detail.tmall.com/item.htm?id=66", "taobao:66"},
      {"https://m.tmall.com/detail/detail.html?a=1&id=66", "https://detail.tmall.com/item.htm?id=66",
       "taobao:66"},
      {"http://m.1688.com/offer/945.html?src=app", "http://detail.1688.com/offer/945.html", "1688:945"},
      {"https://detail.m.1688.com/page/index.html?spm=a&offerId=945",
       "https://detail.1688.com/offer/945.html", "1688:945"},
      {"https://item.m.jd.com/ware/view.action?sid=1&wareId=107", "https://item.jd.com/107.html", "jd:107"},
      {"https://item.m.jd.com/107.html", "https://item.jd.com/107.html", "jd:107"},
      {"https://mobile.pinduoduo.com/goods2.html?ps=a&goods_id=31",
       "https://mobile.yangkeduo.com/goods.html?ps=a&goods_id=31", "pinduoduo:31"},
      {"https://m.suning.com/product/0070067092/58.html?x=1", "https://product.suning.com/0070067092/58.html",
       "suning:0070067092/58"},
      {"https://m.suning.com/product/58.html", "https://product.suning.com/0000000000/58.html",
       "suning:0000000000/58"},
      {"http://product.m.dangdang.com/detail25-0-1.html", "http://product.dangdang.com/25.html",
       "dangdang:25"},
      {"http://product.m.dangdang.com/product.php?host=m&pid=25", "http://product.dangdang.com/25.html",
       "dangdang:25"},
      {"https://m.vip.com/product-12-34.html?f=1", "https://detail.vip.com/detail-12-34.html", "vip:12/34"},
      {"https://mst.vip.com/a/b.html?goodsId=34&brandId=12", "https://detail.vip.com/detail-12-34.html",
       "vip:12/34"},
      {"https://shop12.v.weidian.com/item.html?wfr=c&itemId=78", "https://weidian.com/item.html?itemID=78",
       "weidian:78"},
  };
  for (const auto& [link, for_computers, name] : cases) {
    EXPECT_EQ(computer_link(link), for_computers);
    EXPECT_EQ(item_name(link), name) << link;
    EXPECT_EQ(item_name(for_computers), name);
  }
}

TEST(ItemLinks, OnlyANumberThatOneItemHasNamesIt) {
  const std::pair<View, View> cases[] = {
      {"https://item.taobao.com/item.htm?spm=a&id=967&skuId=5#detail", "taobao:967"},
      {"https://www.ebay.com/itm/Wrist-Watch-2-/2820?var=5", "www.ebay.com:2820"},
      {"https://www.amazon.de/Stahlflasche-500ml/dp/B01STEEL01/ref=sr_1_1?th=1", "www.amazon.de:B01STEEL01"},
      {"https://www.lazada.sg/products/phone-case-i100236-s1002361.html?spm=a2o", "www.lazada.sg:100236"},
      {"https://shopee.tw/手機架-i.111.222?sp_atk=1", "shopee.tw:111/222"},
      {"https://fr.aliexpress.com/item/Robe-d-ete/1005.html", "aliexpress:1005"},
      {"https://shop.m.taobao.com/shop/shop_index.htm?shop_id=5",
       "http://shop.m.taobao.com/shop/shop_index.htm?shop_id=5"},
      {"https://item.jd.com/bigimage.aspx?id=6", "http://item.jd.com/bigimage.aspx?id=6"},
      {"https://detail.ju.taobao.com/home.htm?id=7&item_id=5",
       "http://detail.ju.taobao.com/home.htm?id=7&item_id=5"},
      {"https://mobile.yangkeduo.com/goods.html?ps=Xy7", "http://mobile.yangkeduo.com/goods.html?ps=Xy7"},
      {"https://mp.weixin.qq.com/s?__biz=MzA&mid=2650&idx=1",
       "http://mp.weixin.qq.com/s?__biz=MzA&mid=2650&idx=1"},
      {"https://weidian.com/?userid=12", "http://weidian.com/?userid=12"},
  };
  for (const auto& [link, name] : cases) EXPECT_EQ(item_name(link), name) << link;
}
