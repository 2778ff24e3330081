#pragma once
// What the visits of a batch have learned of the sites, for those that follow. Any thread may call.
#include <mutex>
#include <set>

#include "platform/site_of.h"

class KnownSites {
 public:
  // Whether the site refused a page for people to the client, but gave it to the browser.
  bool wants_browser(View address) const { return has(for_browsers_, address); }
  void note_browser(View address) { add(for_browsers_, address); }
  // Whether the site has asked for a rest: until the batch ends, it isn't asked any more.
  bool rests(View address) const { return has(resting_, address); }
  void note_rest(View address) { add(resting_, address); }

 private:
  bool has(const std::set<Text>& sites, View address) const {
    const std::lock_guard lock(mutex_);
    return sites.contains(site_of(host_of(address)));
  }
  void add(std::set<Text>& sites, View address) {
    const std::lock_guard lock(mutex_);
    sites.insert(site_of(host_of(address)));
  }

  mutable std::mutex mutex_;
  std::set<Text> for_browsers_{}, resting_{};
};
