#include "toolkit/item_links.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "platform/files.h"
#include "tests/support/test_shop.h"
#include "toolkit/escapes.h"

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
      {"https://main.m.taobao.com/security-h5-detail/home?x=1&id=967",
       "https://item.taobao.com/item.htm?id=967", "taobao:967"},
      {"https://m.intl.taobao.com/detail/detail.html?id=967", "https://item.taobao.com/item.htm?id=967",
       "taobao:967"},
      {"https://detail.tmall.com/item_o.htm?id=66", "https://detail.tmall.com/item.htm?id=66", "taobao:66"},
      {"https://wqitem.jd.com/item/view?sku=107&x=1", "https://item.jd.com/107.html", "jd:107"},
      {"https://shop12.v.weidian.com/item.html?wfr=c&itemId=78", "https://weidian.com/item.html?itemID=78",
       "weidian:78"},
      {"https://mclick.simba.taobao.com/cc_im?e=1&a=skuId%3D63&id=967&spm=a",
       "https://item.taobao.com/item.htm?id=967", "taobao:967"},
      {"https://uland.taobao.com/coupon/edetail?e=1&itemId=967", "https://item.taobao.com/item.htm?id=967",
       "taobao:967"},
      {"https://www.taobao.com/list/item/967.htm", "https://item.taobao.com/item.htm?id=967", "taobao:967"},
      {"https://detail.liangxinyao.com/item.htm?id=66", "https://detail.tmall.com/item.htm?id=66",
       "taobao:66"},
      {"https://m.1688.com/huo/detail-945.html", "https://detail.1688.com/offer/945.html", "1688:945"},
      {"http://item.1688.com/offer/945.html", "http://detail.1688.com/offer/945.html", "1688:945"},
      {"https://ccc-x.jd.com/dsp/nc?ext=aHR0cDovL2l0ZW0ubS5qZC5jb20vcHJvZHVjdC8xMDcuaHRtbD9hPTE_&v=404",
       "https://item.jd.com/107.html", "jd:107"},
      {"https://i-item.jd.com/107.html", "https://item.jd.com/107.html", "jd:107"},
      {"https://ic-item.jd.com/107.html", "https://item.jd.com/107.html", "jd:107"},
      {"https://re.jd.com/cps/item/107.html", "https://item.jd.com/107.html", "jd:107"},
      {"https://item.jkcsjd.com/107.html", "https://item.jd.com/107.html", "jd:107"},
      {"https://item.yiyaojd.com/107.html", "https://item.jd.com/107.html", "jd:107"},
      {"https://item.jingdonghealth.cn/107.html", "https://item.jd.com/107.html", "jd:107"},
      {"https://mitem.jingdonghealth.cn/product/107.html", "https://item.jd.com/107.html", "jd:107"},
      {"https://mpaimai.jd.com/106", "https://paimai.jd.com/106", "paimai.jd.com:106"},
      {"https://h5.weidian.com/m/weidian-buyer/item/index.html?itemId=78",
       "https://weidian.com/item.html?itemID=78", "weidian:78"},
      {"https://www.xiaohongshu.com/search_result/66a?xsec_token=AB=&xsec_source=",
       "https://www.xiaohongshu.com/explore/66a?xsec_source=pc_search&xsec_token=AB=", "xiaohongshu:66a"},
      {"https://www.xiaohongshu.com/user/profile/5c1/66a?xsec_token=AB=",
       "https://www.xiaohongshu.com/explore/66a?xsec_source=pc_user&xsec_token=AB=", "xiaohongshu:66a"},
      {"https://www.rednote.com/user/profile/5c1/66a?xsec_token=AB=&xsec_source=pc_note",
       "https://www.xiaohongshu.com/explore/66a?xsec_token=AB=&xsec_source=pc_note", "xiaohongshu:66a"},
      {"https://www.rednote.com/search_result/66a",
       "https://www.xiaohongshu.com/explore/66a?xsec_source=pc_search", "xiaohongshu:66a"},
      {"https://www.rednote.com/explore/66a?xsec_token=AB=",
       "https://www.xiaohongshu.com/explore/66a?xsec_token=AB=", "xiaohongshu:66a"},
      {"https://www.rednote.com/discovery/item/66a", "https://www.xiaohongshu.com/explore/66a",
       "xiaohongshu:66a"},
      {"https://fr.aliexpress.com/ssr/300000512/BundleDeals2?a=1&productIds=1005:12000",
       "https://fr.aliexpress.com/item/1005.html", "aliexpress:1005"},
      {"https://www.aliexpress.com/gcp/300000512/deals?productIds=1005%3A12000",
       "https://www.aliexpress.com/item/1005.html", "aliexpress:1005"},
      {"https://m.aliexpress.com/p/coin-index/index.html?productIds=1005",
       "https://www.aliexpress.com/item/1005.html", "aliexpress:1005"},
      {"https://mugs.en.alibaba.com/product/1600-928/Cup-2024.html",
       "https://www.alibaba.com/product-detail/subject-1600.html", "www.alibaba.com:1600"},
      {"https://m.alibaba.com/product/1600/Cup-2024.html",
       "https://www.alibaba.com/product-detail/subject-1600.html", "www.alibaba.com:1600"},
      {"https://m.alibaba.com/product/1600.html", "https://www.alibaba.com/product-detail/subject-1600.html",
       "www.alibaba.com:1600"},
      {"https://www.alibaba.com/pla/Cup-2024_1600.html?mark=a",
       "https://www.alibaba.com/product-detail/subject-1600.html", "www.alibaba.com:1600"},
      {"https://www.alibaba.com/product-introduction/Cup-2024_1600.html",
       "https://www.alibaba.com/product-detail/subject-1600.html", "www.alibaba.com:1600"},
      {"https://spanish.alibaba.com/p-detail/Taza-2024-1600.html",
       "https://spanish.alibaba.com/product-detail/subject-1600.html", "www.alibaba.com:1600"},
      {"https://www.amazon.de/sspa/click?ie=UTF8&url=%2FCup%2Fdp%2FB02CUP0001%2Fref%3Dsr_1_1_sspa%3Fth%3D1",
       "https://www.amazon.de/dp/B02CUP0001", "www.amazon.de:B02CUP0001"},
      {"https://www.ebay.co.uk/p/120?iid=2820&var=5", "https://www.ebay.co.uk/itm/2820",
       "www.ebay.co.uk:2820"},
      {"https://www.vmall.com/product/comdetail/index.html?prdId=100&sbomCode=26",
       "https://www.vmall.com/product/100.html", "www.vmall.com:100"},
      {"https://www.mogujie.com/detail/1k8", "https://shop.mogujie.com/detail/1k8", "shop.mogujie.com:1k8"},
      {"https://h5.mogu.com/detail-normal/index.html?itemId=1k8", "https://shop.mogu.com/detail/1k8",
       "shop.mogu.com:1k8"},
      {"https://home.mi.com/shop/detail?gid=42", "https://www.xiaomiyoupin.com/detail?gid=42",
       "www.xiaomiyoupin.com:42"},
      {"https://item.m.gome.com.cn/product-A1-2.html", "https://item.gome.com.cn/A1-2.html",
       "item.gome.com.cn:A1/2"},
      {"https://m.ule.com/item/detail/308", "https://www.ule.com/item/308.html", "www.ule.com:308"},
      {"https://gz.17zwd.com/item/77?a=1", "https://gz.17zwd.com/item.htm?GID=77", "gz.17zwd.com:77"},
      {"https://detail.91jf.com/goods/45", "https://www.91jf.com/detail-id-45.html", "www.91jf.com:45"},
      {"https://app.bicijian.com/a?b=1&goods_id=902", "https://www.bicijian.com/goods/id/902",
       "www.bicijian.com:902"},
      {"https://m.biyao.com/product/show?designid=13", "https://www.biyao.com/products/13.html",
       "www.biyao.com:13"},
      {"https://m.eelly.com/goods/123.html", "https://www.eelly.com/goods/123.html", "www.eelly.com:123"},
      {"https://m.ehaier.com/www/index.html#/productDetail/8", "https://item.ehaier.com/product/8.html",
       "item.ehaier.com:8"},
      {"https://www.epet.com/goods/125.html", "https://item.epet.com/125.html", "item.epet.com:125"},
      {"https://wap.epet.com/goods.html?gid=125", "https://item.epet.com/125.html", "item.epet.com:125"},
      {"https://item.m.fenqile.com/S7.html", "https://item.fenqile.com/S7.html", "item.fenqile.com:S7"},
      {"https://www.okbuy.com/product/detail/73.html", "https://www.okbuy.com/detail/73.html",
       "www.okbuy.com:73"},
  };
  for (const auto& [link, for_computers, name] : cases) {
    EXPECT_EQ(computer_link(link), for_computers);
    EXPECT_EQ(item_name(link), name) << link;
    EXPECT_EQ(item_name(for_computers), name);
    EXPECT_EQ(item_name(name), name);  // as the version before noted it
  }
}

TEST(ItemLinks, OnlyANumberThatOneItemHasNamesIt) {
  const std::pair<View, View> cases[] = {
      {"https://item.taobao.com/item.htm?spm=a&id=967&skuId=5#detail", "taobao:967"},
      {"HTTPS://ITEM.JD.COM/107.html", "jd:107"},
      {"https://www.ebay.com/itm/Wrist-Watch-2-/2820?var=5", "www.ebay.com:2820"},
      {"https://www.ebay.co.uk/itm/925-Silver-Ring/2821/", "www.ebay.co.uk:2821"},
      {"https://www.amazon.de/Stahlflasche-500ml/dp/B01STEEL01/ref=sr_1_1?th=1", "www.amazon.de:B01STEEL01"},
      {"https://www.lazada.sg/products/phone-case-i100236-s1002361.html?spm=a2o", "www.lazada.sg:100236"},
      {"https://www.lazada.com.my/products/i123-s4.html?spm=a2o", "www.lazada.com.my:123"},
      {"https://www.lazada.com.my/products/i123.html", "www.lazada.com.my:123"},
      {"https://www.chinabrands.com/item/product206076.html?lkid=1", "www.chinabrands.com:206076"},
      {"https://www.chinabrands.com/item/product-206076.html", "www.chinabrands.com:206076"},
      {"https://shopee.tw/手機架-i.111.222?sp_atk=1", "shopee.tw:111/222"},
      {"https://shopee.com.br/opaanlp/111/222", "shopee.com.br:111/222"},
      {"https://shopee.co.th/universal-link/product/111/222?utm_source=an", "shopee.co.th:111/222"},
      {"https://fr.aliexpress.com/item/Robe-d-ete/1005.html", "aliexpress:1005"},
      {"https://www.aliexpress.com/item/2018-New-Dress/1006.html", "aliexpress:1006"},
      {"https://www.aliexpress.us/i/1007.html", "aliexpress:1007"},
      {"https://www.dhgate.com/product/summer-dress/990017001.html#st/2", "www.dhgate.com:990017001"},
      {"https://fr.dhgate.com/product/summer-dress/990017001.html", "www.dhgate.com:990017001"},
      {"https://www.alibaba.com/product-detail/Cup-2018_1601900000017.html", "www.alibaba.com:1601900000017"},
      {"https://spanish.alibaba.com/product-detail/Taza-1601900000017.html", "www.alibaba.com:1601900000017"},
      {"https://www.amazon.com/Cup/dp/B02CUP0001/ref=pd_sbs_dp/257-1234567-1234567",
       "www.amazon.com:B02CUP0001"},
      {"https://umall.vip.qq.com/v2/?a=1&product=100", "umall.vip.qq.com:100"},
      {"https://www.3e3e.cn/product/abcdef.html?a=1", "www.3e3e.cn:abcdef"},
      {"http://mp.weixin.qq.com/s?__biz=MzA5==&amp;mid=26&amp;idx=1&amp;sn=ab&amp;chksm=8c0",
       "mp.weixin.qq.com:MzA5/26/1"},
      {"https://mp.weixin.qq.com/s/Kx-pQ_w?chksm=8c0", "mp.weixin.qq.com:Kx-pQ_w"},
      {"https://item.nahuo.com/wap/wpitem/91", "nahuo:91"},
      {"https://shoes.sooxie.com/detail/98", "sooxie:98"},
      {"https://www.xiaohongshu.com/user/profile/5c1", "http://www.xiaohongshu.com/user/profile/5c1"},
      {"https://www.aliexpress.com/gcp/300000512/deals", "http://www.aliexpress.com/gcp/300000512/deals"},
      {"https://www.amazon.com/sspa/click?url=%2Fstores%2Fpage%2F5",
       "http://www.amazon.com/sspa/click?url=%2Fstores%2Fpage%2F5"},
      {"https://ccc-x.jd.com/dsp/nc?ext=aHR0cDovLzE5Mi4xNjguMS4xLzU",
       "http://ccc-x.jd.com/dsp/nc?ext=aHR0cDovLzE5Mi4xNjguMS4xLzU"},
      {"https://shop.m.taobao.com/shop/shop_index.htm?shop_id=5",
       "http://shop.m.taobao.com/shop/shop_index.htm?shop_id=5"},
      {"https://item.jd.com/bigimage.aspx?id=6", "http://item.jd.com/bigimage.aspx?id=6"},
      {"https://mobile.yangkeduo.com/goods.html?ps=Xy7", "http://mobile.yangkeduo.com/goods.html?ps=Xy7"},
      {"https://weidian.com/?userid=12", "http://weidian.com/?userid=12"},
      {"http://192.168.1.1/reboot/a.lazada.b-i7", "http://192.168.1.1/reboot/a.lazada.b-i7"},
      {"http://www.amazon.test.com/dp/B01STEEL01", "http://www.amazon.test.com/dp/B01STEEL01"},
  };
  for (const auto& [link, name] : cases) EXPECT_EQ(item_name(link), name) << link;
}

namespace {

Text with_query(const Text& link, const Text& value) {
  const std::size_t query = link.find('?'), end = std::min(link.find('#'), link.size());
  return query == Text::npos ? Text(link).insert(end, "?" + value)
                             : Text(link).insert(query + 1, value + "&");
}

}  // namespace

// Each shop's example is the first line of what must come of it.
TEST(ItemLinks, EveryShopsItemHasOneNameAndNoOtherItemHasIt) {
  std::map<Text, Text> links;  // by name
  for (const auto& shop : std::filesystem::directory_iterator(shops())) {
    Text link = before(read_file(shop.path() / "expected.txt").value_or(""), "\n");
    if (link.empty() || contains(link, "?ps=")) continue;  // only its answer tells the item
    for (const char* told_besides :
         {"-500ml", "/ref=sr_1_1", "/ref=sr_1_3", "-s1002361", "/cid/305", "/v2", "/item2"})
      link = replace(link, told_besides, "");
    const Text name = item_name(link);
    EXPECT_TRUE(is_item_link(link)) << link;
    EXPECT_TRUE(links.emplace(name, link).second) << link;
    for (const char* found : {"from=list2", "spm=a1.b2"}) EXPECT_EQ(item_name(with_query(link, found)), name);
    std::size_t at = link.find('/', link.find("//") + 2);
    for (; (at = link.find_first_of(decimal_digits, at)) < link.find('?'); ++at) {
      Text other = link;
      other[at] = link[at] == '9' ? '8' : '9';
      EXPECT_NE(item_name(other), name) << other;
    }
  }
  EXPECT_GT(links.size(), 100u);
}
