#pragma once
// A client that gets a refusal for one text. Make a TestShop first.
#include <mutex>
#include <set>

#include "platform/http.h"
#include "toolkit/text.h"

// As sites say no: by an error, by a login, and in JSON.
inline const Answer refusals[] = {
    {.status = 503, .body = "busy"},
    {.status = 200, .type = "text/html", .body = "<form action='/login'><input type='password'></form>"},
    {.status = 200, .type = "application/json", .body = R"({"ret":["FAIL"],"code":403,"data":null})"}};

class RefusingHttp : public Http {
 public:
  // `place`: host and path. `left`: so many answers come before the refusals.
  RefusingHttp(std::set<Text>& asked, const Text& place = {}, const Answer& refusal = {}, int left = 0)
      : asked_(asked), place_(place), refusal_(refusal), left_(left) {}

  Answer send(const Request& request, std::stop_token stop, const std::filesystem::path* into) override {
    const Text place = before(piece(request.url, "://", ""), "?");
    if (!request.media && !into) {
      const std::lock_guard lock(mutex_);
      asked_.insert(place);
      if (place == place_ && left_-- <= 0) return refusal_;
    }
    return http_->send(request, stop, into);
  }
  CookieJar& cookies() override { return http_->cookies(); }

 private:
  const std::unique_ptr<Http> http_ = make_http();
  std::mutex mutex_;
  std::set<Text>& asked_;  // all places that gave texts
  const Text place_;
  const Answer refusal_;
  int left_;
};
