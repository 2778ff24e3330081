#pragma once
// The colours of an item, or what else can be chosen by its picture.
#include "sites/taobao/csv_properties.h"

std::vector<SaleValue> shown_colours(View page, View link);
std::vector<RemotePicture> colour_pictures(View page, View link);
