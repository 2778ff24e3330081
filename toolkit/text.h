#pragma once
// Cuts and searches on GBK texts. Offsets count bytes from 0, npos = missing; a search steps over whole
// characters, so a needle never matches inside one.
#include <vector>

#include "platform/text_codec.h"

enum class Case { exact, any };  // any: ASCII letters only

// An object, not a function: a call with three arguments would otherwise end in std::find.
struct Find {  // `from` is the start of a character
  std::size_t operator()(View text, View what, std::size_t from = 0, Case = Case::exact) const;
};
inline constexpr Find find{};
View first_character(View text);  // one or two bytes
std::size_t find_last(View text, View what, std::size_t before = View::npos, Case = Case::exact);
bool contains(View text, View what, Case = Case::exact);
bool begins_with(View text, View what);  // letters in any case
bool contains_any(View text, std::initializer_list<View> what, Case = Case::exact);
Text replace(View text, View from, View to, Case = Case::exact);
std::vector<Text> split(View text, View separator);  // no empty piece after a last separator
std::vector<Text> lines(View text);                  // CR LF, LF and CR alike
Text trim(View text);                                // half- and full-width blanks
Text shorten(View text, std::size_t most_bytes);     // never half a character

Text text_between_markers(View text, View begin, View end);  // letters in any case; "" when one is missing
Text find_text_from_end(View text, View end, View begin);    // exact case
std::vector<Text> cut_all_between_markers(View text, View begin, View end);
// After `begin` up to `end` or to a second `begin`; up to the text's end when `end` is missing.
Text piece(View text, View begin, View end);
View from_last(View text, View marker);  // "" when it is missing
Text before(View text, View marker);     // all of it when the marker is missing
// Each piece after the first of a split at the marker, up to `end` ("" = the whole piece).
std::vector<Text> entries(View block, View marker, View end = "\"");

Text remove_duplicate_lines(View text);  // whole lines
double number(View text);                // leading number, else 0
Text number_text(double value);          // 12.5, 10; at most 4 decimals
Text padded(long number, int digits);    // 007; more digits stay
