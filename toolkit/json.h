#pragma once
// Reads values out of JSON, which may stand anywhere in a page. A string comes decoded, a number or word as
// it stands, null as "", an object or array as its own JSON.
#include "toolkit/text.h"

// The string whose opening quote stands right before the text. It ends at its closing quote.
Text json_string(View text);
// The string behind the first place with this mark, which ends with the opening quote, as in `name":"`.
Text json_string_behind(View text, View mark);
// Reads the escapes of a whole text, such as HTML out of a script. Quotes don't end it.
Text json_unescape(View text);
// The value with this key. The object at the text's beginning is asked first, then whatever stands in the
// text.
Text json_value(View json, View key);
std::vector<Text> json_values(View json, View key);  // all values with this key, at any depth
// The elements of the first array in the text, or the values of the first object, if it comes before any
// array.
std::vector<Text> json_items(View json);
struct JsonMember {
  Text key, value;
};
std::vector<JsonMember> json_members(View json);  // of the first object in the text
// The value that the first object has itself for this key. Objects inside it may have the same key.
Text json_member(View json, View key);
