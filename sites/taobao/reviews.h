#pragma once
// What buyers wrote. The server wants a person to pass a check now and then.
#include "sites/common/site.h"

int review_pages(Item&);
std::vector<Review> review_page(Item&, int number);
