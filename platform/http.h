#pragma once
// The one way out: every request of the program goes through one client with one cookie jar.
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <memory>
#include <stop_token>
#include <vector>

#include "platform/cookies.h"

// Where a request goes. What the program builds, as from Visit::host, is its own question, and the user's
// cookies go along. Any other text may stand in a page, which could name whatever only he may see.
struct Address : Text {
  using Text::Text;
  Address(Text text) : Text(std::move(text)) {}
  static Address own(Text text) {
    Address address = std::move(text);
    address.is_own = true;
    return address;
  }
  bool is_own = false;

  friend Address operator+(const char* scheme, Address host) {
    host.insert(0, scheme);
    return host;
  }
  template <class Part>
  friend Address operator+(Address front, Part&& part) {
    front += std::forward<Part>(part);
    return front;
  }
};

class Http;
struct Answer;

struct Request {
  Address url{};
  bool post = false;
  Bytes body{};  // of a POST
  // Own lines, "Name: value". User-Agent, Accept, Referer (the address itself), Accept-Language and, for a
  // POST, the type of a form are filled in where they are missing. A line break inside a line refuses the
  // request.
  std::vector<Text> headers{};
  Text cookies{};  // "a=1; b=2": put into the jar for the address's host
  // The page that names the address; "": the user does. Only a page that lies on this machine or in its
  // network may lead there. The user's cookies go along to the page's own site alone …
  Text page{};
  const std::vector<Text>* login_hosts = nullptr;  // … or, where these are named, to these hosts alone
  bool media = false;   // a picture or video is asked for: a web page in its place is a failure
  bool follows = true;  // redirects; else the answer tells where the first one leads
  bool anew = false;    // The host is looked up once more, and gets a new connection.

  // The client doesn't read what follows: it tells `Visit` how to ask, and what counts as an answer.

  // A page for people, as a browser shows it: where the site refuses it to the client, the built-in browser
  // opens it. Else an interface's answer is wanted, or a file.
  bool is_page = false;
  // Its reader looks for data that only this page has, such as an item's pictures. Where they are found,
  // words that people wrote make no check of the page: only its whole title does.
  bool has_own_data = false;
  // The client isn't asked: what it would get may pass for the page, and lack most of it. The gate's `show`
  // tells how the browser opens it.
  bool only_in_browser = false;
  // For a question that takes more than one request, as a signed one does: Visit sends it in this way.
  Answer (*way)(Http&, const Request&, std::stop_token) = nullptr;
};

struct Answer {
  enum class End {
    whole,      // an answer came, whatever its status
    broken,     // none, or it stalled, broke off, or had no body where a file was asked for
    untrusted,  // none: the host's certificate was refused, as with a wrong clock
    nowhere,    // none: there is no such host
    stopped,    // by the stop request
    refused,    // an address or header that is never sent, a redirect to another kind of address, too big
    no_media,   // a web page in place of a picture or video
    disk_full,  // the file could not be written …
    unwritable  // … for want of room, or for another reason
  };
  int status = 0;   // 0: no answer
  Text url{};       // where redirects led
  Text leads_to{};  // the next address, where the request doesn't follow redirects
  Text type{};      // media type with charset, as sent
  Bytes body{};     // empty when streamed into a file
  End end = End::whole;
  bool sure_end = true;         // false: only the server's hanging up told that this is all
  std::int64_t whole_size = 0;  // of the file that a part was asked of ("Range: bytes=0-9"), else 0
  bool media = false;           // a picture or video was asked for

  bool ok() const { return end == End::whole && status >= 200 && status < 300; }
  bool gone() const { return end == End::nowhere || (end == End::whole && (status == 404 || status == 410)); }
  bool limited() const { return status == 429 || status == 566 || status == 567; }  // asked too often
  // The site gives this to browsers only, or to who signs in or passes a check.
  bool refused() const {
    constexpr int no[] = {401, 403, 405, 412, 432, 461, 471};
    return std::ranges::find(no, status) != std::end(no);
  }
  // Some checks come with the status of a limit or an outage.
  bool may_stand_over_check() const { return limited() || status == 503 || status == 521; }
  // A failure that a later try could mend; the others are gone for good. Pages are refused in many ways:
  // by status 403, or with 200 by a login.
  bool try_later() const {
    const bool busy = status >= 500 || status == 408 || status == 429 || status == 0;
    return end == End::whole ? (media ? busy : !ok() && !gone())
                             : end != End::nowhere && end != End::refused && end != End::no_media;
  }
};

// Of the environment, which may name a proxy.
inline constexpr const char* proxy_variables[] = {"http_proxy", "https_proxy", "HTTPS_PROXY", "all_proxy",
                                                  "ALL_PROXY"};

class Http {
 public:
  virtual ~Http() = default;
  // With a path the body goes into that file, which is there only when the answer was a success and whole.
  // Any number of threads may call.
  virtual Answer send(const Request&, std::stop_token, const std::filesystem::path* into = nullptr) = 0;
  virtual CookieJar& cookies() = 0;  // safe to use from every thread, while requests run too
};

// What goes into a file, as videos do, may have any size and take any time, as long as it doesn't stall.
struct HttpLimits {
  std::chrono::seconds connecting{15}, stalled{30}, in_memory{180};
  std::size_t body_in_memory = 64u << 20;
};
// `name` is how the client introduces itself: as the built-in browser does.
std::unique_ptr<Http> make_http(HttpLimits = {}, Text name = "Mozilla/5.0");
