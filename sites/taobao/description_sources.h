#pragma once
// Where an item's description stands: in its page, or at addresses that the page names.
#include "sites/common/site.h"

// All that lies there are descriptions, some of them behind a check.
inline const std::vector<Text> description_hosts{
    "desc.alicdn.com",   "dsc.alicdn.com",    "descnew.taobao.com",  "dscnew.taobao.com",
    "dsc.taobaocdn.com", "itemcdn.tmall.com", "market.m.taobao.com", "aeproductsourcesite.alicdn.com"};

struct DescriptionSource {
  Text address{};  // "": the page itself holds it
  Text html{};
};
// `file_host`: of the scripts that a page names by their path alone.
std::vector<DescriptionSource> description_sources(View page, View file_host = {});
Text description_in(View answer);  // HTML, out of the script or JSON that such an address answers

Text whole_description(Item&);  // of all sources
std::vector<Video> description_video(Item&);
