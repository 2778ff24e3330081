#pragma once
// The colours of an item, or what else can be chosen by its picture.
#include "sites/common/site.h"

std::vector<RemotePicture> colour_pictures(View page, View link);
