#pragma once
// Passes requests on, and tells a shop that is down from a network that is.
#include <algorithm>
#include <mutex>

#include "platform/http.h"
#include "toolkit/links.h"

class Network : public Http {
 public:
  explicit Network(Http& http) : http_(http) {}

  Answer send(const Request& request, std::stop_token stop, const Path* into) override {
    Answer answer = http_.send(request, stop, into);
    const std::lock_guard lock(mutex_);
    if (answer.status > 0) hosts_[0] = host_of(request.url);
    if (answer.status > 0 || answer.end == Answer::End::broken) answers_ = answer.status > 0;
    return answer;
  }
  CookieJar& cookies() override { return http_.cookies(); }

  void begin_anew() { answers_ = false; }  // for the next link
  // The latest request got no answer, nor does one to the host that answered last, or to large ones.
  bool is_away(const std::stop_token& stop) const {
    return !answers_ && std::ranges::none_of(hosts_, [&](const Text& host) {
      return http_.send({.url = "https://" + host + "/favicon.ico"}, stop, nullptr).status > 0;
    });
  }

 private:
  Http& http_;
  std::mutex mutex_;  // several pictures are asked for at once
  bool answers_ = false;
  std::vector<Text> hosts_{"www.taobao.com", "www.jd.com", "www.baidu.com"};
};
