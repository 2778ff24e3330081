// The forms that item pages of the family have, and what is cut out of each.
#include <gtest/gtest.h>

#include "sites/taobao/colour_pictures.h"
#include "sites/taobao/description_sources.h"
#include "sites/taobao/main_pictures.h"
#include "sites/taobao/other_pictures.h"
#include "sites/taobao/page_cuts.h"

namespace {

using Texts = std::vector<Text>;

TEST(TaobaoPage, ShowsItsColoursInEightForms) {
  // The address without a size counts, the item without a picture gives no colour, and 9.jpg
  // behind the closing ul stays out.
  const Text on_1688 =
      R"x(<ul><li><i data-config='{"name":"红"}' data-imgs='{"a":"https://a/r.310x310.jpg","b":"https://a/r.jpg"}'>)x"
      R"x(<img src="//a/lazyload.png" data-src="//a/r.32x32.jpg" alt="red" ></li><li>没有图</li></ul><li><img src="//a/9.jpg">)x";
  // Both addresses become r.jpg once the size behind the picture ending is cut off. The name is
  // the title of the link.
  const Text on_aliexpress =
      R"x(<li><a title="Red" bigpic="https://a/r.jpg_640x640.jpg"><img src="https://a/r.jpg_50x50.jpg"></a></li></ul>)x";
  // Results are a flat list of name and address, so two colours are four texts. Ids join names and
  // pictures in the second case: 1:2 finds r.jpg in a list, 1:3 finds b.png in an object, and the
  // memo turns 白 of 1:4 into 米白. The last case has bare markers without data and gives nothing.
  struct {
    Text page;
    Texts colours;  // name and address
    Text link = "https://item.taobao.com/item.htm?id=1";
  } const cases[] = {
      {R"x(<i class="tb-img-alias"><ul class="J_TSaleProp tb-img"><li><a style="background:url(//a/r.jpg_30x30.jpg)">)x"
       R"x(<span>红(大)</span></a></li><li><span>无图</span></li></ul><li style="url(//a/9.jpg)">)x",
       {"红（大）", "//a/r.jpg"}},
      {R"x(<ul class="tb-img"><li data-value="1:2"><span>红</span></li><li data-value="1:3"><span>蓝</span></li>)x"
       R"x(<li data-value="1:4"><span>白</span></li></ul>{";1:2;":["//a/r.jpg"],"1:3":{"colorMaterialImg":"//a/b.png"})x"
       R"x(,"1:4":"\/\/a\/w.jpg","memo":{"1:4":"米白"}})x",
       {"红", "//a/r.jpg", "蓝", "//a/b.png", "米白", "//a/w.jpg"}},
      {R"x(<img class="tb-img"><ul><li><img src="//a/9.jpg"></li></ul><dt>颜色分类</dt><li><img src="//a/r.jpg"><span>红</span></li></ul>)x",
       {"红", "//a/r.jpg"},
       "https://world.taobao.com/item/1.htm"},
      {"<div class=\"prop prop-single\">" + on_1688, {"红", "https://a/r.jpg"}},
      {"<dt>颜色</dt><ul>" + on_aliexpress, {"Red", "https://a/r.jpg"}},
      {"<span>外观颜色</span>" + on_1688, {"红", "https://a/r.jpg"}},
      {"{\"prop\":\"口味\"}<span>口味</span>" + on_1688, {"红", "https://a/r.jpg"}},
      {"<ul class=\"sku-attr sku-color clearfix\">" + on_aliexpress, {"Red", "https://a/r.jpg"}},
      {"<ul class=\"sku-attr-list util-clearfix\"><li>XL</li></ul><ul class=\"sku-attr-list "
       "util-clearfix\">" +
           on_aliexpress,
       {"Red", "https://a/r.jpg"}},
      {R"x({"skuProps" : [{"prop":"尺码","value":[{"name":"M"}]},{"prop":"颜色","value":[{"imageUrl":"https:\/\/a\/r.jpg","name":"红\"1\""}]}]})x",
       {"红）1）", "https://a/r.jpg"}},
      {R"x({"skuPropertyValues":[{"propertyValueDisplayName":"XL"}]},{"skuPropertyValues":[{"propertyValueDisplayName":"Red",)x"
       R"x("skuPropertyImagePath":"https://a/r.jpg_640x640.jpg","skuPropertyImageSummPath":"https://a/r.jpg_50x50.jpg"}]})x",
       {"Red", "https://a/r.jpg"}},
      {"tb-img prop prop-single skuProps", {}},
  };
  for (const auto& c : cases) {
    Texts colours;
    for (const RemotePicture& colour : colour_pictures(c.page, c.link))
      colours.insert(colours.end(), {colour.name, colour.url});
    EXPECT_EQ(colours, c.colours) << c.page;
  }
}

TEST(TaobaoPage, NamesSixSourcesOfItsDescription) {
  // Where location.protocol chooses, the first address counts. Of two dynamicScript calls, the one
  // that mentions the protocol is taken. The app-desc address only wraps another in its url
  // parameter: that is decoded up to the &, so offerId falls away and %3F becomes the question
  // mark before var=desc. In the page that holds HTML itself, the script block goes and the
  // picture stays.
  struct {
    Text page;
    Texts sources;  // address, or HTML
  } const cases[] = {
      {"descUrl : location.protocol==='http:' ? '//a/1' : '//b/1', valFlashUrl", {"//a/1"}},
      {"\"tfsUrl\":\"https:\\/\\/a\\/1\"", {"https://a/1"}},
      {"descUrlSSL: \"//a/1\"", {"//a/1"}},
      {"g_config.dynamicScript(\"//a/0\"); g_config.dynamicScript(\"location.protocol ? \"//a/1\");",
       {"//a/1"}},
      {"window.runParams.descUrl=\"https://a/1?x=1&y=2\"", {"https://a/1?x=1&y=2"}},
      {"{\"descriptionUrl\":\"//a/1\"} descUrl : '//a/2' {\"descUrl\":\"//a/3\"}",
       {"//a/1", "//a/2", "//a/3"}},
      {"oldDesPath : 'i1/5.desc', x", {"//files/bao/uploaded/i1/5.desc"}},
      {"<!-- begin:自定义代码 --><script type=\"text/html\"><style><!--闭合--></style><div "
       "data-prop=''></div></script><img src=\"//a/1.jpg\"><!-- end:自定义代码 -->",
       {"<img src=\"//a/1.jpg\">"}},
      {"<div data-tfs-url=\"//a/1\">", {"//a/1"}},
      {"{\"detailUrl\":\"https://a/1\"}", {"https://a/1"}},
      {"{\"detailUrl\":\"https://air.1688.com/pages/od/app-desc/1.0/"
       "index.html?url=https%3A%2F%2Fa%2Fdesc%2Ficoss!1!2"
       "%3Fvar%3Ddesc&offerId=5\"}",
       {"https://a/desc/icoss!1!2?var=desc"}},
      {"descUrl", {}},
  };
  for (const auto& c : cases) {
    Texts sources;
    // Joining the two fields gives the expected text because one of them is empty. The second
    // argument is the host for an oldDesPath: i1/5.desc becomes //files/bao/uploaded/i1/5.desc.
    for (const auto& [address, html] : description_sources(c.page, "files"))
      sources.push_back(address + html);
    EXPECT_EQ(sources, c.sources) << c.page;
  }
}

TEST(TaobaoPage, GetsItsDescriptionInManyWrappings) {
  const Text html = "<img src=\"//a/1.jpg\">\n现货";
  const Text escaped = "<img src=\\\"//a/1.jpg\\\">\\n现货";
  // The first answer is bare HTML and the second quotes it unescaped. The other three need the
  // wrapping taken off and the escaped quotes and line break undone.
  for (const Text& answer :
       {html, "var desc='" + html + "';", "window.productdescription='" + escaped + "';",
        "var offer_details={\"content\":\"" + escaped + "\"};", "{\"descr\" : \"" + escaped + "\",\"x\":1}"})
    EXPECT_EQ(description_in(answer), html);
}

TEST(TaobaoPage, OfBothFormsIsReadAsAnOlderOne) {
  const Text script =
      R"(<script>window.__ICE_APP_CONTEXT__={"loaderData":{"home":{"data":{"res":{"item":{"images":["//a/2.jpg"]}}}}}}</script>)";
  const Text gallery = "<ul id=\"J_UlThumb\"><img src=\"//a/1.jpg_50x50.jpg\"></ul>";
  // The marker of the older form without pictures isn't enough, so the script's 2.jpg is taken. In
  // the next check the older gallery has a picture and goes first.
  EXPECT_EQ(main_gallery("<i id=\"J_UlThumb\"></i>" + script).pictures.at(0).url, "//a/2.jpg");
  EXPECT_EQ(main_gallery(gallery + script).pictures.at(0).url, "//a/1.jpg");
}

TEST(TaobaoPage, LeadsToTheShopAroundIt) {
  // Only the id right before the title 自定义内容区 is asked for: 8, not 7. It goes into ids and the
  // callback's name, instId gives site_instance_id, and the host comes from the link.
  EXPECT_EQ(shop_areas("data-widgetid=\"7\" data-widgetid=\"8\" data-title=\"自定义内容区\" instId: 55\r\n",
                       "https://a.tmall.com/x"),
            Texts{"//a.tmall.com/widgetAsync.htm?ids=8&path=/shop/"
                  "view_shop.htm&callback=callbackGetMods8&site_instance_id=55"});
  EXPECT_EQ(shop_areas("data-widgetid=\"7\"", "https://a.tmall.com/x"), Texts{});
  EXPECT_EQ(
      shop_decorations(
          "\"fetchDcUrl\":\"//a/1\", api   : '//a/2', '//ali/store/lego/pc/api/renderPageData.htm?id=3'",
          "ali"),
      (Texts{"//a/1", "//a/2", "//ali/store/lego/pc/api/renderPageData.htm?id=3"}));
}

TEST(TaobaoPage, ShowsSmallCopiesOfPictures) {
  // The _60x60 before the first .jpg or further size belongs to the name and stays; what follows
  // it is cut, even several sizes in a row.
  for (const char* small : {"//a/b_60x60.jpg", "//a/b_60x60.jpg_60x60q90.jpg_.webp", "//a/b_60x60.64x64.jpg",
                            "//a/b_60x60.search.jpg", "//a/b_60x60.360x360.jpg"})
    EXPECT_EQ(full_size(small), "//a/b_60x60.jpg") << small;
  // Here _430x430.jpg is cut whole, since .SS2 stands before it as the ending.
  EXPECT_EQ(full_size("//a/b.SS2_430x430.jpg"), "//a/b.SS2");
}

}  // namespace
