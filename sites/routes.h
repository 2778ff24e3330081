#pragma once
// Which shop a link belongs to, and what downloads it.
#include <span>

#include "sites/common/site.h"

// A shop of the item engine or a routine of its own; neither for albums.
class Worker {
 public:
  constexpr Worker() = default;
  constexpr Worker(const Site& site) : site_(&site) {}
  constexpr Worker(Outcome (*routine)(const ItemRun&)) : routine_(routine) {}
  explicit operator bool() const { return site_ || routine_; }
  Outcome operator()(const ItemRun& run) const { return site_ ? run_item(*site_, run) : routine_(run); }

 private:
  const Site* site_ = nullptr;
  Outcome (*routine_)(const ItemRun&) = nullptr;
};

struct Route {
  const char* platform;  // as the user reads it in the list of supported platforms
  View markers[3] = {};  // one of them in the link is enough
  Worker worker{};
  bool (*takes)(View link) = nullptr;  // for what markers can't tell
  bool album = false;                  // no items: these links belong to a window of their own
};
std::span<const Route> routes();  // in the order in which they are tried; the last one takes every link

struct Job {
  const Route& route;
  Text link;  // the address to fetch, with the scheme that the line has
  Worker worker;
};
Job job_for(View line, bool old_aliexpress_mode);

Text item_address(View line);  // the shop's page for what the user copied
