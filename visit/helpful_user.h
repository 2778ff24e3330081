#pragma once
// Shows the user logins and checks only as long as he helps. Pages that need nobody come all the same.
#include "platform/browser/pages.h"

class HelpfulUser : public Pages {
 public:
  explicit HelpfulUser(Pages& pages) : pages_(pages) {}
  BrowserPage get(const PageRequest& request, std::stop_token stop) override {
    const bool may_ask = request.profile.visible || !request.profile.hint.empty();
    if (may_ask && !helps_) return {.end = BrowserPage::End::closed};
    BrowserPage page = pages_.get(request, std::move(stop));
    helps_ &= page.end != BrowserPage::End::closed;
    return page;
  }
  void forget() override { pages_.forget(); }

 private:
  Pages& pages_;
  bool helps_ = true;
};
