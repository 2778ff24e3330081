#pragma once
// Shows the user a login or check only until he closes its window. Others, with another caption, are still
// shown, and pages that need nobody come all the same.
#include <set>
#include <utility>

#include "platform/browser/pages.h"

class HelpfulUser : public Pages {
 public:
  explicit HelpfulUser(Pages& pages) : pages_(pages) {}
  BrowserPage get(const PageRequest& request, std::stop_token stop) override {
    const Text& hint = request.profile.hint;
    if (closed_.contains(hint)) return get_unseen(request, std::move(stop));
    BrowserPage page = pages_.get(request, std::move(stop));
    const bool may_ask = request.profile.visible || !hint.empty();
    if (may_ask && page.end == BrowserPage::End::closed) closed_.insert(hint);
    return page;
  }
  void forget() override { pages_.forget(); }

 private:
  // A page for people may come without the user, until one doesn't.
  BrowserPage get_unseen(PageRequest request, std::stop_token stop) {
    const Text hint = std::exchange(request.profile.hint, {});
    if (!request.profile.decode || refused_.contains(hint)) return {.end = BrowserPage::End::closed};
    BrowserPage page = pages_.get(request, std::move(stop));
    if (page.end == BrowserPage::End::unreachable) refused_.insert(hint);
    return page;
  }

  Pages& pages_;
  std::set<Text> closed_{}, refused_{};  // by their captions
};
