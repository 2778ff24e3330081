#pragma once
// What buyers wrote. Now and then the server wants the user to pass a check.
#include "sites/common/site.h"

int review_pages(Item&);
std::vector<Review> review_page(Item&, int number);
