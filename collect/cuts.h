#pragma once
// Cuts that lists of items need. A missing mark never loses the page: it is then searched as a whole.
#include "toolkit/links.h"

// The number behind each mark; quotes, escapes and colons may stand in between.
std::vector<Text> numbers_behind(View text, View mark);
Text number_behind(View text, View mark);  // The first of these numbers, else "".
// How many pages a list has: the 7 of "7" and of "1/7". 0 when no mark tells.
int pages_behind(View page, std::initializer_list<View> marks);
int pages_of(View records, int on_each_page);  // 0: the number of records is missing.
int page_number(View digits);
Text between(View page, View begin, View end);

// What each object in a JSON array has under this name, such as "id".
std::vector<Text> members(View array, View name);

Text attribute(View tag, View name);  // The attribute's value, whatever quotes stand around it.
struct Anchor {
  Text href, title, text;  // `text` is what the visitor reads, without blanks at its ends.
};
std::vector<Anchor> anchors(View html);

// An address with another value in its query, and without its fragment.
Text with_value(View address, View name, View value);
Text without_values(View address, std::initializer_list<View> names);
Text joined(View address, View query);  // Puts "?" or "&" between the two, as the address needs it.
