#include "collect/crawl.h"

const Text& Crawl::shown_page(const Text& address, const PageProfile& in_browser) {
  const auto [known, is_new] = shown_pages_.try_emplace(address);
  Text& page = known->second;
  if (!is_new) return page;
  const Reading came = read({.url = address}, [](View text) { return !text.empty(); });
  note(came.answer);
  if (in_browser.ready(came.text)) {
    page = came.text;
    page_address = came.answer.url;
  } else if (!came.answer.gone()) {  // A login doesn't bring back a page that is gone.
    const BrowserPage shown = browser({address, in_browser});
    page = shown.source;
    if (!page.empty()) page_address = shown.address;
  }
  return page;
}
