#pragma once
// What sites show in place of a page, in their own words.
#include "platform/http.h"

// Whether a page is a login or a check. It may bear the shop's name and other marks of the shop.
bool is_check(View page);
// Whether the whole title is that of a check. Items may be called nearly so, as labels for "安全验证" are.
bool has_check_as_title(View page);
// Whether a text is no description, because it wants a click or says that the site is asked too often.
bool is_notice(View text);
// Whether people can sign in there. Whole pages offer a login, too.
bool has_password_field(View page);
// Whether the title speaks of a login, among other words.
bool has_login_in_title(View page);
// Whether a page that isn't the wanted one may want something of the user. Whole pages offer a login, too.
bool may_want_user(View page);

// Whether a small page wants nothing but a code scanned with a phone. Its title may say nothing of a login.
bool wants_scan(const Answer&, View page);

// A page without its hidden parts. Shops keep notices ready there, as for customers who click too quickly.
Text without_hidden(View html);

// Why a page doesn't come, where nobody can change it.
enum class Refusal {
  none,       // The site doesn't say so, or lets the user pass something.
  too_often,  // The site is asked too often, or bars the visitor.
  // It says that it is asked too often, but offers something: nobody can tell whether this is a check.
  may_be_check,
  gone,
  hidden  // It is gone, or the site is asked too often: it says the same of both.
};
inline bool is_limit(Refusal refusal) {
  return refusal == Refusal::too_often || refusal == Refusal::may_be_check;
}
// What the user reads of a link that a limit holds.
inline constexpr View held_by_limit = "网站提示访问太频繁，链接已保留！请过一会儿再试，并加长间隔时间。";
// Why this page came in place of the wanted one. The address after all redirects may tell it, even with an
// empty page, or what people read on the page. Any page may hold the same words in its scripts.
Refusal refusal_of(const Answer&, View page);
