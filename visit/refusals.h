#pragma once
// What sites show in place of a page, in their own words.
#include "platform/http.h"

// Whether a page is a login or a check. It may bear the shop's name and other marks of the shop.
bool is_check(View page);
// The same by its title alone. Items may be called nearly so, as labels for "安全验证" are.
bool is_called_check(View page);
bool is_called_login(View page);
// Whether a page that isn't the wanted one may want something of the user. Whole pages offer a login, too.
bool may_want_user(View page);

// Why a page doesn't come, where nobody can change it.
enum class Refusal {
  none,       // The site doesn't say so, or lets the user pass something.
  too_often,  // The site is asked too often, or bars the visitor.
  gone,
  hidden  // It is gone, or the site is asked too often: it says the same of both.
};
// Of a page that isn't the wanted one. It must say so to its reader: the scripts of any page may hold such
// words, too. Its address after all redirects may tell it alone, with an empty page.
Refusal refusal_of(const Answer&, View page);
