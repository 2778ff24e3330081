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
    if (is_silent(host)) return {.end = Answer::End::broken};
    const Answer answer = http_.send(request, stop, into);
    note(host, answer.end != Answer::End::broken);
    return answer;
  }
  CookieJar& cookies() override { return http_.cookies(); }
  void begin_anew() {
    const std::lock_guard lock(mutex_);
    silences_.clear();
  }

 private:
  static constexpr int patience = 8;  // four pictures at once, twice

  bool is_silent(const Text& host) {
    const std::lock_guard lock(mutex_);
    return silences_[host] >= patience;
  }
  void note(const Text& host, bool answered) {
    const std::lock_guard lock(mutex_);
    int& silences = silences_[host];
    if (answered) {
      silences = -1;  // it answers: what breaks off later is worth its own tries
    } else if (silences >= 0) {
      ++silences;
    }
  }

  Http& http_;
  std::mutex mutex_;
  std::map<Text, int> silences_;
};
