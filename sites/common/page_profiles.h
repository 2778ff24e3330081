#pragma once
// Pages that only a browser gets, and how to tell that they are there.
#include "platform/browser/pages.h"

extern const PageProfile mogujie_item_page;
extern const PageProfile taobao_check_page;  // where buyers' reviews are kept from programs
extern const PageProfile taobao_item_page;   // an item that only members see, or after a check
extern const PageProfile tmall_item_page;    // for 弹窗模式
extern const PageProfile yhd_item_page;
PageProfile aliexpress_item_page(View login_host);
