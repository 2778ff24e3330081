#pragma once
// One way to get a page as a browser shows it: a worker asks, and always gets an answer.
#include <algorithm>
#include <chrono>
#include <functional>
#include <stop_token>
#include <vector>

#include "platform/text_codec.h"

struct Answer;

// The account field of a shop's login page. Passwords are the user's and the browser's business.
struct LoginForm {
  Text shop{};    // the section of the settings that keeps the account
  Text origin{};  // "https://login.aliexpress.com": no other site's field is filled
  Text field{};   // the id of the account's field in the page
};

// The name by which a phone's browser introduces itself, as a header for requests. Some shops hide their
// pages from computers.
inline constexpr View phone_agent =
    "User-Agent: Mozilla/5.0 (Linux; Android 10; K) AppleWebKit/537.36 (KHTML, like Gecko) "
    "Chrome/114.0.0.0 Mobile Safari/537.36";

// For a list whose pages all have one address: a button replaces the items.
struct Pager {
  Text next{};  // the words on the button, such as "下一页"
  // Reads the items of a page, as their numbers, say. Other items than before tell that the page has turned.
  std::function<std::vector<Text>(View page)> items{};
};

// What a page is wanted for, and how to see that it is there. The functions run on the window thread, and
// only while the worker waits.
struct PageProfile {
  std::function<bool(View page)> ready{};  // null: a page is ready when it is loaded
  // Whether a login or a check shows. The window is then shown until the user has passed it. Null: every page
  // that isn't ready needs him.
  std::function<bool(View page)> needs_user{};
  // The caption of the window. Without it no window opens, and a page that needs the user is unreachable.
  Text hint{};
  bool visible = false;     // the window is shown from the start
  bool for_phones = false;  // the page is asked for as a phone would
  // The page is scrolled down to its end first, for lists that grow while they are read.
  bool scrolls = false;
  // The name of a variable of the page's scripts, such as "rawData". What it held last stands behind the
  // page's source as `<script>window.rawData={…}</script>`, even when the scripts have removed it.
  Text script_value{};
  Pager pager{};
  // Reads a page's bytes and their type. With it the text that the site sent is wanted, not what scripts made
  // of it, and a page that the site refuses to the browser, too, needs the user.
  std::function<Text(View bytes, View type)> decode{};
  // Whether a site's ordinary page is wanted, and not a list that is read on and on, or the way through a
  // login.
  bool is_for_people = false;
  // Whether a page that isn't ready tells why, as that of an item that is gone does. Some tell it by their
  // address alone: they are asked with an empty page first.
  std::function<bool(const Answer&, View page)> tells_why{};
  // Whether scripts have added the part that comes last. Null: nobody knows, which takes longer.
  std::function<bool(View page)> has_all{};
  bool needs_all = false;  // The user wants that part, so a page without it isn't whole.
  // Other pages that hold little may be checks that nobody has met yet. The user sees them for a while,
  // unless he has let one like this go by.
  std::function<bool(const Answer&, View page)> was_let_by{};
  // Whether such a page is a login all the same, by a code that a phone scans.
  std::function<bool(const Answer&, View page)> wants_scan{};
  // Whether an answer says that the site is asked too often.
  std::function<bool(const Answer&, View page)> asks_for_rest{};
  // How often the page is loaded again, when it failed to load, or is neither ready nor needs the user.
  int reloads = 0;
  // Time for the page's scripts after each loading. At the end of a page that is scrolled they get as much,
  // but never less than two seconds.
  std::chrono::milliseconds settle{1000};
  LoginForm login{};

  bool lacks_part(View page) const { return needs_all && !has_all(page); }
  bool wants_user(View page) const {
    return needs_user ? needs_user(page) : !hint.empty() && ready && !ready(page);
  }
};

// Whether an address is that of a login or a check for robots, whatever its page looks like.
inline bool is_login_address(View address) {
  address = address.substr(0, address.find_first_of("?#"));
  const auto holds = [&](View part) { return address.find(part) != View::npos; };
  const View page = address.substr(address.rfind('/') + 1), name = page.substr(0, page.find('.'));
  return holds("//login.") || (holds("//passport.") && !holds("/visitor/")) || name == "login" ||
         name == "signin" || name.ends_with("captcha") || holds("//captcha.") || holds("/_____tmd_____/") ||
         holds("/risk_handler/");
}

// Whether a page holds little, and nothing of a shop around it. Checks and error pages are such pages.
inline bool is_bare(View page) {
  constexpr std::size_t longest = 25'000;
  const auto holds = [&](View part) { return page.find(part) != View::npos; };
  return page.size() < longest && !holds("\"og:") && !holds("__NEXT_DATA__") && !holds("id=\"app\"") &&
         !holds("id=\"root\"");
}

// Whether a user, or a script in his place, can do something on a page.
inline bool offers_something(View page) {
  constexpr View parts[] = {"<script", "<form", "<input", "<button", "<a ", "<iframe", "onclick"};
  return std::ranges::any_of(
      parts, [&](View part) { return !std::ranges::search(page, part, {}, small_letter).empty(); });
}

struct PageRequest {
  Text address{};
  PageProfile profile{};
  // Which page of the list is wanted, where the profile has a pager. Asked for one after the other, each page
  // costs one press of the button. Else the list is turned from its first page on.
  int number = 1;
};

struct BrowserPage {
  enum class End {
    ready,
    closed,  // the user closed the window, or didn't do what the page wants
    let_by,  // the same, of a page that only may have been a check
    stopped,
    timed_out,
    unreachable,
    no_such_page  // the list ends before the wanted page
  };
  End end = End::timed_out;
  Text source{};   // empty unless ready, or the page tells why it isn't, or is shown to nobody
  Text address{};  // the page's address after all redirects
  int status = 0;  // of the site's answer; 0: there was none
  // False: `source` may lack something. Scripts have changed what the site sent, or the time was over before
  // they had added the last part.
  bool is_whole = false;
};

class Pages {
 public:
  virtual ~Pages() = default;
  // Workers call it, never the window thread. Requests are served one after the other.
  virtual BrowserPage get(const PageRequest&, std::stop_token) = 0;
  // Clears the cookies of the browser and of the HTTP client, unless a visit lasts. Sites that the user has
  // seen in a page window keep theirs. Any thread may call.
  virtual void forget() = 0;
};
