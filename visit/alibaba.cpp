#include "visit/alibaba.h"

#include <algorithm>

#include "platform/site_of.h"
#include "toolkit/clock.h"
#include "toolkit/digest.h"

namespace {

constexpr View key = "12574478";  // the one that the sites' pages have
constexpr View values_begin = "&data=";
constexpr char session_ended[] = "FAIL_SYS_SESSION_";

constexpr View own_sites[] = {"taobao.com",  "tmall.com",      "tmall.hk",      "1688.com",
                              "alibaba.com", "aliexpress.com", "aliexpress.us", "aliexpress.ru",
                              "alicdn.com",  "jiyoujia.com",   "95095.com"};

// Whether an answer is JSON, with or without the name of a function around it. A description may hold JSON,
// too, which its seller wrote.
bool is_json(View answer) {
  const View front = answer.substr(0, answer.find('{'));
  return front.size() < answer.size() && front.find_first_of("<'\"=") == View::npos;
}

// Only the front part of the cookie signs; behind it stands how long it holds.
Text token_for(View host, const CookieJar& cookies) {
  for (const Cookie& cookie : cookies.all()) {
    const View domain = View(cookie.domain).substr(cookie.domain.starts_with('.'));
    const bool holds = host == domain || host.ends_with("." + Text(domain));
    if (cookie.name == "_m_h5_tk" && holds) return before(cookie.value, "_");
  }
  return {};
}

Request signed_question(Request question, const CookieJar& cookies) {
  const Text time = std::to_string(current_time_millis());
  const Text values = url_decode(piece(question.url, values_begin, ""));
  const Text signature =
      md5(token_for(host_of(question.url), cookies) + "&" + time + "&" + Text(key) + "&" + values);
  question.url = Address::own(replace(question.url, "&api=", "&t=" + time + "&sign=" + signature + "&api="));
  return question;
}

// The first answer may only bring the cookie that the next question is signed with.
Answer send_signed(Http& http, const Request& question, std::stop_token stop) {
  Answer answer;
  for (int i = 0; i < 2 && (i == 0 || contains(answer.body, "FAIL_SYS_TOKEN_")); ++i)
    answer = http.send(signed_question(question, http.cookies()), stop);
  return answer;
}

}  // namespace

const Marks alibaba_answers{"\"SUCCESS",        "FAIL_SYS_TOKEN_",   "FAIL_SYS_UNAUTHORIZED", "FAIL_SYS_API_",
                            "FAIL_SYS_ILEGEL_", "FAIL_SYS_ILLEGAL_", "FAIL_SYS_SESSION_",     "\"FAIL_BIZ_"};

bool is_alibaba_wall(View answer) {
  const auto is_flag = [](const JsonMember& member) { return member.key.starts_with("rgv587_flag"); };
  if (is_json(answer))
    return std::ranges::any_of(json_members(answer), is_flag) ||
           contains_any(alibaba_verdict(answer), {"RGV587_ERROR", "FAIL_SYS_USER_VALIDATE"});
  const auto names_check = [](const Text& script) {
    return contains_any(script, {"_____tmd_____", "x5secdata", "sec.taobao.com/query.htm", "aliyunwaf_"});
  };
  return is_bare(answer) && std::ranges::any_of(entries(answer, "<script", "</script"), names_check);
}

Text alibaba_verdict(View answer) {
  return is_json(answer) ? json_member(answer, "ret") : Text{};
}

Text address_of_alibaba_check(View answer) {
  if (!is_json(answer)) return {};
  Text address = json_member(answer, "url");
  if (address.empty()) address = json_member(json_member(answer, "data"), "url");
  const Text site = site_of(host_of(complete_address("https://www.taobao.com/", address)));
  return std::ranges::find(own_sites, site) == std::end(own_sites) ? Text{} : address;
}

bool asks_alibaba_user(View page) {
  const auto wants_user = [](const Text& frame) {
    return contains_any(frame, {"//login.", "//passport.", "/_____tmd_____/"});
  };
  return is_alibaba_wall(page) || std::ranges::any_of(entries(page, "<iframe", ">"), wants_user) ||
         contains_any(page,
                      {"getQRCodeURL", "data-nc-lang", "J_CodeContainer", "/get_img?identity", "login-form",
                       "fm-login", "咱是正常人", "Please input captcha", "发现您的网络环境有异常"}) ||
         contains(page, "<title>X5</title>", Case::any);
}

bool offers_alibaba_login(View page) {
  return contains_any(page, {"登录</div>", "登录</span>", "login-form", "checkcodeImg"}, Case::any);
}

Gate alibaba_gate(View hint) {
  const PageProfile check{.needs_user = may_want_user, .hint = Text(hint)};
  return {.stands = is_alibaba_wall, .show = [=](View answer) {
            return PageRequest{address_of_alibaba_check(answer), check};
          }};
}

Gate alibaba_gate(const PageRequest& login) {
  return {.stands =
              [](View answer) {
                return is_alibaba_wall(answer) || contains(alibaba_verdict(answer), session_ended);
              },
          .show = [=, check = alibaba_gate(login.profile.hint)](
                      View answer) { return is_alibaba_wall(answer) ? check.show(answer) : login; }};
}

Request alibaba_question(View host, View name, View version, View values) {
  const Text interface(name), number(version);
  Request question{.url = "https://" + Text(host) + "/h5/" + interface + "/" + number +
                          "/?jsv=2.6.1&appKey=" + Text(key) + "&api=" + interface + "&v=" + number +
                          "&type=jsonp&dataType=jsonp&callback=mtopjsonp1" + Text(values_begin) +
                          url_encode(values),
                   .way = send_signed};
  question.url.is_own = true;
  return question;
}
