#pragma once
// JD's shops: their pages are put together from modules, which scripts ask for.
#include "collect/route.h"

Text jd_item(const Crawl&, View id);
Text jd_visitor(const Crawl&);  // Cookies without which JD's shops show nothing.

// What differs between the requests for modules.
struct JdModuleWish {
  Text order{};  // "": the module's own order.
  Text direction = "0", category{};
  Text page_prototype = "8";
  bool search = true;
};
// The query that asks for a module. `part` is the piece of the shop's page that describes the module. Returns
// "" when the piece doesn't name it.
Text jd_module_query(View part, View page, const JdModuleWish&);
Text jd_app_id(View page);
