#include "sites/routes.h"

#include <algorithm>

#include "sites/sites.h"
#include "toolkit/item_links.h"
#include "visit/shared_links.h"

namespace {

constexpr View aliexpress = "aliexpress.";

// What users copy, and the address that holds the large picture.
constexpr std::pair<View, View> copied_forms[] = {{"_40x40.jpg", ""},
                                                  {"360buyimg.com/n0/", "360buyimg.com/popWaterMark/"}};

View before_query(View link) {
  return link.substr(0, link.find('?'));
}

bool has_scheme(View link) {
  return begins_with(link, "http://") || begins_with(link, "https://");
}

bool is_file(View link) {
  const View place = before_query(link);
  const auto ends_place = [&](View ending) {
    return place.size() > ending.size() && begins_with(place.substr(place.size() - ending.size()), ending);
  };
  constexpr View endings[] = {"_.webp", ".jpg", ".gif", ".png", ".jpeg", ".swf",
                              ".flv",   ".css", ".js",  ".ico", ".bmp",  ".tif"};
  constexpr View newer_endings[] = {".webp", ".jpg.avif", ".mp4"};  // An item's link may end so, too.
  return std::ranges::any_of(endings, ends_place) ||
         (std::ranges::any_of(newer_endings, ends_place) && !is_item_link(link));
}

// The address of a small copy, as the shop's page shows it, becomes that of the whole picture.
Text whole_picture(const Text& link) {
  const View place = before_query(link);
  if (contains_any(place, {".alicdn.com/", ".aliexpress-media.com/"})) {
    const Text whole = full_size(link);
    return is_file(whole) ? whole : link;  // Nothing tells that "a.SS2" is a picture.
  }
  if (contains(place, "i.ebayimg.com/") && contains(place, "/s-l"))
    return replace(before(place, "/s-l"), "/thumbs/", "/") + "/s-l1600" +
           (contains(place, ".png", Case::any) ? ".png" : ".jpg");
  const std::size_t file = find(place, "jfs/");
  if (!contains(place, ".360buyimg.com/") || file == View::npos) return link;
  Text folder = link.substr(0, link.rfind('/', file) + 1);  // without the size, as in "s720x720_jfs/"
  if (number(piece(folder, ".com/n", "/")) > 0) folder = before(folder, ".com/n") + ".com/n0/";
  for (const View ending : {".jpg", ".jpeg", ".png", ".gif"})
    if (const std::size_t end = find(place, ending, file); end != View::npos)
      return folder.append(place.substr(file, end + ending.size() - file));
  return link;
}

bool is_package(View link) {
  return link.ends_with(".csv");
}

bool is_numbered_page(View link) {
  const View place = before_query(link);
  return contains(place, "/detail-id-") && contains(place, ".html");
}

bool is_shop_front(View link) {
  return !shop_front(link).empty();
}

bool is_anything(View) {
  return true;
}

// The order decides where markers overlap. A shop that is built gets its name from sites.h as third entry.
constexpr Route table[] = {
    {"图片、视频等文件的网址", {"nos.netease.com/haitaoauth"}, download_direct_file_link, is_file},
    {"淘宝助理CSV数据包", {}, localize_csv_package, is_package},
    {"店铺首页的海报图（淘宝、天猫、1688、速卖通）", {}, download_shop_front, is_shop_front},
    {"京东拍卖", {"paimai.jd.com/"}, download_jd_auction_item},
    {"京东", {"jd."}, download_jd_item},
    {"eBay", {"www.ebay."}, download_ebay_item},
    {"1号店", {"item.yhd.com"}, download_yhd_item},
    {"衣联网", {"www.eelly.com/"}, download_eelly_item},
    {"苏宁易购", {"product.suning.com/"}, download_suning_item},
    {"美丽说", {"www.meilishuo.com/share/item/"}, download_meilishuo_item},
    {"蘑菇街", {"shop.mogujie.com/detail/", "shop.mogu.com/detail/"}, download_mogujie_item},
    {"顺丰优选", {"www.sfbest.com/html/products/"}, download_sfbest_item},
    {"聚划算", {"detail.ju.taobao.com"}, download_juhuasuan_item},
    {"贝贝网", {".beibei.com/detail/"}, download_beibei_item},
    {"亚马逊", {"www.amazon."}, download_amazon_item},
    {"敦煌网", {".dhgate.com/"}, download_dhgate_item},
    {"阿里巴巴国际站", {".alibaba.com/"}, download_alibaba_intl_item},
    {"淘知网", {"shop.taozhi.cn/"}, download_taozhi_item},
    {"洋码头", {"www.ymatou.com/product/"}, download_ymatou_item},
    {"Richbon", {"www.richbon.com/shop/shopdetail.html?"}, download_richbon_item},
    {"国美在线", {"item.gome.com.cn/"}, download_gome_item},
    {"折800", {"shop.zhe800.com/"}, download_zhe800_item},
    {"品质365", {"www.pinzhi365.com/product/"}, download_pinzhi365_item},
    {"杭州女装网", {"www.hznzcn.com/product-"}, download_hznzcn_item},
    {"拼多多", {"yangkeduo.com/", "mobile.pinduoduo.com/"}, download_pinduoduo_item},
    {"天虹", {"www.tianhong.cn/"}, download_tianhong_item},
    {"海尔商城", {".ehaier.com/product/"}, download_haier_mall_item},
    {"九机网", {".9ji.com/"}, download_9ji_item},
    {"考拉海购", {".kaola.com/product/", ".kaola.com.hk/product/"}, download_kaola_item},
    {"行云全球汇", {".xyb2b.com/"}, download_xingyun_item},
    {"海带商城", {".seatent.com/"}, download_seatent_item},
    {"啪啪购", {".papago.hk/"}, download_papago_item},
    {"百度Mall", {"mall.baidu.com/product?"}, download_baidu_mall_item},
    {"蜜芽", {".mia.", ".miyabaobei."}, download_mia_item},
    {"楚楚街",
     {"chuchujie.com/index.php?s=/WebProduct/product_detail/product_id/",
      "m.chuchujie.com/details/detail.html"},
     download_chuchujie_item},
    {"Etsy", {".etsy."}, download_etsy_listing},
    {"佳惠全球购", {".jhqqbuy.com/Detail/"}, download_jhqqbuy_item},
    {"彼此间", {".bicijian.com/"}, download_bicijian_item},
    {"俏货网", {".13qh.com/goods/"}, download_13qh_goods},
    {"当当网", {"product.dangdang.com/"}, download_dangdang_item},
    {"米兰站", {".milanzhanbag.com/"}, download_milanzhan_item},
    {"意法网", {".yffsc.com/shop/item-"}, download_yffsc_item},
    {"邮乐网", {".ule.com/item/"}, download_ule_item},
    {"唯品会", {".vip.com/detail-"}, download_vip_item},
    {"卷皮网", {".juanpi.com/deal/"}, download_juanpi_deal},
    {"微店", {"weidian.com/item.html?itemID="}, download_weidian_item},
    {"华为商城", {".vmall.com/product/"}, download_vmall_product},
    {"好乐买", {".okbuy.com/"}, download_okbuy_item},
    {"微信公众号文章", {"weixin.qq.com/s"}, download_weixin_article},
    {"批发户", {".pfhoo.com/"}, download_pfhoo_item},
    {"拿货网", {".shop.nahuo.com/product", "item.nahuo.com/wap/wpitem/"}, download_nahuo_product},
    {"达令", {".daling.com/detail-"}, download_daling_item},
    {"网易严选", {".163.com/item/detail"}, download_yanxuan_item},
    {"一起火", {"item.17huo.com/"}, download_17huo_item},
    {"Chinabrands商品页", {".chinabrands.com/item/product"}, download_chinabrands_product_page},
    {"360好药", {".360haoyao.com/item/"}, download_360haoyao_item},
    {"易批货", {".yipihuo.com"}, download_yipihuo_item},
    {"随车行", {".365autogo.com/product/"}, download_365autogo_product},
    {"奇摩超級商城", {".mall.yahoo.com/item/"}, download_yahoo_tw_mall_item},
    {"Lazada", {".lazada."}, download_lazada_item},
    {"有赞", {".youzan."}, download_youzan_goods},
    {"贝店", {"m.beidian.com/"}, download_beidian_item},
    {"Soim", {".soim."}, download_soim_product},
    {"多商网", {".ecduo.cn/product/"}, download_ecduo_product},
    {"分期乐", {"item.fenqile.com"}, download_fenqile_item},
    {"必要商城", {".biyao.com/products/"}, download_biyao_product},
    {"有货", {"yohobuy.com/product/"}, download_yohobuy_product},
    {"生意网", {".3e3e.cn/product/"}, download_3e3e_product},
    {"安踏", {".anta.cn/anta-"}, download_anta_product},
    {"小米有品", {"youpin.mi.com/detail", ".xiaomiyoupin.com"}, download_xiaomi_youpin_item},
    {"虾皮", {"shopee.", ".shopee", "xiapibuy."}, download_shopee_item},
    {"搜款网", {"vvic.com/item/"}, download_vvic_item},
    {"网商园", {".wsy.com/"}, download_wsy_item},
    {"名媛网", {".lv82.com/goods-"}, download_lv82_item},
    {"MT优品", {".mtp18.com/"}, download_mt_item},
    {"青创网", {".17qcc."}, download_17qcc_item},
    {"E宠商城", {"item.epet.com/"}, download_epet_item},
    {"寺库", {"item.secoo.com/"}, download_secoo_item},
    {"搜鞋网", {".sooxie."}, download_sooxie_item},
    {"齐心商城", {"www.comix.com.cn/"}, download_comix_item},
    {"齐心企业购", {"b2b.comix.com.cn/"}, download_comix_b2b_item},
    {"小红书商品", {".xiaohongshu.com/goods/", ".xiaohongshu.com/goods-detail/"}, download_xiaohongshu_goods},
    {"Supermarto", {".supermarto.net/common/index.html#shop/item/"}, download_supermarto_item},
    {"微店日记", {"weidian.com/p5/diary/pages/diary.php", "h5.weidian.com/show/"}, download_weidian_diary},
    {"企叮咚", {"www.7dingdong.com/goods/addCart"}, download_7dingdong_item},
    {"Mgebuy", {"www.mgebuy.com/item.html"}, download_mgebuy_item},
    {"净果", {".newjg.com/"}, download_newjg_item},
    {"QQ会员商城", {"umall.vip.qq.com/"}, download_qq_mall_item},
    {"小红书笔记",
     {".xiaohongshu.com/discovery/item/", ".xiaohongshu.com/explore/"},
     download_xiaohongshu_note},
    {"格力商城", {"mall.gree.com/mall"}, download_gree_mall_item},
    {"一起做网店", {".17zwd.com/item.htm"}, download_17zwd_item},
    {"91家纺网", {".91jf.com"}, download_91jf_item, is_numbered_page},
    {"Chinabrands", {".chinabrands."}, download_chinabrands_item},
    {"抖音小店", {"haohuo.jinritemai.com/", "/views/product/item2"}, download_douyin_item},
    {"包牛牛", {".bao66.cn/"}, download_bao66_item},
    {"速卖通", {aliexpress}, download_aliexpress_item},
    {"托尼斯", {".toonies.cn/item/"}, download_toonies_item},
    {"义乌购", {".yiwugo.com/product/"}, download_yiwugo_item},
    {"又拍相册", {"yupoo"}, {}, nullptr, true},
    {"淘宝、天猫、阿里巴巴", {}, download_taobao_family_item, is_anything},
};

bool takes(const Route& route, View link) {
  if (route.takes && route.takes(link)) return true;
  return std::any_of(std::begin(route.markers), std::end(route.markers), [&](View marker) {
    const bool with_query = marker.find('?') != View::npos;
    return !marker.empty() && contains(with_query ? link : before_query(link), marker);
  });
}

const Route& route_of(View link) {
  return *std::find_if(std::begin(table), std::end(table),
                       [&](const Route& route) { return takes(route, link); });
}

// Who shows or writes an address often leaves out "www."
Text with_www(const Text& link) {
  const Text host = host_of(link);
  if (host.empty() || site_of(host) != host || route_of(link).takes != is_anything) return link;
  const Text whole = Text(link).insert(link.find("//") + 2, "www.");
  return route_of(computer_link(whole)).takes == is_anything || is_shared_link(link) ? link : whole;
}

// With this value, WeChat shows a check in front of more articles.
Text without_checksum(Text link) {
  const Text value = "chksm=" + value_in(link, "chksm");
  for (const Text& part : {"&amp;" + value, "&" + value, value + "&amp;", value + "&", "?" + value})
    link = replace(link, part, "");
  return link;
}

// The site ignores the words in front of the number; this is the form that the downloader reads.
Text old_aliexpress_address(View link) {
  return "https://www.aliexpress.com/item/"
         "AFS-ZDJP-Men-2018-New-Summer-Men-s-Solid-Military-Short-Sleeves-Shirts-Cotton-Breathable-Chemise/" +
         aliexpress_id(link) + ".html";
}

bool is_old_aliexpress_page(View link) {
  const Text words = text_between_markers(link, "item/", "/");
  return (contains(words, "-") && !contains(words, "?")) || contains(link, "store/product/");
}

}  // namespace

std::span<const Route> routes() {
  return table;
}

Text item_address(View line) {
  if (is_package_path(line)) return "http://" + Text(line);
  Text link(line);
  for (View blank : {" ", "\t", "　"}) link = replace(link, blank, "");
  link = whole_picture(link);
  for (const auto& [from, to] : copied_forms) link = replace(link, from, to, Case::any);
  link = replace(replace(link, "com//", "com/"), "cn//", "cn/");
  if (!has_scheme(link)) link = (link.starts_with("//") ? "http:" : "http://") + link;
  link = without_checksum(link);
  link = with_www(with_usual_host(link));
  const bool is_cut_off = contains(link, ".tmall.") && contains(link, "%22,%22");  // out of a script
  link = is_cut_off ? plain_link(link) : computer_link(link);
  const Text front = shop_front(link);
  return front.empty() ? link : front;
}

Job job_for(View line, bool old_aliexpress_mode) {
  Text link = item_address(line);
  const Route& route = route_of(link);
  if (route.markers[0] != aliexpress) return {route, link, route.worker};
  if (old_aliexpress_mode) return {route, old_aliexpress_address(link), download_taobao_family_item};
  return {route, link, is_old_aliexpress_page(link) ? download_taobao_family_item : route.worker};
}
