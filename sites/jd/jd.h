#pragma once
// What a JD item has besides its page: each from an interface of its own.
#include "sites/common/site.h"

// The page for phones also tells the price.
const Text& jd_mobile_page(Item&, Lacking);
std::vector<RemotePicture> jd_mobile_pictures(Item&);
Text jd_description(Item&);

std::vector<RemotePicture> jd_main_pictures(Item&);
std::vector<RemotePicture> jd_sku_pictures(Item&);
std::vector<RemotePicture> jd_colour_gallery(Item&, const RemotePicture& colour);

std::vector<Review> jd_review_page(Item&, int number);

// "12345678-1234-1234-1234-123456789012": JD wants to know its visitors, and answers others less.
const Text& jd_visitor_number(Item&);
