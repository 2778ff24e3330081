#pragma once
// Gathers the links of shops, lists, categories and searches, one after the other, page by page.
#include "collect/route.h"

// The window as a worker sees it.
class CrawlHost : public VisitHost {
 public:
  virtual void found(const std::vector<Text>& lines) = 0;    // to stand below the others
  virtual std::chrono::milliseconds page_pause() const = 0;  // as the slider stands now
};

struct Search {
  const CrawlRoute* route = nullptr;  // null: no site is known for it
  Wish wish{};
  Text folder{};  // where a batch saves what is found here
};

struct CrawlRun {
  CrawlHost& host;
  Http& http;
  Pages& pages;
  std::stop_token stop;
};

// `list`: what was found before. The last status line says what came of it all.
void collect_links(const CrawlRun&, const std::vector<Search>&, View list);
