#pragma once
// Every further picture of an item's page and of the shop around it.
#include "sites/common/site.h"

std::vector<RemotePicture> other_pictures(Item&);

// Addresses that answer what the shop put around its items.
std::vector<Text> shop_areas(View page, View link);
// These want a form, if only an empty one.
std::vector<Text> shop_decorations(View page, View aliexpress_host);
