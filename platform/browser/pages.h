#pragma once
// One way to get a page as a browser shows it: a worker asks, and always gets an answer.
#include <chrono>
#include <functional>
#include <stop_token>

#include "platform/text_codec.h"

struct PageProfile {
  std::function<bool(View page)> ready{};       // null: loaded is enough
  std::function<bool(View page)> needs_user{};  // a login or a check: the window is shown until ready
  std::function<Text(Text page)> normalise{};   // before both tests, and in the answer
  Text hint{};                                  // caption of the window while the user acts
  bool visible = false;                         // shown from the start
  int reloads = 0;
  std::chrono::milliseconds settle{1000};  // after loading, for the page's scripts
  std::chrono::seconds hidden_limit{30}, user_limit{600};
};

struct PageRequest {
  Text address{};
  PageProfile profile{};
};

struct BrowserPage {
  enum class End { ready, closed, stopped, timed_out };
  End end = End::timed_out;
  Text source{};   // empty unless ready
  Text address{};  // where the page ended up
};

class Pages {
 public:
  virtual ~Pages() = default;
  // Called by a worker, never by the window thread. Requests are served in turn.
  virtual BrowserPage get(const PageRequest&, std::stop_token) = 0;
};
