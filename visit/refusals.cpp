#include "visit/refusals.h"

#include <algorithm>

#include "platform/browser/pages.h"
#include "toolkit/encoding.h"
#include "toolkit/html.h"
#include "visit/alibaba.h"

namespace {

bool shows_nothing(View page) {
  return !contains(page, "<img", Case::any) && trim(strip_html_to_text(remove_scripts(page))).empty();
}

// Some checks show nothing: they set a cookie and load the page again.
bool only_sets_cookie(View page) {
  return is_bare(page) && contains(page, "document.cookie") && shows_nothing(page);
}

constexpr View titles_of_checks[] = {"Captcha Interception",
                                     "验证码中间页",
                                     "验证码拦截",
                                     "验证码",
                                     "百度安全验证",
                                     "安全验证",
                                     "京东验证",
                                     "Page Verification",
                                     "Just a moment",
                                     "Security Measure",
                                     "Sina Visitor System",
                                     "Access Denied",
                                     "Pardon Our Interruption"};

Text title_of(View page) {
  return trim(piece(text_between_markers(page, "<title", "</title"), ">", ""));
}

// On a whole page only a check has no other words in its title.
bool has_check_in_title(View page) {
  constexpr std::size_t longest = 32;
  const Text title = title_of(page);
  return title.size() <= longest &&
         std::ranges::any_of(titles_of_checks, [&](View words) { return contains(title, words); });
}

// A seller may write the marks of checks into his texts, but not into the page's scripts and tags.
bool has_in_markup(View page, std::initializer_list<View> marks) {
  if (!contains_any(page, marks)) return false;
  const Text shown = strip_html_to_text(remove_scripts(page));
  return std::ranges::any_of(marks,
                             [&](View mark) { return contains(page, mark) && !contains(shown, mark); });
}

// What people read on a page: each sentence between two line ends, in small letters, with English commas, and
// with one word for goods. `shown` is the page without its scripts.
Text sentences(View shown) {
  // Answers of interfaces may hold Chinese as codes.
  Text text = replace(script_unescape(shown), "\n", " ");
  for (const View end : {"\"", ".", "!", "~", "|", " - ", "。", "！", "…", "～", "；", "："})
    text = replace(text, end, "\n");
  for (const auto& [other, word] : {std::pair{"，", ","}, {"宝贝", "商品"}, {"产品", "商品"}, {"<", "\n<"}})
    text = replace(text, other, word);
  text = "\n" + strip_html_to_text(text) + "\n";
  std::ranges::transform(text, text.begin(), small_letter);
  return text;
}

bool says_gone(Text said) {
  // Only sites speak so, and of the page that was asked for.
  if (contains_any(said, {"该商品已下架", "此商品已下架", "该商品已下柜", "商品走丢了", "商品已经下架啦",
                          "商品已下架或不存在", "商品过期不存在", "查看的商品不存在", "查看的商品找不到了",
                          "访问的商品不存在", "访问的页面不存在", "访问的页面暂时没有找到",
                          "您访问的页面不见了", "抱歉,页面无法访问", "404-阿里巴巴"}) ||
      contains_any(
          said,
          {"\nproduct not found\n", "\npage not found\n", "404 page not found",
           "\nthis item is no longer available\n", "this listing was ended", "this listing sold on",
           "looking for has ended", "looks like this page is missing", "sorry, this item is unavailable",
           "sorry, this item is sold out", "sorry, this item is no longer available",
           "this item and shop are currently unavailable", "this product is no longer available",
           "not a functioning page on our site", "the page you requested can not be found"}))
    return true;
  // People write "旧款商品已下架", "宝贝不存在色差" and "商品已下架，买不到第二件了". So brief words must be
  // a whole sentence, but for polite ones and an invitation to go elsewhere.
  for (const View invitation : {",请返回", ",请去", ",请看", ",请选", ",请联系", ",去", ",看看"})
    said = replace(said, invitation, "\n");
  constexpr View polite_words =
      "很 非常 抱歉 对不起 您 你 所 要 访问 查看 浏览 找 的 该 此 当前 经 被 者 了 啦 哦 或已下架 或不存在 "
      "或已删除 404 ,";
  for (const Text& word : split(polite_words, " ")) said = replace(said, word, "");
  said = replace(said, " ", "");
  return contains_any(
      said, {"\n商品已下架\n", "\n商品不存在\n", "\n商品已失效\n", "\n商品已删除\n", "\n页面不存在\n"});
}

// Without these tags a text is a piece of a description, and its seller may have written anything.
bool is_document(View text) {
  return contains_any(text, {"<html", "<head", "<body", "<title", "<script"}, Case::any);
}

// Items' titles may say so, too.
bool says_too_often(View page) {
  return contains_any(sentences(remove_parts(remove_scripts(page), "<title", "</title>")),
                      {"访问过于频繁", "操作过于频繁", "访问太频繁", "访问频次异常",
                       "暂时无法展示该商品的信息", "\ntoo many requests", "429 too many requests"});
}

Refusal told_by(View address) {
  const Text place = piece(address, "//", "?");  // A login's query may name any other page.
  const bool is_front_page_of_1688 = place == "www.1688.com/" && contains(address, ".notfound");
  const bool is_front_page_of_jd = place == "www.jd.com/" && address.ends_with("/?d");
  if (place.starts_with("error.item.taobao.com/error/noitem") || contains(place, "/shop/noshop.htm") ||
      contains(place, "/shtml/static/wrongpage.html") || is_front_page_of_1688 || is_front_page_of_jd)
    return Refusal::gone;
  if (place.starts_with("pc-frequent-pro.pf.jd.com") || contains(place, "/website-login/error") ||
      (contains(place, "/404") && contains(address, "error_code=300013")))
    return Refusal::too_often;
  return contains(place, "/404") && contains(address, "error_code=300031") ? Refusal::hidden : Refusal::none;
}

}  // namespace

Text without_hidden(View html) {
  Text page = remove_parts(html, "<!--", "-->");
  for (const Text& tag : entries(page, "<", ">"))
    if (contains(replace(tag, " ", ""), "display:none", Case::any) && contains(page, "</" + before(tag, " ")))
      for (const Text& hidden : inside_each(page, tag + ">", before(tag, " ")))
        page = replace(page, tag + ">" + hidden, ">");
  return page;
}

bool has_check_as_title(View page) {
  return std::ranges::find(titles_of_checks, title_of(page)) != std::end(titles_of_checks);
}

bool is_check(View page) {
  if (only_sets_cookie(page) || has_check_as_title(page)) return true;
  if (!is_bare(page) || !is_document(page)) return false;
  return has_check_in_title(page) ||
         contains_any(page, {"请按住滑块", "Checking your browser before you access",
                             "Click the button below to continue shopping", "detected unusual traffic"}) ||
         has_in_markup(page, {"aliyun_waf",
                              "aliyunwaf_",
                              "id=\"renderData\"",
                              "acw_sc__v2",
                              "waf-nc-title",
                              "__tst_status",
                              "EO_Bot_Ssid",
                              "/_____tmd_____/",
                              "x5secdata",
                              "captcha-delivery.com",
                              "/splashui/",
                              "/errors/validateCaptcha",
                              "To discuss automated access",
                              "challenge-platform",
                              "__jsl_clearance",
                              "$_ts",
                              "wappass.baidu.com",
                              "antiFlag",
                              "captcha.made-in-china.com",
                              "passport.weibo.com/visitor"});
}

bool has_password_field(View page) {
  return contains_any(page, {"type=\"password\"", "type='password'", "type=password"}, Case::any);
}

bool is_notice(View text) {
  const std::size_t picture = find(text, "<img", 0, Case::any);
  const bool has_more = picture != find_last(text, "<img", View::npos, Case::any);
  const bool wants_click = contains_any(text, {"<form", "<button"}, Case::any);
  if (is_bare(text) && is_document(text) && (says_too_often(text) || (!has_more && wants_click))) return true;
  if (picture != View::npos) return false;
  // A script from outside may show a check, unless it serves the pictures, which may also be backgrounds.
  const auto lies_outside = [](const Text& script) { return contains(script, " src", Case::any); };
  return contains_any(text, {"<button", "<input"}, Case::any) ||
         (!contains(text, "url(") && std::ranges::any_of(entries(text, "<script", ">"), lies_outside));
}

bool has_login_in_title(View page) {
  return contains_any(title_of(page), {"登录", "Sign in", "Log in"}, Case::any);
}

bool may_want_user(View page) {
  return is_check(page) || asks_alibaba_user(page) || has_login_in_title(page);
}

Refusal refusal_of(const Answer& answer, View page) {
  if (const Refusal told = told_by(answer.url); told != Refusal::none) return told;
  const Text title = title_of(page);
  const bool is_barred = contains(page, "captcha-delivery.com") && contains(page, "'t':'bv'");
  if (is_barred || title == "Error Page | eBay" || title == "PC频控页 -京东商城") return Refusal::too_often;
  if (is_check(page) || is_login_address(answer.url)) return Refusal::none;
  const Text shown = remove_scripts(page);
  // The sites say so of goods on sale, too, to who asks often.
  if (contains_any(shown, {"商品已售罄，推荐以下相似商品", "当前笔记暂时无法浏览"})) return Refusal::hidden;
  // Pinduoduo says it to the page's scripts alone, and Amazon's page has this link in every language.
  const bool is_marked = (contains(page, "\"goods\":null") && contains(page, "\"needLogin\":false")) ||
                         contains(shown, "cs_404_link");
  if (answer.status == 410 || is_marked || says_gone(sentences(shown))) return Refusal::gone;
  const bool is_limited = answer.limited() || (is_bare(page) && says_too_often(without_hidden(page)));
  if (!is_limited) return Refusal::none;
  return offers_something(page) ? Refusal::may_be_check : Refusal::too_often;
}

// Shops offer it as a link, too, above any notice.
bool wants_scan(const Answer& answer, View page) {
  if (!is_bare(page) || refusal_of(answer, page) != Refusal::none) return false;
  const Text shown = without_hidden(remove_parts(remove_scripts(page), "<a ", "</a>"));
  return contains_any(strip_html_to_text(shown), {"扫码登录", "扫一扫登录", "扫描二维码登录"});
}
