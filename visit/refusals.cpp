#include "visit/refusals.h"

#include <algorithm>

#include "platform/browser/pages.h"
#include "toolkit/encoding.h"
#include "toolkit/html.h"
#include "visit/alibaba.h"

namespace {

// Some checks show nothing: they set a cookie and load the page again.
bool only_sets_cookie(View page) {
  return is_bare(page) && contains(page, "document.cookie") && !contains(page, "<img", Case::any) &&
         trim(strip_html_to_text(remove_scripts(page))).empty();
}

// Items may be called so, too: labels for "安全验证", say. Their titles are longer, and on a whole page only
// a check has no other words in its title.
bool has_title_of_check(View page) {
  constexpr std::size_t longest = 32;
  constexpr View titles[] = {"Captcha Interception",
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
  const Text title = trim(piece(text_between_markers(page, "<title", "</title"), ">", ""));
  const bool may_say_more = is_bare(page) && title.size() <= longest;
  return std::ranges::any_of(
      titles, [&](View words) { return may_say_more ? contains(title, words) : title == words; });
}

// Whether a site says that goods or a page are gone. Descriptions of goods hold such words, too, as in
// "宝贝不存在色差" and "红色（已下架）".
bool says_gone_of_goods(View text) {
  for (const Text what : {"商品", "宝贝", "产品", "页面"})
    if (contains_any(text, {what + "已下架", what + "已经下架", what + "已失效", what + "不存在<",
                            what + "不存在\"", what + "不存在，", what + "不存在或"}))
      return true;
  return false;
}

}  // namespace

bool is_check(View page) {
  if (only_sets_cookie(page) || has_title_of_check(page)) return true;
  // A whole page may hold these words in its scripts.
  return is_bare(page) && contains_any(page, {"aliyun_waf",
                                              "aliyunwaf_",
                                              "id=\"renderData\"",
                                              "acw_sc__v2",
                                              "waf-nc-title",
                                              "请按住滑块",
                                              "__tst_status",
                                              "EO_Bot_Ssid",
                                              "/_____tmd_____/",
                                              "x5secdata",
                                              "captcha-delivery.com",
                                              "Checking your browser before you access",
                                              "/splashui/",
                                              "/errors/validateCaptcha",
                                              "Click the button below to continue shopping",
                                              "To discuss automated access",
                                              "detected unusual traffic",
                                              "challenge-platform",
                                              "__jsl_clearance",
                                              "$_ts",
                                              "wappass.baidu.com",
                                              "antiFlag",
                                              "captcha.made-in-china.com",
                                              "passport.weibo.com/visitor"});
}

bool may_want_user(View page) {
  return is_check(page) || asks_alibaba_user(page) ||
         contains_any(text_between_markers(page, "<title", "</title"), {"登录", "Sign in", "Log in"},
                      Case::any);
}

bool asks_for_rest(const Answer& answer, View page) {
  const bool is_barred = contains(page, "captcha-delivery.com") && contains(page, "'t':'bv'");
  const bool is_too_fast = contains(text_between_markers(page, "<title", "</title"), "Error Page | eBay") ||
                           contains(answer.url, "/website-login/error");
  const bool says_so = is_bare(page) && contains_any(page, {"访问过于频繁", "操作过于频繁", "访问太频繁",
                                                            "Too Many Requests"});
  return is_barred || is_too_fast || says_so || (answer.limited() && !is_check(page));
}

bool says_gone(View page) {
  // Pinduoduo says it to the page's scripts alone.
  const bool has_no_goods = contains(page, "\"goods\":null") && contains(page, "\"needLogin\":false");
  const Text shown = remove_scripts(page);
  return has_no_goods || says_gone_of_goods(shown) ||
         contains_any(shown, {"item is no longer available", "product is no longer available"});
}
