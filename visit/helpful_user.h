#pragma once
// Shows the user a login or check only until he closes its window. Others are still shown, and pages that
// need nobody come all the same. Visits ask one after the other: see KnownSites::wait_for_browser.
#include <set>

#include "platform/browser/pages.h"
#include "platform/http.h"
#include "platform/site_of.h"
#include "visit/refusals.h"

class HelpfulUser : public Pages {
 public:
  explicit HelpfulUser(Pages& pages) : pages_(pages) {}
  BrowserPage get(const PageRequest& asked, std::stop_token stop) override {
    PageRequest request = asked;
    PageProfile& profile = request.profile;
    const bool is_page = profile.is_for_people, may_ask = profile.visible || !profile.hint.empty();
    const Text site = site_of(host_of(request.address)), kind = is_page ? site : site + profile.hint;
    if (closed_.contains(kind) || (is_page && !may_ask)) return get_unseen(request, kind, std::move(stop));
    BrowserPage page = pages_.get(request, std::move(stop));
    if (may_ask && page.end == BrowserPage::End::closed) closed_.insert(kind);
    return page;
  }
  void forget() override { pages_.forget(); }

 private:
  // A page for people may come without the user, until one doesn't.
  BrowserPage get_unseen(PageRequest request, const Text& kind, std::stop_token stop) {
    if (!request.profile.is_for_people || refused_.contains(kind)) return {.end = BrowserPage::End::closed};
    request.profile.hint.clear();
    BrowserPage page = pages_.get(request, std::move(stop));
    const Answer answer{.status = page.status, .url = page.address};
    const bool came = page.end == BrowserPage::End::ready || page.end == BrowserPage::End::stopped;
    const bool tells_why = answer.gone() || refusal_of(answer, page.source) != Refusal::none;
    if (!came && !tells_why) refused_.insert(kind);
    return page;
  }

  Pages& pages_;
  // The sites of pages for people, and those of logins and checks in front of answers with their captions.
  std::set<Text> closed_{}, refused_{};
};
