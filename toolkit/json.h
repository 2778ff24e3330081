#pragma once
// Values out of JSON, whole or embedded in a page. Strings come decoded, numbers and words as they stand,
// null as "", objects and arrays as their own JSON.
#include "toolkit/text.h"

// The string that begins behind an opening quote; it ends at its closing one.
Text json_string(View text);
Text json_string_behind(View text, View mark);  // the first one, where only a text is meant: name":"
// HTML that lies in such a string with all its quotes, or doesn't.
Text json_unescape(View text);
// The value with this key: the object's own, else the first one at any depth, with any text around.
Text json_value(View json, View key);
std::vector<Text> json_values(View json, View key);  // each of them
// The elements of the first array in the text, or the values of the object when one comes first.
std::vector<Text> json_items(View json);
struct JsonMember {
  Text key, value;
};
std::vector<JsonMember> json_members(View json);  // of the first object
// The value that this object has itself; those that it holds may have the same key.
Text json_member(View json, View key);
