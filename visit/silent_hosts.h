#pragma once
// Passes requests on, but asks no more pictures of a server that has left the first ones unanswered:
// each would hold the batch for as long as a try may last.
#include <map>
#include <mutex>

#include "platform/http.h"
#include "toolkit/links.h"

class WithoutSilentHosts : public Http {
 public:
  explicit WithoutSilentHosts(Http& http) : http_(http) {}

  Answer send(const Request& request, std::stop_token stop, const std::filesystem::path* into) override {
    if (!request.media) return http_.send(request, stop, into);
    const Text host = host_of(request.url);
    if (!may_ask(host)) return {.end = Answer::End::broken};
    const Answer answer = http_.send(request, stop, into);
    if (answer.end != Answer::End::broken) note_answer(host);
    return answer;
  }
  CookieJar& cookies() override { return http_.cookies(); }
  void begin_anew() {
    const std::lock_guard lock(mutex_);
    hosts_.clear();
  }

 private:
  using Clock = std::chrono::steady_clock;
  struct Host {
    bool answers = false;  // what breaks off later is worth its own tries
    int asked = 0;
    Clock::time_point since = Clock::now();
  };

  // Four pictures at once, and each of them twice if that takes no long time. A single one may be large and
  // the line slow.
  bool may_ask(const Text& name) {
    const std::lock_guard lock(mutex_);
    Host& host = hosts_[name];
    const bool slow = Clock::now() - host.since > std::chrono::seconds(45);
    return host.answers || ++host.asked <= (slow ? 4 : 8);
  }
  void note_answer(const Text& name) {
    const std::lock_guard lock(mutex_);
    hosts_[name].answers = true;
  }

  Http& http_;
  std::mutex mutex_;
  std::map<Text, Host> hosts_;
};
