#pragma once
// Every shop of the internet, played by this process: while a TestShop lives, an HTTP client made after it
// (and a browser started after it) reaches it under any host name, with http and with https. tests/README.md
// tells how to add pages.
#include <chrono>
#include <functional>
#include <iosfwd>
#include <memory>
#include <optional>
#include <vector>

#include "platform/files.h"

struct Reply {
  // In the middle of the body; `hang_up` without having said how long it is. `trickle` sends it in two
  // seconds.
  enum class Fault { none, stall, cut, hang_up, trickle };
  int status = 200;
  Bytes body{};                 // sent as it is
  Text type{};                  // empty: by the ending of the address, else by the body
  std::vector<Text> headers{};  // "Set-Cookie: a=1"
  std::chrono::milliseconds delay{};
  Fault fault = Fault::none;
  bool parts = false;  // sends the part that a "Range: bytes=0-9" asks for, as file servers do
};

struct SeenRequest {
  Text method{}, host{}, path{};  // the path with its query
  std::vector<Text> headers{};
  Bytes body{};
  bool secure = false;
  int status = 0;                // of its answer
  Text header(View name) const;  // empty when it wasn't sent
};
std::ostream& operator<<(std::ostream&, const SeenRequest&);

Path shops();  // the folder of all their pages

class TestShop {
 public:
  explicit TestShop(const std::string& site = {});  // tests/shops/<site>; without a name all of them
  ~TestShop();

  // Addresses are written with or without a scheme. One with a query answers each request that has at least
  // these "name=value" parts, in its query or its body; the most parts win, and what a test adds wins over
  // the folder.
  void page(View address, View text);  // sent as UTF-8, or as GBK when the text declares it
  void answer(View address, Reply);
  void once(View address, Reply);  // one time, before all others: a fault that a second try mends
  void redirect(View address, View to);

  // Sees each request first. What it returns is the answer; nothing: the request is answered as usual.
  void set_guard(std::function<std::optional<Reply>(const SeenRequest&)>);
  void set_latency(std::chrono::milliseconds);  // before each answer; requests are served in parallel
  void set_wrong_certificate(View host);        // made out for another name
  void set_log(std::ostream&);                  // a line for each request

  std::vector<SeenRequest> requests() const;
  std::vector<Bytes> texts() const;      // what came without being a request
  int requests_for(View address) const;  // the address as `answer` takes it
  int connections() const;
  std::string environment() const;  // the value of KOLVANE_TEST_SHOP, which is set while the shop lives

 private:
  struct Server;
  std::unique_ptr<Server> server_;
};
