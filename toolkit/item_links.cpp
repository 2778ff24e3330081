/*
 * Recognises links to items of shops by comparing them with tables of link forms, takes the item's
 * numbers out of them, and builds from these a link for computers or a name. A link is first split
 * into host and path. Then the forms with a shop or a link for computers are tried, after them the
 * plain ones, and at last the adverts that carry another address inside. The result, a form with
 * its numbers, feeds both the rebuilding of links and the naming. The first fitting form wins, so
 * the order inside the tables matters. Nothing is kept between calls.
 */
#include "toolkit/item_links.h"

#include <QByteArray>
#include <algorithm>

#include "toolkit/encoding.h"
#include "toolkit/escapes.h"
#include "toolkit/links.h"

namespace {

// Several forms share these as their link for computers, and some have them as their own link,
// too. computer_link compares the two members of a form, and equal ones tell it that a link is
// already one for computers, so both places must hold the same text.
constexpr View taobao = "item.taobao.com/item.htm?id=#", tmall = "detail.tmall.com/item.htm?id=#",
               offer = "detail.1688.com/offer/#.html", jd = "item.jd.com/#.html",
               pinduoduo = "mobile.yangkeduo.com/goods.html*", dangdang = "product.dangdang.com/#.html",
               vip = "detail.vip.com/detail-#-#.html", weidian = "weidian.com/item.html?itemID=#",
               vvic = "www.vvic.com/item/#", note = "www.xiaohongshu.com/explore/#*",
               alibaba = "www.alibaba.com/product-detail/subject-#.html";

// A form of a shop's links. "#" stands for a number, which may have letters, "@" for one that may be made of
// letters alone, and "*" for anything. In a host "*." stands for any names in front, or for none, and ".*"
// for the ending of any country. The values of a link's query may come in any order, with others between
// them.
struct Form {
  View shop;  // the shop that gives the numbers; "": each host gives its own
  // Needs a "/" behind the host, where numbers_in cuts it, and at least one "#" or "@". A form
  // without numbers would look like one that doesn't fit.
  View link;  // how the link reads, behind its scheme
  // The link for computers. "*" stands for the whole query, and "/" in front for the host that the link has.
  View computer{};
  View value{};  // That link needs it in its query, unless the query has another one.
};

// The first form that fits counts: "…/item/*/#" stands in front of "…/item/#", which would take a number out
// of the item's title.
constexpr Form forms[] = {
    {"taobao", taobao, taobao},
    {"taobao", "world.taobao.com/item/#"},
    {"taobao", "h5.m.taobao.com/awp/core/detail.htm?id=#", taobao},
    {"taobao", "main.m.taobao.com/detail/index.html?id=#", taobao},
    {"taobao", "main.m.taobao.com/security-h5-detail/home?id=#", taobao},
    {"taobao", "m.intl.taobao.com/detail/detail.html?id=#", taobao},
    {"taobao", "new.m.taobao.com/detail.htm?id=#", taobao},
    {"taobao", "a.m.taobao.com/i#", taobao},
    {"taobao", "*.taobao.com/list/item/#", taobao},
    {"taobao", "*.simba.taobao.com/cc_im?id=#", taobao},  // adverts
    {"taobao", "uland.taobao.com/coupon/edetail?itemId=#", taobao},
    {"taobao", tmall, tmall},
    {"taobao", "detail.tmall.com/item_o.htm?id=#", tmall},
    {"taobao", "chaoshi.detail.tmall.com/item.htm?id=#"},
    {"taobao", "detail.tmall.hk/*?id=#"},
    {"taobao", "detail.m.tmall.com/item.htm?id=#", tmall},
    {"taobao", "m.tmall.com/detail/detail.html?id=#", tmall},
    {"taobao", "a.m.tmall.com/i#", tmall},
    {"taobao", "detail.liangxinyao.com/item.htm?id=#", tmall},
    {"taobao", "detail.ju.taobao.com/home.htm?item_id=#"},
    {"taobao", "detail.ju.taobao.com/home.htm?itemId=#"},
    {"1688", offer, offer},
    {"1688", "item.1688.com/offer/#", offer},
    {"1688", "m.1688.com/offer/#", offer},
    {"1688", "m.1688.com/huo/detail-#", offer},
    {"1688", "detail.m.1688.com/page/index.html?offerId=#", offer},
    {"1688", "ma.m.1688.com/*?offerId=#", offer},  // links of the shop's app
    {"jd", jd, jd},
    {"jd", "item.m.jd.com/ware/view.action?wareId=#", jd},
    {"jd", "item.m.jd.com/product/#", jd},
    {"jd", "item.m.jd.com/#", jd},
    {"jd", "m.jd.com/product/#", jd},
    {"jd", "wqitem.jd.com/item/view?sku=#", jd},
    {"jd", "i-item.jd.com/#", jd},
    {"jd", "ic-item.jd.com/#", jd},
    {"jd", "re.jd.com/cps/item/#", jd},
    {"jd", "item.jkcsjd.com/#", jd},
    {"jd", "item.yiyaojd.com/#", jd},
    {"jd", "item.jingdonghealth.cn/#", jd},
    {"jd", "mitem.jingdonghealth.cn/product/#", jd},
    {"jd", "item.jd.hk/#"},
    {"jd", "npcitem.jd.hk/#"},
    {"jd", "mitem.jd.hk/product/#", "item.jd.hk/#.html"},
    {"jd", "mitem.jd.hk/#", "npcitem.jd.hk/#.html"},
    {"pinduoduo", "mobile.yangkeduo.com/duo_coupon_landing.html?goods_id=#", pinduoduo},
    {"pinduoduo", "mobile.yangkeduo.com/goods_comments.html?goods_id=#", pinduoduo},
    {"pinduoduo", "mobile.yangkeduo.com/*.html?goods_id=#"},
    {"pinduoduo", "mobile.pinduoduo.com/*.html?goods_id=#", pinduoduo},
    {"suning", "product.suning.com/#/#"},
    {"suning", "m.suning.com/product/#/#", "product.suning.com/#/#.html"},
    {"suning", "m.suning.com/product/#", "product.suning.com/0000000000/#.html"},
    {"dangdang", dangdang},
    {"dangdang", "product.m.dangdang.com/product.php?pid=#", dangdang},
    {"dangdang", "product.m.dangdang.com/detail#-*", dangdang},
    {"dangdang", "product.m.dangdang.com/#", dangdang},
    {"dangdang", "m.dangdang.com/product.php?product_id=#", dangdang},
    {"vip", vip},
    {"vip", "m.vip.com/product-#-#", vip},
    {"vip", "mst.vip.com/*?brandId=#&goodsId=#", vip},
    {"kaola", "goods.kaola.com/product/#"},
    {"kaola", "m-goods.kaola.com/product/#", "goods.kaola.com/product/#.html"},
    {"yhd", "item.yhd.com/#"},
    {"yhd", "item.m.yhd.com/#", "item.yhd.com/#.html"},
    {"weidian", "*.weidian.com/item.html?itemID=#", weidian},
    {"weidian", "h5.weidian.com/m/weidian-buyer/item/index.html?itemID=#", weidian},
    {"vvic", "*.vvic.com/item/#", vvic},
    {"youzan", "*.youzan.com/wscgoods/detail/#"},
    {"youzan", "*.youzan.com/v2/goods/#"},
    {"youzan", "*.youzan.com/*/goods?alias=#"},
    {"xiaohongshu", "www.xiaohongshu.com/goods-detail/#"},
    {"xiaohongshu", "www.xiaohongshu.com/goods/#"},
    {"xiaohongshu", "www.xiaohongshu.com/discovery/item/#"},
    {"xiaohongshu", "www.xiaohongshu.com/explore/#"},
    {"xiaohongshu", "*.xiaohongshu.com/search_result/#", note, "xsec_source=pc_search"},
    {"xiaohongshu", "*.xiaohongshu.com/user/profile/*/#", note, "xsec_source=pc_user"},
    {"xiaohongshu", "*.rednote.com/explore/#", note},
    {"xiaohongshu", "*.rednote.com/discovery/item/#", note},
    {"xiaohongshu", "*.rednote.com/search_result/#", note, "xsec_source=pc_search"},
    {"xiaohongshu", "*.rednote.com/user/profile/*/#", note, "xsec_source=pc_user"},
    {"douyin", "haohuo.jinritemai.com/*?id=#"},
    {"douyin", "haohuo.snssdk.com/*?id=#"},
    {"aliexpress", "*.aliexpress.*/item/*/#"},
    {"aliexpress", "*.aliexpress.*/item/#"},
    {"aliexpress", "*.aliexpress.*/i/#"},
    {"aliexpress", "*.aliexpress.*/store/product/*_#"},
    {"aliexpress", "*.aliexpress.*/ssr/*?productIds=#", "/item/#.html"},
    {"aliexpress", "*.aliexpress.*/gcp/*?productIds=#", "/item/#.html"},
    {"aliexpress", "*.aliexpress.*/p/*?productIds=#", "www.aliexpress.com/item/#.html"},
    {"www.alibaba.com", "*.alibaba.com/product-detail/*_#"},  // each language has a host of its own
    {"www.alibaba.com", "*.alibaba.com/product-detail/*-#"},
    {"www.alibaba.com", "*.alibaba.com/p-detail/*-#", "/product-detail/subject-#.html"},
    {"www.alibaba.com", "*.alibaba.com/pla/*_#", "/product-detail/subject-#.html"},
    {"www.alibaba.com", "*.alibaba.com/product-introduction/*_#", "/product-detail/subject-#.html"},
    {"www.alibaba.com", "*.alibaba.com/product/#-#*", alibaba},  // the second one is the supplier's
    {"www.alibaba.com", "*.alibaba.com/product/#*", alibaba},
    {"www.dhgate.com", "*.dhgate.com/product/*/#"},
    {"", "m.ebay.com/itm/*/#", "www.ebay.com/itm/#"},
    {"", "m.ebay.com/itm/#", "www.ebay.com/itm/#"},
    {"", "www.ebay.*/p/*?iid=#", "/itm/#"},
    {"", "mpaimai.jd.com/#", "paimai.jd.com/#"},
    {"", "www.mogujie.com/detail/#", "shop.mogujie.com/detail/#"},
    {"", "h5.mogu.com/detail-normal/index.html?itemId=#", "shop.mogu.com/detail/#"},
    {"", "*.vmall.com/product/comdetail/index.html?prdId=#", "www.vmall.com/product/#.html"},
    {"", "home.mi.com/shop/detail?gid=#", "www.xiaomiyoupin.com/detail?gid=#"},
    {"", "item.m.gome.com.cn/product-#-#", "item.gome.com.cn/#-#.html"},
    {"", "m.ule.com/item/detail/#", "www.ule.com/item/#.html"},
    {"", "*.17zwd.com/item/#", "/item.htm?GID=#"},
    {"", "detail.91jf.com/goods/#", "www.91jf.com/detail-id-#.html"},
    {"", "app.bicijian.com/*?goods_id=#", "www.bicijian.com/goods/id/#"},
    {"", "m.biyao.com/product/show?designid=#", "www.biyao.com/products/#.html"},
    {"", "m.eelly.com/goods/#", "www.eelly.com/goods/#.html"},
    {"", "m.ehaier.com/*/productDetail/#", "item.ehaier.com/product/#.html"},
    {"", "www.epet.com/goods/#", "item.epet.com/#.html"},
    {"", "wap.epet.com/goods.html?gid=#", "item.epet.com/#.html"},
    {"", "item.m.fenqile.com/#", "item.fenqile.com/#.html"},
    {"", "www.okbuy.com/product/detail/#", "www.okbuy.com/detail/#.html"},
    {"nahuo", "*.nahuo.com/product/#"},
    {"nahuo", "item.nahuo.com/wap/wpitem/#"},
    {"sooxie", "*.sooxie.com/#"},
    {"sooxie", "*.sooxie.com/detail/#"},
    {"bao66 p", "*.bao66.cn/p/#"},  // "/product/5" may be another item than "/p/5"
    {"pfhoo s", "*.pfhoo.com/s/#"},
};

// The forms of all other shops: each host gives its own numbers, and no link has another one for computers.
constexpr View other_forms[] = {
    "www.ebay.*/itm/*/#",
    "www.ebay.*/itm/#",
    "www.amazon.*/dp/#*",
    "www.amazon.*/*/dp/#*",
    "www.amazon.*/*gp/product/#*",
    "www.amazon.*/*gp/aw/d/#*",
    "*.etsy.com/*listing/#*",
    "*.lazada.*/*-i#-*",
    "*.lazada.*/*-i#",
    "*.lazada.*/products/i#-*",
    "*.lazada.*/products/i#",
    "*.shopee.*/*product/#/#",
    "*.shopee.*/opaanlp/#/#",
    "*.shopee.*/*-i.#.#",
    "*.shopee.*/*?shopid=#&itemid=#",
    "*.xiapibuy.*/*product/#/#",
    "*.xiapibuy.*/*-i.#.#",
    "*.xiapibuy.*/*?shopid=#&itemid=#",
    "paimai.jd.com/#",
    "*.kaola.com/product/#",
    "*.kaola.com.hk/product/#",
    "weidian.com/p5/diary/pages/diary.php?id=#",
    "h5.weidian.com/show/#",
    "mp.weixin.qq.com/s/@",
    "mp.weixin.qq.com/s?__biz=#&mid=#&idx=#",
    "umall.vip.qq.com/*/product/#",
    "umall.vip.qq.com/v2?product=#",
    "shop.mogujie.com/detail/#",
    "shop.mogu.com/detail/#",
    "*.vmall.com/product/#",
    "*.xiaomiyoupin.com/detail?gid=#",
    "youpin.mi.com/detail?gid=#",
    "*.163.com/item/detail?id=#",
    "item.gome.com.cn/#-#",
    "*.ule.com/item/#",
    "tw.mall.yahoo.com/item/*-#",
    "tw.mall.yahoo.com/item/#",
    "*.13qh.com/goods/#",
    "item.17huo.com/#",
    "*.17qcc.com/item/#",
    "*.17zwd.com/item.htm?GID=#",
    "*.360haoyao.com/item/#",
    "*.365autogo.com/product/#",
    "*.3e3e.cn/product/detail/#",
    "*.3e3e.cn/product/@",
    "*.7dingdong.com/goods/addCart?gid=#",
    "*.91jf.com/detail-id-#",
    "*.9ji.com/product/#",
    "*.anta.cn/anta-#-#",
    "mall.baidu.com/product?id=#",
    "*.bao66.cn/product/#",
    "*.beibei.com/detail/p/#",
    "m.beidian.com/detail/detail.html?iid=#",
    "*.bicijian.com/goods/id/#",
    "*.biyao.com/products/#",
    "*.chinabrands.com/item/product-#",
    "*.chinabrands.com/item/product#",
    "*.chinabrands.cn/*?goods_id=#",
    "m.chuchujie.com/details/detail.html?id=#",
    "www.comix.com.cn/product/#",
    "b2b.comix.com.cn/goods/#",
    "*.daling.com/detail-#",
    "*.ecduo.cn/product/#",
    "*.eelly.com/goods/#",
    "*.ehaier.com/product/#",
    "item.epet.com/#",
    "item.fenqile.com/#",
    "mall.gree.com/mall/item/#",
    "*.hznzcn.com/product-#",
    "*.jhqqbuy.com/Detail/#",
    "*.juanpi.com/deal/#",
    "*.lv82.com/goods-#",
    "*.meilishuo.com/share/item/#",
    "*.mgebuy.com/item.html?itemId=#",
    "*.mia.com/item-#",
    "*.milanzhanbag.com/product.jsp?id=#",
    "*.mtp18.com/index.php?product_id=#",
    "*.newjg.com/index.php?product_id=#",
    "*.okbuy.com/detail/#",
    "*.papago.hk/goods-#",
    "*.pfhoo.com/p/#",
    "*.pinzhi365.com/product/#",
    "*.richbon.com/shop/shopdetail.html?branduid=#",
    "*.seatent.com/goods/#",
    "item.secoo.com/#",
    "*.sfbest.com/html/products/#/#",
    "*.soim.kr/Product/Detail/View/pid/#*",
    "*.supermarto.net/*shop/item/#/#",
    "shop.taozhi.cn/goods/show?id=#",
    "*.tianhong.cn/product-#?skuId=#",
    "*.tianhong.cn/product-#",
    "*.toonies.cn/item/#",
    "*.wsy.com/item.htm?id=#",
    "*.xyb2b.com/Home/Goods/detail/id/#",
    "*.yffsc.com/shop/item-#",
    "*.yipihuo.com/product-#",
    "*.yiwugo.com/product/detail/#",
    "*.ymatou.com/product/#",
    "*.yohobuy.com/product/#",
    "shop.zhe800.com/m/detail?productId=#",
    "shop.zhe800.com/products/#",
};

// Only ASCII counts, whatever the locale, so the bytes of a Chinese character end a word.
bool is_letter_or_digit(char c) {
  return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// The word at the beginning of the text. It may go on behind "-" and "_", but not behind `end`.
Text word_at(View text, char end = '\0') {
  // With "-" as `end`, "12-34.html" gives "12"; without it, "12-34". The word is empty if the text
  // begins with any other character.
  return {text.begin(), std::ranges::find_if_not(text, [&](char c) {
            return is_letter_or_digit(c) || ((c == '-' || c == '_') && c != end);
          })};
}

View without_scheme(View link) {
  const std::size_t end = link.find("://");
  return end < link.find('/') ? link.substr(end + 3) : link;
}

// A link taken apart once, so that the many forms can be compared with it without splitting it
// again.
struct Link {
  explicit Link(View link) : whole(link), host(host_of(link)) {
    const Text site = site_of(host);
    in_any_country = host.substr(0, host.size() - site.size()) + before(site, ".") + ".*";
    path = without_scheme(link);
    // Drops the host and its slash: "a.com/item/5" leaves "item/5". Without a slash, size() - 1 +
    // 1 drops everything. For an empty text the subtraction wraps around and the + 1 brings it
    // back to 0, so nothing is removed.
    path.remove_prefix(std::min(path.find('/'), path.size() - 1) + 1);
    // Behind "index.html#" stands the address of a page, behind any other "#" a place in it.
    const std::size_t end = path.find_first_of("?#");
    // "index.html#/item/5?x=1" keeps "index.html#/item/5", while "item/5#top" ends at the "#". If
    // there is neither "?" nor "#", `end` is npos and the path stays whole.
    const bool goes_on = end != View::npos && path.substr(0, end + 1).ends_with("index.html#");
    path = path.substr(0, goes_on ? path.find('?') : end);
    // So "item/5/" fits the same forms as "item/5"; numbers_in would refuse the slash that is left
    // over.
    if (path.ends_with('/')) path.remove_suffix(1);
  }
  // Both point into the caller's text, so a Link must not outlive it. `whole` is kept because the
  // values of the query are read from it.
  View whole, path{};
  Text host, in_any_country{};  // "www.ebay.co.uk", "www.ebay.*"
};

// "*.vvic.com" fits "vvic.com" itself, by the text behind "*.", and "m.vvic.com", by its ending
// ".vvic.com". The dot stays in that ending, or else "myvvic.com" would fit as well. A form that
// ends in ".*" is compared with the host whose country is replaced in the same way.
bool is_at(const Link& link, View host) {
  const View own = host.ends_with(".*") ? link.in_any_country : link.host;
  if (!host.starts_with("*.")) return own == host;
  return own == host.substr(2) || own.ends_with(host.substr(1));
}

// The numbers in the link that stand where the form has "#" or "@". Empty: the link has another form.
std::vector<Text> numbers_in(const Link& link, View form) {
  // First the host is compared, then the path from left to right, and at last the query by its
  // names. The numbers come in the order of the form, and computer_form and item_name rely on
  // that.
  const std::size_t slash = form.find('/');
  if (!is_at(link, form.substr(0, slash))) return {};
  std::vector<Text> numbers;
  // Only the part between the host and the "?" is wanted here. Without a "?" the length becomes
  // huge, and substr cuts it at the end of the form.
  View path = link.path, wanted = form.substr(slash + 1, form.find('?') - slash - 1);
  while (!wanted.empty()) {
    // Each turn takes at most one mark and then the plain words up to the next mark. For
    // "detail-#-#.html" and "detail-12-34.html" the turns take "detail-", then "12" and "-", then
    // "34" and ".html".
    const bool anywhere = wanted[0] == '*', word = wanted[0] == '@', number = word || wanted[0] == '#';
    wanted.remove_prefix(anywhere || number);
    if (number) {
      // The character behind the mark ends the number. That is how "#-#" splits "12-34", which
      // would otherwise be taken as one word.
      numbers.push_back(word_at(path, wanted.empty() ? '\0' : wanted[0]));
      // An empty word has no digit either, so "#" never stands for nothing.
      const bool has_digits = numbers.back().find_first_of(decimal_digits) != Text::npos;
      if (!has_digits && !word) return {};  // a word of the title
      path.remove_prefix(numbers.back().size());
    }
    const View words = wanted.substr(0, wanted.find_first_of("#@*"));
    // Without "*" the words must stand right here. With it, their last place counts, because a
    // title may contain them, too: "*-#" takes "55" out of "red-shoe-55.html". A "*" with no words
    // behind it takes the whole rest, so a "#" directly behind "*" would find nothing.
    const std::size_t at = !anywhere ? 0 : words.empty() ? path.size() : find_last(path, words);
    // The check for npos must come first, as substr throws when it begins behind the end.
    if (at == View::npos || !begins_with(path.substr(at), words)) return {};
    path.remove_prefix(at + words.size());
    wanted.remove_prefix(words.size());
  }
  // What the form leaves over may be an ending such as ".html", but no further folder and no
  // longer word. So "item/5.html" fits "item/#" and "item/5/reviews" doesn't, and "show" doesn't
  // fit a form whose path is just "s".
  if (contains(path, "/") || (!path.empty() && is_letter_or_digit(path[0]))) return {};
  // With "&" turned into "?", each name of the query stands between "?" and "=":
  // "?shopid=#&itemid=#" asks for "shopid" and "itemid". The order in the link doesn't matter, but
  // each of them must be there.
  for (const Text& name : entries(replace(form, "&", "?"), "?", "=")) {
    // Takes only the beginning of the value, so "12,13" gives "12". Unlike in the path, a word
    // without digits counts here, since the name before it already tells what it is.
    numbers.push_back(word_at(value_in(link.whole, name)));
    if (numbers.back().empty()) return {};
  }
  return numbers;
}

// The views in `form` point to constant texts and the numbers are copies, so an Item may outlive
// its link.
struct Item {
  Form form{};
  std::vector<Text> numbers{};  // empty: the link has no known form
};

Item item_in(View whole) {
  // "goods.kaola.com/product/5" fits both tables. The one with shops is asked first, and so the
  // item gets the name "kaola:5" that it also has in links for phones.
  const Link link(whole);
  for (const Form& form : forms)
    if (auto numbers = numbers_in(link, form.link); !numbers.empty()) return {form, std::move(numbers)};
  // Shop and computer form stay empty. So computer_form returns such a link as it is, and
  // item_name uses the host.
  for (const View form : other_forms)
    if (auto numbers = numbers_in(link, form); !numbers.empty()) return {{"", form}, std::move(numbers)};
  return {};
}

// Some adverts hold the address of their item. Anyone may have written it, so only the number is taken.
Item item_in_advert(View link) {
  Form form;
  Text address;
  if (contains(link, ".jd.com/dsp/")) {
    // The form's own link stays empty and thus differs from its computer form. That makes
    // computer_link rebuild the advert instead of returning it.
    form = {"jd", "", jd};
    // The address lies in "ext" as Base64 in the alphabet for URLs. Its percent escapes must go
    // first, since they are not part of the Base64 text.
    const QByteArray code = QByteArray::fromStdString(percent_decode(value_in(link, "ext")));
    address = clean_text(QByteArray::fromBase64(code, QByteArray::Base64UrlEncoding).toStdString());
  } else if (contains(link, ".amazon.") && contains(link, "/sspa/click")) {
    // The slash in front keeps the host of the advert, and with it the country.
    form = {"", "", "/dp/#"};
    address = url_decode(value_in(link, "url"));
  } else {
    return {};
  }
  // The address may be without a host, such as "/dp/…", and then gets the one of the advert.
  // item_in is called rather than item_at, so an advert inside an advert is not followed.
  Item item = item_in(complete_address(link, address));
  // An item of another shop is refused, because its number would name something else in this form.
  if (item.numbers.empty() || item.form.shop != form.shop) return {};
  return {form, std::move(item.numbers)};
}

// All public functions get their item here. The address inside an advert is read only if the link
// itself has no known form.
Item item_at(View link) {
  Item item = item_in(link);
  return item.numbers.empty() ? item_in_advert(link) : item;
}

// The link's query. `value`, such as "from=list", stands in front, unless the query has another one.
Text query_of(View link, View value) {
  // Begins with the "?" and goes on to the end of the link, with any "#" part. Empty if the link
  // has no query.
  const View query = link.substr(std::min(link.find('?'), link.size()));
  const Text name = before(value, "=");
  // A name with an empty value counts as missing, so the form's value is still added.
  if (value.empty() || !value_in(link, name).empty()) return Text(query);
  Text result = "?" + Text(value);
  // Drops the "?", or nothing if the query is empty, where substr(1) would throw. An own
  // "xsec_source=" without a value is left out, lest the name stand there twice:
  // "?a=1&xsec_source=" becomes "?xsec_source=pc_user&a=1".
  for (const Text& own : split(query.substr(!query.empty()), "&"))
    if (own != name + "=") result += "&" + own;
  return result;
}

Text computer_form(const Item& item, View link) {
  // The two lengths differ by the scheme, which is copied below as the link has it, or not at all
  // if it has none.
  const View place = without_scheme(link), form = item.form.computer;
  if (form.empty()) return Text(link);
  Text result(link.substr(0, link.size() - place.size()));
  if (form.starts_with('/')) result += place.substr(0, place.find('/'));
  // The numbers are used in order, with no check for their end, so a computer form must not have
  // more "#" than the form's link gives numbers. It may have fewer: the one for
  // "*.alibaba.com/product/#-#*" uses the first and drops the supplier's.
  auto number = item.numbers.begin();
  for (const char c : form) {
    if (c == '#')
      result += *number++;
    else if (c == '*')
      result += query_of(link, item.form.value);
    else
      result += c;
  }
  return result;
}

}  // namespace

// Rebuilds even a link that is already for computers, which drops the rest of its query:
// "item.taobao.com/item.htm?spm=1&id=5" becomes "item.taobao.com/item.htm?id=5". A form without a
// link for computers, or no form at all, leaves the link whole.
Text plain_link(View link) {
  return computer_form(item_at(link), link);
}

// Equal members mean that the link is already for computers, or that it is no item's and both are
// empty. Either way it keeps its whole query.
Text computer_link(View link) {
  const Item item = item_at(link);
  return item.form.link == item.form.computer ? Text(link) : computer_form(item, link);
}

bool is_item_link(View link) {
  return !item_at(link).numbers.empty();
}

Text item_name(View link) {
  const Item item = item_at(link);
  if (item.numbers.empty()) return http_form(link);
  const Text plain = computer_form(item, link);
  if (item.form.link != item.form.computer && plain != link) return item_name(plain);
  // The first number follows ":", the others "/". "m.suning.com/product/5" is rebuilt with ten
  // zeros in front of the number and is then named "suning:0000000000/5".
  Text name = item.form.shop.empty() ? host_of(link) : Text(item.form.shop);
  for (const Text& number : item.numbers) name += (&number == &item.numbers[0] ? ":" : "/") + number;
  return name;
}

// The question comes first because the name of any other link is the link itself, and its "http:"
// has a colon, too.
Text item_number(View link) {
  return is_item_link(link) ? piece(item_name(link), ":", "") : Text{};
}
