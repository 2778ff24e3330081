#pragma once
// Every further picture of an item's page and of the shop around it.
#include "sites/common/site.h"

std::vector<RemotePicture> other_pictures(Item&);

// The addresses of areas that the shop put around its items.
std::vector<Text> shop_areas(View page, View link);
// What the site answers to such an address; "": it gives something else, such as a login.
Text shop_area(Item&, const Text& address, Lacking);
// The addresses of the shop's decorations. They answer only a POST request, even an empty one.
std::vector<Text> shop_decorations(View page, View aliexpress_host);
