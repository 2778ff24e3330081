#pragma once
// The one way out: every request of the program goes through one client with one cookie jar.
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
  // Own lines, "Name: value". Agent, Accept, Referer (the address itself), Accept-Language and, for a POST,
  // the type of a form are filled in where they are missing. A line break inside a line refuses the request.
  std::vector<Text> headers{};
  Text cookies{};  // "a=1; b=2": put into the jar for the address's host
  // The page that names the address; "": the user does. Only a page that lies on this machine or in its
  // network may lead there. The user's cookies go along to the page's own site alone …
  Text page{};
  const std::vector<Text>* login_hosts = nullptr;  // … or, where these are named, to these hosts alone
  bool media = false;   // a picture or video is asked for: a web page in its place is a failure
  bool follows = true;  // redirects; else the answer tells where the first one leads
  // For a question that takes more than one request, as a signed one does: Visit sends it in this way.
  Answer (*way)(Http&, const Request&, std::stop_token) = nullptr;
};

// For sites that give their pages only to something like a browser.
inline const std::vector<Text> browser_headers{
    "User-Agent: Mozilla/5.0 (Windows NT 6.1; Win64; x64; rv:67.0) Gecko/20100101 Firefox/67.0",
    "Accept: application/json, text/plain, */*",
    "Accept-Language: zh-CN,zh;q=0.8,zh-TW;q=0.7,zh-HK;q=0.5,en-US;q=0.3,en;q=0.2",
    "Connection: keep-alive",
    "Pragma: no-cache",
    "Cache-Control: no-cache"};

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
std::unique_ptr<Http> make_http(HttpLimits = {});
