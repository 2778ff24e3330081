#pragma once
// The description that Taobao and Tmall show on phones.
#include "sites/common/site.h"

std::vector<RemotePicture> mobile_pictures(Item&);
std::vector<Video> mobile_videos(Item&);
