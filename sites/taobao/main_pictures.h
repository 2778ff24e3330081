#pragma once
// The gallery of an item page of Taobao, Tmall, 1688 or AliExpress.
#include "sites/common/site.h"

struct Gallery {
  std::vector<RemotePicture> pictures{};  // each picture once, in full size
  // Data packages name a picture by its address. For some pages the address goes without its ending there.
  bool named_without_ending = false;
};
Gallery main_gallery(View page);
Gallery listed_gallery(View page);  // only what a page's HTML shows, as older pages do
