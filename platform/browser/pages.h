#pragma once
// One way to get a page as a browser shows it: a worker asks, and always gets an answer.
#include <chrono>
#include <functional>
#include <stop_token>

#include "platform/text_codec.h"

// The account field of a shop's login page. Passwords are the user's and the browser's business.
struct LoginForm {
  Text shop{};    // section of the settings that keeps the account
  Text origin{};  // "https://login.aliexpress.com": filled on no other scheme or host
  Text field{};   // its id in the page
};

// What a page is wanted for, and how to see that it is there. The functions run on the window thread.
struct PageProfile {
  std::function<bool(View page)> ready{};       // null: loaded is enough
  std::function<bool(View page)> needs_user{};  // a login or a check: the window is shown until it is passed
  Text hint{};                                  // caption of the window
  bool visible = false;                         // shown from the start
  int reloads = 0;  // when loading failed, or the page stays neither ready nor the user's turn
  std::chrono::milliseconds settle{1000};  // after each loading, for the page's scripts
  LoginForm login{};
};

// Whoever is led there has to sign in, whatever the page looks like.
inline bool is_login_host(View host) {
  return host.starts_with("login.") || host.starts_with("passport.");
}

struct PageRequest {
  Text address{};
  PageProfile profile{};
};

struct BrowserPage {
  enum class End {
    ready,
    closed,  // by the user, or he didn't do what the page wants
    stopped,
    timed_out,
    unreachable
  };
  End end = End::timed_out;
  Text source{};   // empty unless ready
  Text address{};  // where the page ended up
};

class Pages {
 public:
  virtual ~Pages() = default;
  // Called by a worker, never by the window thread. Requests are served in turn.
  virtual BrowserPage get(const PageRequest&, std::stop_token) = 0;
  // Clears the cookies of the browser and of the HTTP client, unless a visit lasts; there is no cache. Sites
  // that the user has seen in a page window keep theirs. Any thread.
  virtual void forget() = 0;
};
