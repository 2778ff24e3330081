#pragma once
// The gallery of an item page of Taobao, Tmall, 1688 or AliExpress.
#include "sites/common/site.h"

struct Gallery {
  std::vector<RemotePicture> pictures{};  // each once, in full size
  // Data packages name a picture by its address; some pages' addresses go without their ending there.
  bool named_without_ending = false;
};
Gallery main_gallery(View page);
Gallery listed_gallery(View page);  // only that of a page's HTML, as older pages have it
