#include "toolkit/json.h"

#include <algorithm>

#include "toolkit/escapes.h"

namespace {

constexpr std::size_t npos = View::npos;
constexpr View blanks = " \t\r\n";

View without_blanks(View text) {
  return text.substr(std::min(text.find_first_not_of(blanks), text.size()));
}

// The length of the string that begins here, with both its quotes.
std::size_t string_length(View text) {
  std::size_t at = 1;
  while (at < text.size() && text[at] != '"') at += text[at] == '\\' ? 2 : 1;
  return std::min(at + 1, text.size());
}

std::size_t value_length(View text) {
  std::size_t at = 0, depth = 0;
  while (at < text.size()) {
    const char c = text[at];
    const bool closes = c == '}' || c == ']';
    if (depth == 0 && (closes || c == ',' || c == ':' || blanks.find(c) != npos)) return at;
    at += c == '"' ? string_length(text.substr(at)) : 1;
    if (c == '{' || c == '[') ++depth;
    if (closes) --depth;
    if (depth == 0 && (closes || c == '"')) return at;
  }
  return at;
}

Text read_value(View text) {
  if (text.starts_with('"')) return json_string(text.substr(1));
  const View value = text.substr(0, value_length(text));
  return value == "null" ? Text{} : Text(value);
}

View skip_to(View json, View bracket) {
  return json.substr(std::min(find(json, bracket), json.size()));
}

// The members of the array or object that begins here. The elements of an array have no key.
std::vector<JsonMember> read_members(View json) {
  std::vector<JsonMember> result;
  const bool object = json.starts_with('{');
  if (!json.empty()) json = without_blanks(json.substr(1));
  while (!json.empty() && json[0] != ']' && json[0] != '}') {
    JsonMember member;
    if (object) {
      member.key = read_value(json);
      json = without_blanks(json.substr(value_length(json)));
      if (!json.starts_with(':')) break;
      json = without_blanks(json.substr(1));
    }
    member.value = read_value(json);
    result.push_back(std::move(member));
    json = without_blanks(json.substr(value_length(json)));
    if (!json.starts_with(',')) break;
    json = without_blanks(json.substr(1));
  }
  return result;
}

}  // namespace

Text json_string(View text) {
  EscapeReader out;
  while (!text.empty() && text[0] != '"') text.remove_prefix(out.read(text));
  return out.take();
}

Text json_string_behind(View text, View mark) {
  const std::size_t at = find(text, mark);
  return at == npos ? Text{} : json_string(text.substr(at + mark.size()));
}

Text json_unescape(View text) {
  EscapeReader out;
  while (!text.empty()) text.remove_prefix(out.read(text));
  return out.take();
}

namespace {

// The text from the next value with this key on; "": there is none. Afterwards `json` begins there, too.
View next_value(View& json, View quoted_key) {
  for (std::size_t at; (at = find(json, quoted_key)) != npos;) {
    json = without_blanks(json.substr(at + quoted_key.size()));
    if (json.starts_with(':')) return json = without_blanks(json.substr(1));
  }
  return {};
}

// The text from the value on that the object at the beginning has itself for this key; "": it has none.
View own_value(View json, View quoted_key) {
  json = without_blanks(json);
  while (json.starts_with('{') || json.starts_with(',')) {
    json = without_blanks(json.substr(1));
    const std::size_t end = value_length(json);
    const bool found = json.substr(0, end) == quoted_key;
    json = without_blanks(json.substr(end));
    if (!json.starts_with(':')) break;
    json = without_blanks(json.substr(1));
    if (found) return json;
    json = without_blanks(json.substr(value_length(json)));
  }
  return {};
}

}  // namespace

Text json_value(View json, View key) {
  const Text quoted = "\"" + Text(key) + "\"";
  const View own = own_value(json, quoted);
  return read_value(own.empty() ? next_value(json, quoted) : own);
}

std::vector<Text> json_values(View json, View key) {
  std::vector<Text> values;
  const Text quoted = "\"" + Text(key) + "\"";
  // Values that lie inside each other are copied again and again. This limit keeps them from filling the
  // memory.
  std::size_t room = 10 * json.size();
  while (!next_value(json, quoted).empty()) {
    values.push_back(read_value(json));
    if (values.back().size() > room) break;
    room -= values.back().size();
  }
  return values;
}

std::vector<Text> json_items(View json) {
  const View array = skip_to(json, "["), object = skip_to(json, "{");
  std::vector<Text> result;
  for (JsonMember& member : read_members(array.size() > object.size() ? array : object))
    result.push_back(std::move(member.value));
  return result;
}

std::vector<JsonMember> json_members(View json) {
  return read_members(skip_to(json, "{"));
}

Text json_member(View json, View key) {
  for (JsonMember& member : json_members(json))
    if (member.key == key) return std::move(member.value);
  return {};
}
