#pragma once
// Passes requests on, and tells a shop that is down from a network that is.
#include <algorithm>
#include <array>
#include <atomic>

#include "platform/http.h"

class Network : public Http {
 public:
  explicit Network(Http& http) : http_(http) {}

  Answer send(const Request& request, std::stop_token stop, const Path* into) override {
    Answer answer = http_.send(request, stop, into);
    if (answer.status > 0 || answer.end == Answer::End::broken) answers_ = answer.status > 0;
    return answer;
  }
  CookieJar& cookies() override { return http_.cookies(); }

  void begin_anew() { answers_ = false; }  // for the next link
  // The latest request got no answer, and these never fail together.
  bool is_away(const std::stop_token& stop) const {
    const auto answers = [&](const char* host) {
      return http_.send({.url = Text("https://") + host + "/favicon.ico"}, stop, nullptr).status > 0;
    };
    return !answers_ &&
           std::ranges::none_of(std::to_array({"www.taobao.com", "www.jd.com", "www.baidu.com"}), answers);
  }

 private:
  Http& http_;
  std::atomic<bool> answers_ = false;
};
