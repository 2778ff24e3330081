#pragma once
// Gathers the links of shops, lists, categories and searches, one after the other, page by page.
#include "collect/route.h"

// The window as a worker sees it.
class CrawlHost : public VisitHost {
 public:
  // The window adds the lines below the earlier ones.
  virtual void found(const std::vector<Text>& lines) = 0;
  virtual std::chrono::milliseconds page_pause() const = 0;  // The pause that the slider shows now.
};

struct Search {
  const CrawlRoute* route = nullptr;  // null: the program knows no way to get these links.
  Wish wish{};
  Text folder{};  // The sub-folder in which a batch saves what this search finds.
};

struct CrawlRun {
  CrawlHost& host;
  Http& http;
  Pages& pages;
  std::stop_token stop;
};

// `list` holds the links that were found before. The last status line tells what came of all searches.
// Returns for each of them whether it has brought everything.
std::vector<bool> collect_links(const CrawlRun&, const std::vector<Search>&, View list);
