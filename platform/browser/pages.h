#pragma once
// One way to get a page as a browser shows it: a worker asks, and always gets an answer.
#include <chrono>
#include <functional>
#include <stop_token>
#include <vector>

#include "platform/text_codec.h"

// The account field of a shop's login page. Passwords are the user's and the browser's business.
struct LoginForm {
  Text shop{};    // section of the settings that keeps the account
  Text origin{};  // "https://login.aliexpress.com": filled on no other scheme or host
  Text field{};   // its id in the page
};

// What a phone calls itself, for shops that hide their pages from computers: a line for a plain request.
inline constexpr View phone_agent =
    "User-Agent: Mozilla/5.0 (Linux; Android 10; K) AppleWebKit/537.36 (KHTML, like Gecko) "
    "Chrome/114.0.0.0 Mobile Safari/537.36";

// The pages of a list that all have one address: a button replaces the items.
struct Pager {
  Text next{};                                          // the words on the button: "下一页"
  std::function<std::vector<Text>(View page)> items{};  // numbers, say: other ones tell that the page turned
};

// What a page is wanted for, and how to see that it is there. The functions run on the window thread, and
// never after the worker has gone on.
struct PageProfile {
  std::function<bool(View page)> ready{};  // null: loaded is enough
  // A login or a check: the window is shown until it is passed. Null: every page that isn't ready.
  std::function<bool(View page)> needs_user{};
  Text hint{};  // caption of that window. Without one no window opens: what needs the user is unreachable
  bool visible = false;     // shown from the start
  bool for_phones = false;  // asked for as a phone would
  bool scrolls = false;     // read down to its end first, for lists that fill while they are read
  // A variable of the page's scripts, such as "rawData". What it held last stands behind the page's source as
  // `<script>window.rawData={…}</script>`, even when the scripts have removed it.
  Text script_value{};
  Pager pager{};
  int reloads = 0;  // when loading failed, or the page stays neither ready nor the user's turn
  std::chrono::milliseconds settle{1000};  // after each loading, for the page's scripts
  LoginForm login{};

  bool wants_user(View page) const {
    return needs_user ? needs_user(page) : !hint.empty() && ready && !ready(page);
  }
};

// Whoever is led there has to sign in, or to show that he is no robot, whatever the page looks like.
inline bool is_login_address(View address) {
  address = address.substr(0, address.find_first_of("?#"));
  const auto holds = [&](View part) { return address.find(part) != View::npos; };
  const View page = address.substr(address.rfind('/') + 1), name = page.substr(0, page.find('.'));
  return holds("//login.") || holds("//passport.") || name == "login" || name == "signin" ||
         holds("/_____tmd_____/") || holds("/risk_handler/");
}

struct PageRequest {
  Text address{};
  PageProfile profile{};
  // Of the page, where the profile has a pager. One after the other, each costs a press of the button; else
  // the list is turned from its first page on.
  int number = 1;
};

struct BrowserPage {
  enum class End {
    ready,
    closed,  // by the user, or he didn't do what the page wants
    stopped,
    timed_out,
    unreachable,
    no_such_page  // the button is greyed out before that number, or there is none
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
