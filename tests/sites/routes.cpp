#include "sites/routes.h"

#include <gtest/gtest.h>

TEST(Routes, FirstRowThatTakesTheLink) {
  const std::pair<View, View> cases[] = {
      {"https://item.jd.com/1.html", "京东"},
      {"https://paimai.jd.com/123", "京东拍卖"},  // holds "jd.", too
      {"https://item.taobao.com/item.htm?id=1&from=jd.com", "淘宝、天猫、阿里巴巴"},
      {"http://example.com/a.JPG", "图片、视频等文件的网址"},
      {"http://example.com/a.jpg_.webp", "图片、视频等文件的网址"},
      {"http://example.com/a.webp?x=1", "图片、视频等文件的网址"},
      {"https://cloud.video.taobao.com/play/u/22/p/1/e/6/t/1/41.mp4", "图片、视频等文件的网址"},
      {"https://item.jd.com/1.html?from=a.webp", "京东"},
      {"https://item.jd.com/1.html#a.mp4", "京东"},
      {"https://www.etsy.com/listing/5/picture.webp", "Etsy"},
      {"http://nos.netease.com/haitaoauth/1?imageView", "图片、视频等文件的网址"},
      {"https://detail.tmall.com/item.htm?id=1&pic=a.jpg", "淘宝、天猫、阿里巴巴"},
      {"D:\\my data\\goods.csv", "淘宝助理CSV数据包"},
      {"http://example.com/list.CSV", "淘宝、天猫、阿里巴巴"},
      {"https://weidian.com/item.html?itemID=5", "微店"},  // this mark reaches into the query
      {"https://you.163.com/item/detail?from=list&id=5", "网易严选"},
      {"https://m.shopee.tw/x", "虾皮"},
      {"https://www.vvic.com/item/5", "搜款网"},
      {"http://www.chinabrands.com/item/product-5.html", "Chinabrands商品页"},
      {"http://www.chinabrands.cn/5.html", "Chinabrands"},
      {"http://a.com/detail-id-5.html", "91家纺网"},
      {"http://a.com/detail-id-5.php", "淘宝、天猫、阿里巴巴"},
      {"http://www.91jf.com/x", "91家纺网"},
      {"http://me.yupoo.com/albums/5", "又拍相册"},
      {"some words", "淘宝、天猫、阿里巴巴"},
  };
  for (const auto& [link, platform] : cases) EXPECT_EQ(job_for(link, true).route.platform, platform) << link;
}

TEST(Routes, AddressOfWhatTheUserCopied) {
  const std::pair<View, View> cases[] = {
      {"https://a.com//x", "https://a.com/x"},
      {"a.com/x", "http://a.com/x"},
      {"//a.com/x", "http://a.com/x"},
      {"HTTPS://Weidian.com/item.html?itemID=5", "https://weidian.com/item.html?itemID=5"},
      {"Ebay.com/itm/925-Silver-Ring/5", "http://www.ebay.com/itm/925-Silver-Ring/5"},
      {"https://ebay.us/Ab1", "https://ebay.us/Ab1"},
      {"https://www.ule.com:443/item/5.html", "https://www.ule.com/item/5.html"},
      {"http://192.168.1.5:8080/item/5", "http://192.168.1.5:8080/item/5"},
      {"https://detail.tmall.com/item.htm?spm=x&id=123&%22,%22", "https://detail.tmall.com/item.htm?id=123"},
      {"http://www.vvic.com/item/5?from=list", "http://www.vvic.com/item/5"},
      {"https://img.alicdn.com/a.jpg_40X40.jpg", "https://img.alicdn.com/a.jpg"},
      {"https://img10.360buyimg.com/n0/s48x48_jfs/t1/a.jpg",
       "https://img10.360buyimg.com/popWaterMark/jfs/t1/a.jpg"},
      {"https://img10.360buyimg.com/n5/s720x720_jfs/t1/a.jpg.avif",
       "https://img10.360buyimg.com/popWaterMark/jfs/t1/a.jpg"},
      {"https://img10.360buyimg.com/babel/s190x150_jfs/t1/a.jpg!q90!cc_190x150",
       "https://img10.360buyimg.com/babel/jfs/t1/a.jpg"},
      {"https://img.alicdn.com/i1/a.png_430x430q90.jpg_.webp", "https://img.alicdn.com/i1/a.png"},
      {"https://img.alicdn.com/i1/a.SS2_60x60.jpg", "https://img.alicdn.com/i1/a.SS2_60x60.jpg"},
      {"https://i.ebayimg.com/thumbs/images/g/a1~B/s-l225.webp",
       "https://i.ebayimg.com/images/g/a1~B/s-l1600.jpg"},
      {"https://i.ebayimg.com/images/g/a1~B/s-l500.png?set_id=8800005007",
       "https://i.ebayimg.com/images/g/a1~B/s-l1600.png"},
      {"https://item.taobao.com/item.htm?pic=https://img.alicdn.com/a.jpg_60x60.jpg&id=5",
       "https://item.taobao.com/item.htm?pic=https://img.alicdn.com/a.jpg_60x60.jpg&id=5"},
      {"mogujie.com/detail/1k8", "http://shop.mogujie.com/detail/1k8"},
      {"http://item.1688.com/offer/1.html", "http://detail.1688.com/offer/1.html"},
      {"https://item.m.jd.com/product/12.html?sku=1", "https://item.jd.com/12.html"},
      {"http://mobile.yangkeduo.com/goods_comments.html?goods_id=1",
       "http://mobile.yangkeduo.com/goods.html?goods_id=1"},
      {"http://mp.weixin.qq.com/s?__biz=MzA5==&mid=26&idx=1&sn=ab&chksm=8c0&scene=21#wechat_redirect",
       "http://mp.weixin.qq.com/s?__biz=MzA5==&mid=26&idx=1&sn=ab&scene=21#wechat_redirect"},
      {"http://mp.weixin.qq.com/s?chksm=8c0&__biz=MzA5==&mid=26&idx=1&sn=ab",
       "http://mp.weixin.qq.com/s?__biz=MzA5==&mid=26&idx=1&sn=ab"},
      {"http://mp.weixin.qq.com/s?__biz=MzA5==&amp;mid=26&amp;chksm=8c0&amp;idx=1&amp;sn=ab",
       "http://mp.weixin.qq.com/s?__biz=MzA5==&amp;mid=26&amp;idx=1&amp;sn=ab"},
      {"http://mp.weixin.qq.com/s/Kx7_pQ2w?chksm=8c0#rd", "http://mp.weixin.qq.com/s/Kx7_pQ2w#rd"},
      {"/home/me/my goods.csv", "http:///home/me/my goods.csv"},
  };
  for (const auto& [line, address] : cases) EXPECT_EQ(item_address(line), address);
}

TEST(Routes, TellShopsFromThePagesOfTheirSites) {
  constexpr std::pair<View, View> fronts[] = {
      {"shop100.taobao.com", "http://shop100.taobao.com"},
      {"https://qingyao.taobao.com/?spm=a1z10&scene=taobao_shop#top", "https://qingyao.taobao.com"},
      {"https://store.taobao.com/shop/view_shop.htm?spm=a1&user_number_id=7",
       "https://store.taobao.com/shop/view_shop.htm?user_number_id=7"},
      {"https://shop.world.taobao.com/shop/view_shop.htm?spm=a1&appUid=RAzN8HWK",
       "https://shop.world.taobao.com/shop/view_shop.htm?appUid=RAzN8HWK"},
      {"https://wojd.tmall.com/index.htm", "https://wojd.tmall.com"},  // no shop of JD
      {"https://shop7.taobao.com/shop/view_shop.htm?user_number_id=7", "https://shop7.taobao.com"},
      {"https://qingyao.1688.com/page/index.html?spm=0", "https://qingyao.1688.com"},
      {"https://www.aliexpress.com/store/100/?spm=a2g0o", "https://www.aliexpress.com/store/100"}};
  constexpr View others[] = {"https://www.taobao.com/",
                             "https://world.taobao.com",
                             "https://guang.taobao.com/",
                             "tmall.com",
                             "https://detail.tmall.hk/?id=7",
                             "https://ma.m.1688.com/page/index.html?offerId=7",
                             "https://store.taobao.com/shop/noshop.htm",
                             "https://shop100.taobao.com/search.htm",
                             "https://qingyao.1688.com/page/offerlist.htm",
                             "https://www.aliexpress.com/",
                             "https://www.aliexpress.com/store/100/search",
                             "https://www.aliexpress.com/store/product/Shirt/1234_567.html",
                             "https://qingyao.jd.com/"};
  const auto is_front = [](const Job& job) { return contains(job.route.platform, "店铺首页"); };
  for (const bool old_mode : {false, true}) {
    for (const auto& [line, address] : fronts) {
      EXPECT_TRUE(is_front(job_for(line, old_mode))) << line;
      EXPECT_EQ(job_for(line, old_mode).link, address);
    }
    for (const View link : others) EXPECT_FALSE(is_front(job_for(link, old_mode))) << link;
  }
}

TEST(Routes, AliExpressModes) {
  const Text old_form =
      "https://www.aliexpress.com/item/"
      "AFS-ZDJP-Men-2018-New-Summer-Men-s-Solid-Military-Short-Sleeves-Shirts-Cotton-Breathable-Chemise/";
  const std::pair<View, View> numbers[] = {
      {"https://www.aliexpress.com/item/32812345678.html?spm=a", "32812345678.html"},
      {"https://www.aliexpress.com/item/32812345678/", "32812345678.html"},
      {"https://www.aliexpress.com/store/product/Shirt/1234_567.html", "567.html"},
  };
  for (const auto& [link, ending] : numbers) {
    EXPECT_EQ(job_for(link, true).link, old_form + Text(ending));
    EXPECT_EQ(job_for(link, false).link, link);
  }
}
