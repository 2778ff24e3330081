#pragma once
// Passes requests on, and waits with them while there is no network: they would only fail, and so would all
// that come after them.
#include <atomic>
#include <mutex>

#include "visit/visit.h"

class Network : public Http, public Pages {
 public:
  Network(Http& http, Pages& pages, VisitHost& host) : http_(http), pages_(pages), host_(host) {}

  // `links` are worked off now: their sites, too, tell whether there is a network.
  void begin(const std::vector<Text>& links);
  void begin_link() { distrusts_ = false; }
  // Why an answer to this link's requests was none; "" for other reasons.
  Text problem() const;

  Answer send(const Request&, std::stop_token, const Path* into) override;
  BrowserPage get(const PageRequest&, std::stop_token) override;
  CookieJar& cookies() override { return http_.cookies(); }
  void forget() override { pages_.forget(); }

 private:
  using Clock = std::chrono::steady_clock;
  bool waited(Clock::time_point begin, const std::stop_token&);
  bool is_away(Clock::time_point begin, const std::stop_token&);
  bool answers(const Text& site, bool must_prove_itself, const std::stop_token&);
  void note_answer(View address);
  void note_missing(View address);
  bool is_missing(View address);

  Http& http_;
  Pages& pages_;
  VisitHost& host_;
  std::set<Text> sites_{};
  std::atomic<bool> distrusts_ = false;
  std::mutex looking_;        // one request looks for all, and the others wait with it
  Clock::time_point back_{};  // when the network last came back
  std::mutex mutex_;          // guards what follows
  // The site that answered last, as "https://item.taobao.com". With https it has proved who it is, and only
  // another site with https takes its place.
  Text latest_{};
  // Hosts: those that have answered, and those that no name server knew while there was a network.
  std::set<Text> answered_{}, missing_{};
  Clock::time_point found_{};  // when the latest look that found the network began
};
