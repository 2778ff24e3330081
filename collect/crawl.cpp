#include "collect/crawl.h"

const Text& Crawl::shown_page(const Text& address, const PageProfile& in_browser) {
  const auto [known, is_new] = shown_pages_.try_emplace(address);
  if (!is_new) return known->second;
  const Reading came = read({.url = address}, [](View text) { return !text.empty(); });
  note(came.answer);
  if (in_browser.ready(came.text)) return known->second = came.text;
  if (came.answer.gone()) return known->second;  // no login brings it back
  return known->second = browser({address, in_browser}).source;
}
