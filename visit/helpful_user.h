#pragma once
// Shows the user a login or check only until he closes its window. Others, with another caption, are still
// shown, and pages that need nobody come all the same.
#include <set>

#include "platform/browser/pages.h"

class HelpfulUser : public Pages {
 public:
  explicit HelpfulUser(Pages& pages) : pages_(pages) {}
  BrowserPage get(const PageRequest& request, std::stop_token stop) override {
    if (closed_.contains(request.profile.hint)) return {.end = BrowserPage::End::closed};
    BrowserPage page = pages_.get(request, std::move(stop));
    const bool may_ask = request.profile.visible || !request.profile.hint.empty();
    if (may_ask && page.end == BrowserPage::End::closed) closed_.insert(request.profile.hint);
    return page;
  }
  void forget() override { pages_.forget(); }

 private:
  Pages& pages_;
  std::set<Text> closed_{};  // by their captions
};
