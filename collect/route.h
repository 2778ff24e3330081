#pragma once
// One way to get links, as data and a few cuts. The engine does everything else.
#include <array>

#include "collect/crawl.h"

// How long to wait after a page: a share of what the slider says, and at random some milliseconds more.
struct PagePause {
  double of_slider = 1;
  int least = 0, most = 0;
};

// The hooks run in this order. They hold plain values only, so that one route can be made from another.
struct CrawlRoute {
  Orders orders{};
  bool (*prepare)(Crawl&) = nullptr;          // finds what the requests need; false: this way is closed
  Request (*page)(Crawl&, int) = nullptr;     // without an address there is nothing to ask
  int parts = 1;                              // requests for one page; `page` then gets their running number
  Request (*instead)(Crawl&, int) = nullptr;  // for a page that doesn't come there
  // How the page is read in a browser, for lists that only a browser gets. `ready` is the engine's business.
  const PageProfile* browser = nullptr;
  // Where the user passes a login or check that came in place of the list; no address: it is none. Never
  // asked about a page that has links.
  PageRequest (*check)(Crawl&, View answer) = nullptr;
  int (*pages)(View list) = nullptr;  // how many there are; 0: it doesn't tell
  // What pages of the list hold that have no links: those behind the last one, or of an empty shop. Without
  // this a list that doesn't tell its length has one page.
  std::array<View, 2> nothing_more{};
  std::vector<Text> (*links)(Crawl&, View list) = nullptr;
  bool (*wanted)(Crawl&, const Text& link) = nullptr;
  PagePause pause{};
  const char* nothing_found = "没有获取到链接，请检查网址或稍候重试！";
  const CrawlRoute* otherwise = nullptr;  // tried when this way is closed, or its first page has no links
};
