#pragma once
#include <vector>

#include "platform/files.h"

Text internet_shortcut(View url);  // what a ".url" file holds
bool contains_excluded_word(View text, View words);
// One row of a table that spreadsheets open: fields joined by tabs, cleaned of tabs and line breaks; a field
// that would run as a formula gets an apostrophe in front.
Text table_row(const std::vector<Text>& fields);
Text quoted_field(const Text& field);  // one field, always in quotes
