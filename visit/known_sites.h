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
  // A site that may only have shown a check, in place of a page or an answer, rests at the next such limit.
  void note_limit(View address, bool may_be_check) {
    add(may_be_check && !has(limited_, address) ? limited_ : resting_, address);
  }
  // Whether the user has let a page of the site go by that may have been a check: a limit, or another one.
  bool was_let_by(View address, bool is_limit) const { return has(let_by_[is_limit], address); }
  void note_let_by(View address, bool is_limit) { add(let_by_[is_limit], address); }
  // The browser shows one page after the other. What the site and the user do with one of them holds for
  // those that wait.
  std::unique_lock<std::mutex> wait_for_browser() { return std::unique_lock(browser_); }

 private:
  bool has(const std::set<Text>& sites, View address) const {
    const std::lock_guard lock(mutex_);
    return sites.contains(site_of(host_of(address)));
  }
  void add(std::set<Text>& sites, View address) {
    const std::lock_guard lock(mutex_);
    sites.insert(site_of(host_of(address)));
  }

  std::mutex browser_;
  mutable std::mutex mutex_;
  std::set<Text> for_browsers_{}, resting_{}, limited_{}, let_by_[2]{};
};
