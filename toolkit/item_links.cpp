#include "toolkit/item_links.h"

#include <algorithm>

#include "toolkit/escapes.h"
#include "toolkit/links.h"

namespace {

constexpr View taobao = "item.taobao.com/item.htm?id=#", tmall = "detail.tmall.com/item.htm?id=#",
               offer = "detail.1688.com/offer/#.html", jd = "item.jd.com/#.html",
               pinduoduo = "mobile.yangkeduo.com/goods.html?*", dangdang = "product.dangdang.com/#.html",
               vip = "detail.vip.com/detail-#-#.html", weidian = "weidian.com/item.html?itemID=#",
               vvic = "www.vvic.com/item/#";

// A form of a shop's links. "#" stands for a number, which may have letters, and "*" for anything. The values
// of a link's query may come in any order, with others between them.
struct Form {
  View shop;        // the shop that gives the numbers; "": each host gives its own
  View link;        // how the link begins, behind its scheme
  View computer{};  // the link for computers; "*" stands for the whole query
};

constexpr Form forms[] = {
    {"taobao", taobao, taobao},
    {"taobao", "world.taobao.com/item/#"},
    {"taobao", "h5.m.taobao.com/awp/core/detail.htm?id=#", taobao},
    {"taobao", "main.m.taobao.com/detail/index.html?id=#", taobao},
    {"taobao", "new.m.taobao.com/detail.htm?id=#", taobao},
    {"taobao", "a.m.taobao.com/i#", taobao},
    {"taobao", tmall, tmall},
    {"taobao", "chaoshi.detail.tmall.com/item.htm?id=#"},
    {"taobao", "detail.tmall.hk/*?id=#"},
    {"taobao", "detail.m.tmall.com/item.htm?id=#", tmall},
    {"taobao", "m.tmall.com/detail/detail.html?id=#", tmall},
    {"taobao", "a.m.tmall.com/i#", tmall},
    {"1688", offer},
    {"1688", "m.1688.com/offer/#", offer},
    {"1688", "detail.m.1688.com/page/index.html?offerId=#", offer},
    {"1688", "ma.m.1688.com/*?offerId=#", offer},  // links of the shop's app
    {"jd", jd, jd},
    {"jd", "item.m.jd.com/ware/view.action?wareId=#", jd},
    {"jd", "item.m.jd.com/product/#", jd},
    {"jd", "item.m.jd.com/#", jd},
    {"jd", "m.jd.com/product/#", jd},
    {"jd", "item.jd.hk/#"},
    {"jd", "npcitem.jd.hk/#"},
    {"jd", "mitem.jd.hk/product/#", "item.jd.hk/#.html"},
    {"jd", "mitem.jd.hk/#", "npcitem.jd.hk/#.html"},
    {"pinduoduo", "mobile.yangkeduo.com/duo_coupon_landing.html?goods_id=#", pinduoduo},
    {"pinduoduo", "mobile.yangkeduo.com/goods_comments.html?goods_id=#", pinduoduo},
    {"pinduoduo", "mobile.yangkeduo.com/*?goods_id=#"},
    {"pinduoduo", "mobile.pinduoduo.com/*?goods_id=#", pinduoduo},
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
    {"weidian", "*weidian.com/item.html?itemID=#", weidian},
    {"vvic", "*vvic.com/item/#", vvic},
    {"youzan", "*.youzan.com/wscgoods/detail/#"},
    {"youzan", "*.youzan.com/v2/goods/#"},
    {"youzan", "*.youzan.com/*/goods?alias=#"},
    {"xiaohongshu", "www.xiaohongshu.com/goods-detail/#"},
    {"xiaohongshu", "www.xiaohongshu.com/discovery/item/#"},
    {"xiaohongshu", "www.xiaohongshu.com/explore/#"},
    {"douyin", "haohuo.jinritemai.com/*?id=#"},
    {"aliexpress", "*aliexpress.*/item/#"},
    {"aliexpress", "*aliexpress.*/item/*/#"},
    {"", "m.ebay.com/itm/#", "www.ebay.com/itm/#"},
    {"", "www.ebay.*/itm/#"},
    {"", "www.ebay.*/itm/*/#"},
    {"", "www.amazon.*/dp/#"},
    {"", "www.amazon.*/gp/product/#"},
    {"", "www.amazon.*/gp/aw/d/#"},
    {"", "www.alibaba.com/product-detail/*_#"},
    {"", "www.dhgate.com/product/*/#"},
    {"", "*.etsy.com/*listing/#"},
    {"", "*.lazada.*-i#"},
    {"", "shop.mogujie.com/detail/#"},
    {"", "www.vmall.com/product/#"},
    {"", "www.xiaomiyoupin.com/detail?gid=#"},
    {"", "you.163.com/item/detail?id=#"},
    {"", "item.gome.com.cn/#-#"},
    {"", "www.ule.com/item/#"},
    {"", "*.17qcc.com/item/#"},
    {"", "*.17zwd.com/item.htm?GID=#"},
    {"", "www.wsy.com/item.htm?id=#"},
    {"", "www.ymatou.com/product/#"},
    {"", "shopee.*/product/#/#"},
    {"", "shopee.*-i.#.#"},
};

bool is_letter_or_digit(char c) {
  return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// The word at the beginning of the text; "": it has no digit, so it is no number.
Text number_at(View text) {
  const View word(text.begin(), std::ranges::find_if_not(text, is_letter_or_digit));
  return Text(word.find_first_of(decimal_digits) == View::npos ? View() : word);
}

// The numbers in the link that stand where the form has "#". Empty: the link has another form.
std::vector<Text> numbers_in(View link, View form) {
  std::vector<Text> numbers;
  const auto take_number = [&](View text) {
    numbers.push_back(number_at(text));
    return numbers.back().size();
  };
  View path = link.substr(0, link.find('?')), wanted = form.substr(0, form.find('?'));
  while (!wanted.empty()) {
    const bool anywhere = wanted[0] == '*', number = wanted[0] == '#';
    wanted.remove_prefix(anywhere || number);
    if (number) {
      path.remove_prefix(take_number(path));
      if (numbers.back().empty()) return {};
    }
    const View words = wanted.substr(0, wanted.find_first_of("#*"));
    if (anywhere && path.find(words) == View::npos) return {};  // this quick look is enough for most links
    const std::size_t at = !anywhere ? 0 : words.empty() ? path.size() : find_last(path, words);
    if (at == View::npos || !begins_with(path.substr(at), words)) return {};
    path.remove_prefix(at + words.size());
    wanted.remove_prefix(words.size());
  }
  if (!path.empty() && is_letter_or_digit(path[0])) return {};
  for (const Text& name : entries(replace(form, "&", "?"), "?", "="))
    if (take_number(value_in(link, name)) == 0) return {};
  return numbers;
}

struct Item {
  const Form* form = nullptr;
  std::vector<Text> numbers{};
};

View without_scheme(View link) {
  const std::size_t end = link.find("://");
  return end < link.find('/') ? link.substr(end + 3) : link;
}

Item item_at(View link) {
  link = without_scheme(link);
  for (const Form& form : forms)
    if (auto numbers = numbers_in(link, form.link); !numbers.empty()) return {&form, std::move(numbers)};
  return {};
}

Text computer_form(const Item& item, View link) {
  if (!item.form || item.form->computer.empty()) return Text(link);
  Text result(link.substr(0, link.size() - without_scheme(link).size()));
  auto number = item.numbers.begin();
  for (const char c : item.form->computer) {
    if (c == '#')
      result += *number++;
    else if (c == '*')
      result += link.substr(link.find('?') + 1);
    else
      result += c;
  }
  return result;
}

}  // namespace

Text plain_link(View link) {
  return computer_form(item_at(link), link);
}

Text computer_link(View link) {
  const Item item = item_at(link);
  return item.form && item.form->link == item.form->computer ? Text(link) : computer_form(item, link);
}

bool is_item_link(View link) {
  return item_at(link).form;
}

Text item_name(View link) {
  const Item item = item_at(link);
  if (!item.form) return http_form(link);
  const Text plain = computer_form(item, link);
  if (item.form->link != item.form->computer && plain != link) return item_name(plain);
  Text name = item.form->shop.empty() ? host_of("//" + Text(without_scheme(link))) : Text(item.form->shop);
  for (const Text& number : item.numbers) name += (&number == &item.numbers[0] ? ":" : "/") + number;
  return name;
}
