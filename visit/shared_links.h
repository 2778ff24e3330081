#pragma once
// Follows the short links that people share from their phones, and adverts. They lead to an item over some
// other addresses.
#include "visit/visit.h"

bool is_shared_link(View link);

struct SharedLink {
  Text address{};  // the item's link for computers; without an item the last one in front of a login
  Text problem{};  // "": there is an item; else what the user should know
};
// Asks each address once, until one names an item: what lies behind that may be a login.
SharedLink follow_shared_link(const VisitRun&, View link);
