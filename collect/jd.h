#pragma once
// JD's shops: their pages are put together from modules, which scripts ask for.
#include "collect/route.h"

Text jd_item(const Crawl&, View id);
Text jd_visitor(const Crawl&);  // cookies without which its shops show nothing
// On JD each colour of an item is an item of its own; only the first one that is met is wanted.
bool is_new_jd_item(Crawl&, const Text& link);

// What a module is asked for, where the askers differ.
struct JdModuleWish {
  Text order{};  // "": the module's own
  Text direction = "0", category{};
  Text page_prototype = "8";
  bool search = true;
};
// The query for a module of a shop's page; "" when its part of the page doesn't name it.
Text jd_module_query(View part, View page, const JdModuleWish&);
Text jd_app_id(View page);
