// A Taobao page, and the columns that become of it.
#include "sites/taobao/csv_export.h"

#include <gtest/gtest.h>

#include <array>

#include "sites/common/csv_package.h"
#include "sites/taobao/csv_properties.h"
#include "sites/taobao/main_pictures.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"
#include "toolkit/picture.h"

namespace {

using Texts = std::vector<Text>;

TEST(TaobaoPage, ShowsItsGalleryInSixForms) {
  const Text thumbnails =
      "<ul id=\"J_UlThumb\"><li><img src=\"//a/1.jpg_60x60q90.jpg\"></li><li>video</li>"
      "<li><img src=\"https://a/2.png_60x60q90.jpg_.webp\"></li>"
      "<li><img src=\"http://a/1.jpg_60x60q90.jpg\"></li></ul><img src=\"//a/9.jpg_60x60q90.jpg\">";
  struct {
    Text page;
    Texts pictures;
    bool named_without_ending = false;
  } const cases[] = {
      {thumbnails, {"//a/1.jpg", "https://a/2.png"}},
      {replace(replace(thumbnails, "J_UlThumb", "J_ThumbNav"), "60x60q90", "50x50"),
       {"//a/1.jpg", "https://a/2.png"}},
      {"<div class=\"tab-pane\"><ul><img src=\"https://a/1.64x64.jpg\"><img src=\"https://a/1.310x310.jpg\">"
       "<img src=\"//a/2.400X400.jpg_.webp\"></ul><img src=\"//a/9.jpg\">",
       {"https://a/1.jpg", "//a/2.jpg"},
       true},
      {"<dl id=\"J_GlImgs\"><img data-src=\"//a/1.60x60.jpg\"><img data-src=\"//a/2.png\"></dd>",
       {"//a/1.jpg", "//a/2.png"}},
      {"<i class=\"swipe-content\"><img swipe-lazy-src=\"//a/9.jpg\"><i class=\"swipe-content\">"
       "<img swipe-lazy-src=\"https://a/1.460x460xz.jpg\"><ul><img swipe-lazy-src=\"//a/8.jpg\">",
       {"https://a/1.jpg"},
       true},
      {R"x({"imagePathList":["https:\/\/a\/1.jpg","https://a/2.png"]})x",
       {"https://a/1.jpg", "https://a/2.png"}},
      {R"x({"mainImage":"//a/9.jpg"},{"mainImage":null,"offerImgList":["//a/1.jpg"]})x", {"//a/1.jpg"}},
      {"_60x60q90.jpg swipe-content", {}},
  };
  for (const auto& c : cases) {
    const Gallery gallery = main_gallery(c.page);
    Texts urls;
    for (const RemotePicture& picture : gallery.pictures) urls.push_back(picture.url);
    EXPECT_EQ(urls, c.pictures) << c.page;
    EXPECT_EQ(gallery.named_without_ending, c.named_without_ending) << c.page;
  }
}

TEST(TaobaoPage, TellsItsPriceInManyPlaces) {
  struct {
    Text page;
    double price;
  } const cases[] = {
      {"'//mdskip.taobao.com/' <i>&yen;12.00 - 18.00</span>", 12},
      {"'//mdskip.taobao.com/' <i>&yen;9.9</span> \"defaultItemPrice\":\"15.50 - 20\"", 15.5},
      {"descUrl <i>&yen;9.9</span> <em class=\"tb-rmb-num\">99.00 - 120</em>", 99},
      {"priceRange\":[[2,35.00],[10,33.00]]", 35},
      {"<i class=\"price-now\">8.8</i>", 8.8},
      {"'refPrice':'', \"price\":\"6.5\"", 6.5},
      {"<i>&yen;</span>3<", 3},
      {"\"price\":\"199\" tfsurl <em class=\"tb-rmb-num\">99.00 - 199.00</em>", 99},
      {R"x({"minAmount":{"value":9.5},"minActivityAmount":{"currency":"USD","value":7.25}})x", 7.25},
      {R"x({"offers":[{"price":"9.9"}],"skuMap":[{"specAttrs":"M","price":3.5}]})x", 3.5},
      {"no price", 0},
  };
  for (const auto& c : cases) EXPECT_EQ(item_price(c.page), c.price) << c.page;
}

TEST(TaobaoPage, WhereItHidesPricesEachCombinationIsThere) {
  const auto page = [](View file, const std::vector<Rewrite>& changes) {
    return rewritten(read_file(shops() / file).value(), changes);
  };
  constexpr View dress = "taobao_today/item.taobao.com/item.htm?id=680012";
  const Rewrite hides{"\"sku2info\"", "\"skuItem\":{\"hideOtherPrice\":\"true\"},\"sku2info\""};
  const Rewrite without_price{"\"price\":{\"priceText\":\"45\"},"};
  const Text others = "43.9:100::1627207:28341;20509:28315;40.9:100::1627207:28341;20509:28314;";
  const struct {
    Text page, props;
    bool at_item_price = false;
  } cases[] = {
      {page(dress, {without_price}), others},
      {page(dress, {without_price, hides}), "40.9:100::1627207:-1001;20509:28314;" + others, true},
      {page(dress, {hides}), "46:100::1627207:-1001;20509:28314;" + others},
      {page("tmall_today/detail.tmall.com/item.htm?id=680066", {hides}), ""},
  };
  Options one_more;
  one_more.price_operand = 1;
  for (const auto& c : cases) {
    const SkuProps found = sku_props(c.page, one_more);
    EXPECT_EQ(found.text, c.props);
    EXPECT_EQ(found.at_item_price, c.at_item_price) << c.props;
  }
}

TEST(TaobaoPage, TellsWhatToolsWantToKnow) {
  EXPECT_EQ(item_title("<title> 女鞋-TMALL.com天猫</title>"), "女鞋");
  EXPECT_EQ(item_title("<title>女鞋-阿里巴巴</title>"), "女鞋");
  EXPECT_EQ(selling_point("<p class=\"tb-subtitle\">\r\n 春款 &nbsp;\"新\"</p>"), "春款\"新\"");
  EXPECT_EQ(selling_point("<p class=\"newp\"><a href=\"x\">look</a></p>"), "");
  EXPECT_EQ(food_facts("<li>保质期：30天</li><li>厂名：一厂</li> 生产日期: 2020-01-01 至 2020-06-30</li>"),
            "factory:一厂;period:30天;product_date_start:2020-01-01;product_date_end:2020-06-30;");
  EXPECT_EQ(
      food_facts(R"({"featureAttributes":[{"name":"货号","value":"7"},{"value":"30天","name":"保质期"}]})"),
      "period:30天;");
}

// The item engine does the rest.
const Site shoe_shop{
    .key = "taobao",
    .read_page =
        [](Item& item) {
          item.title = item_title(item.page);
          item.id = text_between_markers(item.link + "&", "id=", "&");
        },
    .main_pictures = [](Item& item) { return main_gallery(item.page).pictures; },
    .description = [](Item& item) { return piece(item.page, "<!--d-->", "<!--/d-->"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
    .extra = export_data_package,
};

const Text shoe_page = R"page(<meta charset="utf-8"><title>女鞋 "春"-淘宝网</title>
<a data-nick="%E5%BA%97">descUrl categoryId%5f50012027&amp;x shopId=77&amp;y <input name="region" value="浙江杭州">
<em>&yen;12.10 - 20.00</span>
<ul id="J_UlThumb"><li><img src="//img.test/m1.jpg_60x60q90.jpg"><li><img src="//img.test/m2.jpg_60x60q90.jpg"></ul>
<li data-value="1627207:28341" title="红:&amp;"><a style="background:url(//img.test/red.jpg_30x30.jpg) center"></a></li>
<li class="x" data-value="1627207:-1001"><a style="background:url(//img.test/gone.jpg_30x30.jpg)"><span>蓝</span></a></li>
<li class="x" data-value="20509:28314"><span>M</span></li> <li title="late">
skuMap : {";1627207:28341;20509:28314;" : {"price":"12.10"}, ";1627207:-1001;-1:-1;" : {"price":"8.80"}, ";" : {"price":"1"}}
<ul class="attributes-list"><li title="品牌">品牌:&nbsp;&#21335;&#26497;</li><li title="材质">材质:&nbsp;纯棉,麻</li>
<li title="颜色">颜色:&nbsp;红</li><li title="证书">CCC证书编号:&nbsp;2015</li><li title="款式">款式:&nbsp;平底</li></ul>
<!--d--><p>
<img alt="" src="https://img.test/d1.jpg"></p><!--/d-->)page";

std::map<Text, Text> columns(const Path& package, std::size_t item = 0) {
  const CsvFile file = read_csv_file(read_file(package).value_or(""));
  std::map<Text, Text> found;
  if (file.records.size() <= item + 3) return found;
  for (std::size_t i = 0; i < file.records[item + 3].values.size(); ++i)
    found[file.records[1].values[i].text] = file.records[item + 3].values[i].text;
  return found;
}

struct ShoeShop : TestShop {
  ShoeShop() {
    page("item.taobao.com/item.htm", shoe_page);
    answer("img.test/gone.jpg", {.status = 404});
    page("props.test/ask?name1=" + url_encode("品牌"), "20000:0;");
    page("props.test/ask?name1=" + url_encode("材质"), "20021:0;20021:0;");
    page("props.test/ask?name1=" + url_encode("款式"), "</script>;122:33;");
  }
};

TEST(TaobaoPackage, HoldsTheItemAndItsPictures) {
  ShoeShop shop;
  const Path webp = shops() / "xiaohongshu_note_today/sns-webpic-qc.xhscdn.com/20260401/cc" /
                    "1040g-bread!nd_dft_wlteh_webp_3";
  shop.answer("img.test/m1.jpg", {.body = read_file(webp).value(), .type = "image/webp"});
  ItemWorld world;
  world.wishes.services["taobao.properties"] = "http://props.test/ask";
  world.wishes.options.price_operation = "乘";
  world.wishes.options.price_operand = 1.1;
  world.wishes.options.remote_description = true;
  world.batch.compound_package_suffix = "5123";
  EXPECT_EQ(world.run(shoe_shop, "http://item.taobao.com/item.htm?id=5").failed, 1);  // the 404

  const Path package = world.wishes.options.save_folder / to_path("KolvaneCSV复合数据包_5123.csv");
  std::map<Text, Text> row = columns(package);
  ASSERT_EQ(row.size(), 59u);
  const Text m1 = package_picture_name("m1.jpg"), m2 = package_picture_name("m2.jpg"),
             red = package_picture_name("red.jpg");
  const std::map<Text, Text> expected{
      {"title", "女鞋 春"},
      {"cid", "50012027"},
      {"seller_cids", "77"},
      {"location_state", "浙江"},
      {"location_city", "杭州"},
      {"price", "13.31"},
      {"user_name", "店"},
      {"num_id", "5"},
      {"outer_id", "5"},
      {"description", "<img alt=\" \" src=\"http://img.test/d1.jpg\"><br>"},
      {"cateProps", "20509:28314;1627207:-1001;1627207:28341;122:33;"},
      {"propAlias", "1627207:28341:红：&;1627207:-1001:蓝;20509:28314:M;"},
      {"skuProps", "9.68:100::1627207:-1001;13.31:100::1627207:28341;20509:28314;"},
      {"inputPids", "20000,20021,"},
      {"inputValues", "南极,纯棉，麻,"},
      {"picture", m1 + ":1:0:|;" + m2 + ":1:1:|;" + red + ":2:0:1627207:28341|;"},
      {"picture_status", "2;2;2;"},
  };
  for (const auto& [column, value] : expected) EXPECT_EQ(row[column], value) << column;
  EXPECT_EQ(
      row["qualification"],
      "%7B%20%22outlet_field_certification%22%20%3A%20%22%22%2C%20%22outlet_field_inspection_report_1%22%"
      "20%3A%20%22%22%2C%20%22outlet_field_inspection_report_2%22%20%3A%20%22%22%2C%20%22outlet_field_tag_"
      "image_1%22%20%3A%20%22%22%2C%20%22outlet_field_tag_image_2%22%20%3A%20%22%22%2C%20%22var_org_auth_"
      "tri_c_code%22%20%3A%20%222015%22%20%7D");
  for (const Text& name : {m1, m2, red}) {
    const Path picture = package.parent_path() / package.stem() / (name + ".tbi");
    EXPECT_EQ(picture_extension(read_file(picture).value_or("")), ".jpg") << name;
  }
  EXPECT_EQ(shop.requests_for("img.test/m1.jpg"), 1);
}

TEST(TaobaoPackage, TellsProvinceAndCity) {
  const std::array<Text, 3> places[]{{"黑龙江哈尔滨", "黑龙江", "哈尔滨"},
                                     {"内蒙古呼和浩特", "内蒙古", "呼和浩特"},
                                     {"河北石家庄", "河北", "石家庄"},
                                     {"广西壮族自治区 南宁市", "广西", "南宁"},
                                     {"新疆维吾尔自治区乌鲁木齐市", "新疆", "乌鲁木齐"},
                                     {"上海", "上海", "上海"}};
  for (const auto& [place, province, city] : places) {
    ShoeShop shop;
    shop.page("item.taobao.com/item.htm", replace(shoe_page, "浙江杭州", place));
    ItemWorld world;
    world.run(shoe_shop, "http://item.taobao.com/item.htm?id=5");
    std::map<Text, Text> row =
        columns(world.wishes.options.save_folder / to_path("KolvaneCSV复合数据包.csv"));
    EXPECT_EQ(row["location_state"], province);
    EXPECT_EQ(row["location_city"], city);
  }
}

TEST(TaobaoPackage, OfOneItemLiesWithItAndASecondRunChangesNothing) {
  ShoeShop shop;
  ItemWorld world;
  world.wishes.options.independent_package = true;
  world.wishes.options.sale_properties = false;
  std::map<Text, Text> first;
  for (int run = 0; run < 2; ++run) {
    world.run(shoe_shop, "http://item.taobao.com/item.htm?id=5");
    const Path package = world.wishes.options.save_folder / to_path("女鞋 春/KolvaneCSV独立数据包.csv");
    std::map<Text, Text> row = columns(package);
    ASSERT_EQ(row.size(), 59u);
    EXPECT_TRUE(columns(package, 1).empty());
    EXPECT_EQ(row["price"], "12.1");
    EXPECT_EQ(row["skuProps"] + row["propAlias"] + row["inputPids"] + row["inputValues"], "");
    row["list_time"] = row["modified"] = "";
    EXPECT_TRUE(run == 0 || row == first);
    first = row;
  }
}

}  // namespace
