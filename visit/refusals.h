#pragma once
// What sites show in place of a page, in their own words.
#include "platform/http.h"

// Whether a page is a login or a check. It may bear the shop's name and other marks of the shop.
bool is_check(View page);
// Whether a page that isn't the wanted one may want something of the user. Whole pages offer a login, too.
bool may_want_user(View page);
// Whether a page or the status of an answer says that the site is asked too often, or bars the visitor. That
// is no check: nobody can pass it.
bool asks_for_rest(const Answer&, View page);
// Whether a page without an item says that the item is gone. It must say so to its reader: the scripts of any
// page may hold such words, too.
bool says_gone(View page);
