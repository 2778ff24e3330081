#pragma once
// The cookies of the HTTP client and of the built-in browser are one set, kept by the client.
#include <cstdint>
#include <memory>
#include <vector>

#include "platform/text_codec.h"

struct Cookie {
  Text domain{};  // ".taobao.com" stands for all its sub-domains, "www.taobao.com" for this host alone
  Text path = "/";
  Text name{};
  Bytes value{};
  std::int64_t expires = 0;  // seconds since 1970; 0: it ends with the session, 1: it is gone already
  bool secure = false, http_only = false;
  bool operator==(const Cookie&) const = default;
};

// A cookie as a server sent it, with all that only a browser needs: "a=1; Domain=a.com; SameSite=Lax".
struct SetCookie {
  Text url{};  // the address that answered with the cookie
  Bytes line{};
};

class CookieJar {
 public:
  virtual ~CookieJar() = default;
  virtual std::vector<Cookie> all() const = 0;
  virtual void put(const std::vector<Cookie>&) = 0;  // a cookie that is gone already removes its namesake
  // Cookies that the client's requests brought, and that the browser doesn't know yet.
  virtual void note(const SetCookie&) = 0;
  virtual std::vector<SetCookie> take_news() = 0;

  // Each visit holds the jar. Sites may know their visitor by a cookie, so no cookie is cleared meanwhile.
  std::shared_ptr<void> hold() const { return visits_; }
  bool held() const { return visits_.use_count() > 1; }

 private:
  const std::shared_ptr<void> visits_ = std::make_shared<char>();
};

// A line of a Netscape cookie file: domain, whether sub-domains have the cookie, path, secure, expires, name,
// value.
Bytes cookie_line(const Cookie&);
Cookie read_cookie_line(View);
