#pragma once
// The colours of an item, or other choices that are made by a picture.
#include "sites/taobao/csv_properties.h"

std::vector<SaleValue> shown_colours(View page, View link);
std::vector<RemotePicture> colour_pictures(View page, View link);
