#pragma once
// One way to get links, as data and a few cuts. The engine does everything else.
#include <array>

#include "collect/crawl.h"

// How long to wait after a page: a share of what the slider says, and at random from `least` to `most`
// milliseconds more.
struct PagePause {
  double of_slider = 1;
  int least = 0, most = 0;
};

// The hooks run in this order. They hold plain values only, so that one route can be made from another.
struct CrawlRoute {
  Orders orders{};
  bool (*prepare)(Crawl&) = nullptr;       // Finds what the requests need; false: this route can't be used.
  Request (*page)(Crawl&, int) = nullptr;  // A request without an address isn't sent.
  // How many requests a page takes. `page` then gets the number of the request, counted over all pages.
  int parts = 1;
  Request (*instead)(Crawl&, int) = nullptr;  // Asked for a page that `page` doesn't bring.
  // For lists that only a browser gets: how it reads a page. The engine sets `ready` itself.
  const PageProfile* browser = nullptr;
  // The page where the user passes a login or check that came in place of the list. Without an address the
  // answer is neither of them. Never called for an answer that has links.
  PageRequest (*check)(Crawl&, View answer) = nullptr;
  int (*pages)(View list) = nullptr;  // How many pages the list has; 0: it doesn't tell.
  // A page without links belongs to the list when it holds one of these texts: it is behind the last page, or
  // the shop is empty. Without the first text a list that doesn't tell its length counts as one page.
  std::array<View, 2> nothing_more{};
  std::vector<Text> (*links)(Crawl&, View list) = nullptr;
  bool (*wanted)(Crawl&, const Text& link) = nullptr;
  PagePause pause{};
  const char* nothing_found = "没有获取到链接，请检查网址或稍候重试！";
  // The route that is tried when this one can't be used, or its first page has no links.
  const CrawlRoute* otherwise = nullptr;
};
