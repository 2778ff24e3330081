#pragma once
// Searches texts and cuts them. Places are counted in bytes from 0, and npos means "not found".
#include <functional>
#include <vector>

#include "platform/text_codec.h"

enum class Case { exact, any };  // any: "A" equals "a"; other letters than ASCII stay exact

// Find is an object, because a function that is called with three arguments could mean std::find.
struct Find {
  std::size_t operator()(View text, View what, std::size_t from = 0, Case = Case::exact) const;
};
inline constexpr Find find{};
std::size_t find_last(View text, View what, std::size_t before = View::npos, Case = Case::exact);
bool contains(View text, View what, Case = Case::exact);
bool begins_with(View text, View what);  // letters in any case
bool contains_any(View text, std::initializer_list<View> what, Case = Case::exact);
Text replace(View text, View from, View to, Case = Case::exact);
std::vector<Text> split(View text, View separator);  // a separator at the end begins no piece
std::vector<Text> lines(View text);                  // CR LF, LF or CR ends a line
Text trim(View text);                                // also blanks of full width
Text shorten(View text, std::size_t most);           // to this gbk_length, with whole letters
// `change` gives what takes the place of each character.
Text change_characters(View text, const std::function<Text(View character)>& change);

Text text_between_markers(View text, View begin, View end);  // markers in any case; "": one is missing
// What stands between the last `end` and the last `begin` in front of it; "": one is missing.
Text find_text_from_end(View text, View end, View begin);
std::vector<Text> cut_all_between_markers(View text, View begin, View end);
// What stands behind `begin`, up to `end` or to a second `begin`. Without either of them it goes to the
// text's end.
Text piece(View text, View begin, View end);
View from_last(View text, View marker);  // from the last marker on; "": there is none
Text before(View text, View marker);     // the whole text when the marker is missing
// What stands behind each marker, up to `end` or to the next marker.
std::vector<Text> entries(View block, View marker, View end = "\"");

Text remove_duplicate_lines(View text);  // empty lines go, too
double number(View text);                // the number at the beginning, else 0
Text number_text(double value);          // 12.5, 10; at most 4 decimals
Text padded(long number, int digits);    // 7 as "007"; a longer number stays whole
