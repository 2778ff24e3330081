#pragma once
// What a JD item has besides its page: each from an interface of its own.
#include "sites/common/site.h"

// Questions of one kind, such as for the gallery of each colour, are given up when the first one is refused,
// or later two in a row.
const Text& jd_ask(Item&, View kind, const Request&, const Marks&, Lacking = Lacking::holds);

std::vector<RemotePicture> jd_mobile_pictures(Item&);
Text jd_description(Item&);

std::vector<RemotePicture> jd_main_pictures(Item&);
std::vector<RemotePicture> jd_sku_pictures(Item&);
std::vector<RemotePicture> jd_colour_gallery(Item&, const RemotePicture& colour);
Text jd_picture(const Item&, View path);  // its usual address

std::vector<Review> jd_review_page(Item&, int number);

// The page for phones tells the price. Where the one for computers is an empty shell, it holds the item.
bool jd_page_is_shell(const Item&);
const Text& jd_phone_page(Item&, const Text& id, Lacking = Lacking::holds);
void jd_read_phone_page(Item&);
std::vector<RemotePicture> jd_phone_gallery(Item&, const Text& id);
std::vector<RemotePicture> jd_phone_colours(Item&);
Text jd_phone_description(Item&);

// "12345678-1234-1234-1234-123456789012": JD wants to know its visitors, and answers others less.
const Text& jd_visitor_number(Item&);
