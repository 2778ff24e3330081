#include "visit/refusals.h"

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

// Items may be called so, too: labels for "安全验证", say. Their titles are longer.
bool has_title_of_check(View page) {
  constexpr std::size_t longest = 32;
  const Text title = trim(piece(text_between_markers(page, "<title", "</title"), ">", ""));
  return title.size() <= longest &&
         contains_any(title, {"Captcha Interception", "验证码", "安全验证", "京东验证", "Page Verification",
                              "Just a moment", "Pardon Our Interruption", "Security Measure",
                              "Sina Visitor System", "Access Denied"});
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
  return has_no_goods || contains_any(remove_scripts(page),
                                      {"下架", "不存在", "商品已失效", "宝贝已失效", "no longer available"});
}
