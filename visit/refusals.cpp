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

// Any page may hold these words in its scripts, in an item's title, or, if it is whole, in what people wrote.
bool says_too_often(View page) {
  const auto says_so = [](View text) {
    return contains_any(text, {"访问过于频繁", "操作过于频繁", "访问太频繁", "访问频次异常",
                               "暂时无法展示该商品的信息", "Too Many Requests"});
  };
  return is_bare(page) && says_so(page) &&
         says_so(strip_html_to_text(remove_parts(remove_scripts(page), "<title", "</title>")));
}

// A piece of a description is none, and its seller may have written anything.
bool is_document(View page) {
  return contains_any(page, {"<html", "<head", "<body", "<title"}, Case::any);
}

// A seller may write the marks of checks into his texts, but not into the page's scripts and tags. The tags
// of a description are his own.
bool has_in_markup(View page, std::initializer_list<View> marks) {
  const bool is_description = !is_document(page) && !contains(page, "<script", Case::any);
  if (is_description || !contains_any(page, marks)) return false;
  const Text shown = strip_html_to_text(remove_scripts(page));
  return std::ranges::any_of(marks,
                             [&](View mark) { return contains(page, mark) && !contains(shown, mark); });
}

// "访问过于频繁，请输入验证码"
bool says_how_to_go_on(View page) {
  return says_too_often(page) && contains(page, "<") &&
         contains_any(strip_html_to_text(remove_scripts(page)), {"验证", "输入", "滑块"});
}

// Most shops offer a search on every page.
bool has_form_to_pass(View page) {
  const std::vector<Text> forms = entries(page, "<form", "</form");
  return std::ranges::any_of(forms, [](const Text& form) {
    return contains(form, "<input", Case::any) && !contains_any(form, {"search", "搜索"}, Case::any);
  });
}

Refusal told_by(View address) {
  const Text place = piece(address, "//", "?");  // A login's query may name any other page.
  const bool is_front_page_of_1688 = place == "www.1688.com/" && contains(address, ".notfound");
  const bool is_front_page_of_jd = place == "www.jd.com/" && address.ends_with("/?d");
  if (place.starts_with("error.item.taobao.com/error/noitem") ||
      contains(place, "/shtml/static/wrongpage.html") || is_front_page_of_1688 || is_front_page_of_jd)
    return Refusal::gone;
  if (place.starts_with("pc-frequent-pro.pf.jd.com") || contains(place, "/website-login/error") ||
      (contains(place, "/404") && contains(address, "error_code=300013")))
    return Refusal::too_often;
  return contains(place, "/404") && contains(address, "error_code=300031") ? Refusal::hidden : Refusal::none;
}

// Whether an element says nothing else. Descriptions of goods hold such words, too, as in "旧款商品已下架".
bool says_alone(View shown, std::initializer_list<View> sentences) {
  constexpr std::size_t mark_at_end = 3;
  if (!contains_any(shown, sentences)) return false;
  const std::vector<Text> texts = entries(shown, ">", "<");
  return std::ranges::any_of(texts, [&](const Text& text) {
    const Text words = trim(replace(replace(text, "\r", " "), "\n", " "));
    return std::ranges::any_of(sentences, [&](View sentence) {
      return words.starts_with(sentence) && words.size() <= sentence.size() + mark_at_end;
    });
  });
}

// `shown` is the page without its scripts.
bool says_gone(View page, View shown) {
  // Pinduoduo says it to the page's scripts alone.
  if (contains(page, "\"goods\":null") && contains(page, "\"needLogin\":false")) return true;
  return says_alone(shown, {"商品已下架", "商品不存在", "抱歉，页面无法访问", "Product not found",
                            "Page not found"}) ||
         contains_any(
             shown, {"\"商品已下架\"", "\"商品不存在\"", "您查看的宝贝不存在", "您查看的商品找不到了",
                     "您查看的商品不存在", "您访问的商品不存在", "你访问的商品不存在", "该商品已下柜",
                     "该商品已下架", "此商品已下架", "商品已经下架啦", "商品过期不存在", "商品已下架或不存在",
                     "商品走丢了", "您要访问的页面不存在", "您要访问的页面暂时没有找到", "您访问的页面不见了",
                     "404-阿里巴巴", "cs_404_link"}) ||
         contains_any(shown,
                      {"this listing was ended", "this listing sold on", "looking for has ended",
                       "looks like this page is missing", "sorry, this item is unavailable",
                       "sorry, this item is sold out", "sorry, this item is no longer available",
                       "this item and shop are currently unavailable", "this product is no longer available",
                       "not a functioning page on our site", "the page you requested can not be found"},
                      Case::any);
}

}  // namespace

bool has_check_as_title(View page) {
  return std::ranges::find(titles_of_checks, title_of(page)) != std::end(titles_of_checks);
}

bool is_check(View page) {
  if (only_sets_cookie(page) || has_check_as_title(page)) return true;
  if (!is_bare(page)) return false;
  const bool says_so =
      says_how_to_go_on(page) ||
      contains_any(page, {"请按住滑块", "Checking your browser before you access",
                          "Click the button below to continue shopping", "detected unusual traffic"});
  return has_check_in_title(page) || (says_so && is_document(page)) ||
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
  const bool is_limit = says_too_often(page) && !says_how_to_go_on(page) && !has_form_to_pass(page);
  if (answer.limited() || is_limit) return Refusal::too_often;
  const Text shown = remove_scripts(page);
  // The sites say so of goods on sale, too, to who asks often.
  if (contains_any(shown, {"商品已售罄，推荐以下相似商品", "当前笔记暂时无法浏览"})) return Refusal::hidden;
  return answer.status == 410 || says_gone(page, shown) ? Refusal::gone : Refusal::none;
}
