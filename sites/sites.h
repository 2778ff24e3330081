#pragma once
// Every shop that is built. The dispatch table in routes.cpp says which links it takes.
#include "sites/common/site.h"

extern const Site download_daling_item;
extern const Site download_vvic_item;
extern const Site download_xiaomi_youpin_item;

Outcome download_direct_file_link(const ItemRun&);
Outcome localize_csv_package(const ItemRun&);
