/*
 * Fetches a page, with the user's help if it needs a login, and keeps its text by address, even an
 * empty one, so a repeated call makes no new request.
 */
#include "collect/crawl.h"

const Text& Crawl::shown_page(const Text& address, const PageProfile& in_browser) {
  const auto [known, is_new] = shown_pages_.try_emplace(address);
  Text& page = known->second;
  if (!is_new) return page;
  Reading came = read({.url = address, .is_page = true}, in_browser.ready,
                      {.stands = in_browser.needs_user,
                       .show = [&](View) { return PageRequest{.profile = {.hint = in_browser.hint}}; }});
  note(came.answer);
  page = std::move(came.text);
  // After a failed read, links and `shop()` go on using the last page that came.
  if (!page.empty()) page_address = came.answer.url;
  return page;
}
