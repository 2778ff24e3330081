#pragma once
#include "sites/common/site.h"

// What the scripts of a newer page ask for: the colours, and where the description stands. Older pages hold
// both themselves; for them it is "".
Text aliexpress_details(Item&);
Text aliexpress_film(Item&);  // the film's address, out of aliexpress_details
