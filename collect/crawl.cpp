#include "collect/crawl.h"

const Text& Crawl::shown_page(const Text& address, const PageProfile& in_browser) {
  const auto [known, is_new] = shown_pages_.try_emplace(address);
  Text& page = known->second;
  if (!is_new) return page;
  const Reading came = read({.url = address}, [](View text) { return !text.empty(); });
  note(came.answer);
  if (in_browser.ready(came.text)) {
    page = came.text;
  } else if (!came.answer.gone()) {  // then no login brings it back
    page = browser({address, in_browser}).source;
  }
  return page;
}
