#pragma once
// What belongs to a JD item but stands outside of its page. For each of these things JD has an interface of
// its own.
#include "sites/common/site.h"

// Asks JD a question. `kind` names questions of one kind, such as those for the gallery of each colour. When
// the first one of a kind is refused, or later two in a row, no more of this kind are asked.
const Text& jd_ask(Item&, View kind, const Request&, const Marks&, Lacking = Lacking::holds);

std::vector<RemotePicture> jd_mobile_pictures(Item&);
Text jd_description(Item&);

std::vector<RemotePicture> jd_main_pictures(Item&);
std::vector<RemotePicture> jd_sku_pictures(Item&);
std::vector<RemotePicture> jd_colour_gallery(Item&, const RemotePicture& colour);
Text jd_picture(const Item&, View path);  // the picture's usual address

std::vector<Review> jd_review_page(Item&, int number);

// The page for phones tells the price. Where the page for computers is an empty shell, the one for phones
// holds the whole item.
bool jd_page_is_shell(const Item&);
const Text& jd_phone_page(Item&, const Text& id, Lacking = Lacking::holds);
void jd_read_phone_page(Item&);
std::vector<RemotePicture> jd_phone_gallery(Item&, const Text& id);
std::vector<RemotePicture> jd_phone_colours(Item&);
Text jd_phone_description(Item&);

// The number by which JD knows a visitor, such as "12345678-1234-1234-1234-123456789012". Without one it
// answers less.
const Text& jd_visitor_number(Item&);
