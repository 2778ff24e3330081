#pragma once
// Where an item's description stands: in its page, or at addresses that the page names.
#include "sites/common/site.h"

// Hosts that have nothing but descriptions. Some show a check first.
inline const std::vector<Text> description_hosts{
    "desc.alicdn.com",   "dsc.alicdn.com",    "descnew.taobao.com",  "dscnew.taobao.com",
    "dsc.taobaocdn.com", "itemcdn.tmall.com", "market.m.taobao.com", "aeproductsourcesite.alicdn.com"};

struct DescriptionSource {
  Text address{};  // "": the item's page itself holds the description
  Text html{};
};
// `file_host` is the host of description files that a page names by their path alone.
std::vector<DescriptionSource> description_sources(View page, View file_host = {});
Text description_in(View answer);  // the HTML in a script or JSON that such an address answers

Text whole_description(Item&);  // the HTML of all sources together
std::vector<Video> description_video(Item&);
