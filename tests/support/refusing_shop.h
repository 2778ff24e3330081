#pragma once
// A client that gets answers as the test shop gives them, but for one page that is refused after some of
// them. Each address is asked once only, so that a test can run through all pages. Make a TestShop first.
#include <map>
#include <mutex>

#include "platform/http.h"
#include "toolkit/text.h"

// As sites say no.
inline const std::pair<const char*, Answer> refusals[] = {
    {"error", {.status = 503, .body = "busy"}},
    {"login", {.status = 200, .body = "<form action='/login'><input type='password'></form>"}},
    {"button", {.status = 200, .body = "<title>Hello</title><button>I am here</button>"}},
    {"check", {.status = 200, .body = "<script>document.cookie = 'a=1'; location.reload()</script>"}},
    {"refusal", {.status = 200, .body = R"({"ret":["FAIL"],"code":403,"data":null})"}}};

class RefusingShop : public Http {
 public:
  Answer send(const Request& request, std::stop_token stop, const std::filesystem::path* into) override {
    const std::lock_guard lock(mutex_);
    const Text page = before(request.url, "?");
    if (!request.media) ++pages[page];
    if (page == refused && answers_left-- <= 0) return refusal;
    if (into) return http_->send(request, stop, into);
    const auto [known, is_new] = answers_.try_emplace(request.url + "\n" + request.body);
    if (is_new) known->second = http_->send(request, stop);
    return known->second;
  }
  CookieJar& cookies() override { return http_->cookies(); }

  std::map<Text, int> pages;  // how often each was asked for
  Text refused{};
  Answer refusal{};
  int answers_left = 0;

 private:
  const std::unique_ptr<Http> http_ = make_http();
  std::mutex mutex_;
  std::map<Text, Answer> answers_;
};
