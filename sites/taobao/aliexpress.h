#pragma once
#include "sites/common/site.h"

// What a newer page's scripts ask for: colours, and where the description stands. "" of an older page, which
// holds both.
Text aliexpress_details(Item&);
Text aliexpress_film(Item&);  // its address, out of them
