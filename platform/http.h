#pragma once
// The one way out: every request of the program goes through one client with one cookie jar.
#include <filesystem>
#include <memory>
#include <stop_token>

#include "platform/cookies.h"

struct Request {
  Text url{};
  Text method = "GET";
  Bytes body{};
  Text headers{};  // own header lines, one each line
  Text cookies{};  // "a=1; b=2": put into the jar for the address's host
};

struct Answer {
  int status = 0;  // 0: no answer, or one that broke off
  Text url{};      // where redirects led
  Text type{};     // media type with charset, as sent
  Bytes body{};    // empty when streamed into a file
  bool ok() const { return status >= 200 && status < 300; }
};

class Http {
 public:
  virtual ~Http() = default;
  // With a path the body goes into that file, which is there only when the answer was a success and whole.
  virtual Answer send(const Request&, std::stop_token, const std::filesystem::path* into = nullptr) = 0;
  virtual CookieJar& cookies() = 0;  // safe to use from every thread, while requests run too
};
