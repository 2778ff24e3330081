#include "sites/taobao/page_cuts.h"

#include <algorithm>

#include "sites/taobao/scripted_item.h"

namespace {

constexpr std::size_t npos = View::npos;

View without_blanks(View text) {
  return text.substr(std::min(text.find_first_not_of(" \t"), text.size()));
}

bool is_quote(View text) {
  return text.starts_with('"') || text.starts_with('\'');
}

// Reads the value behind a name; "": none is given there.
Text given_value(View text) {
  text = without_blanks(text.substr(is_quote(text)));
  if (!text.starts_with(':') && !text.starts_with('=')) return {};
  text = without_blanks(text.substr(1));
  // Some scripts give one address for each scheme: location.protocol==='http:' ? '//…' : '//…'
  if (text.substr(is_quote(text)).starts_with("location.protocol"))
    text = without_blanks(text.substr(std::min(text.find('?'), text.size() - 1) + 1));
  text.remove_prefix(text.starts_with('['));
  if (text.starts_with('"')) return json_string(text.substr(1));
  if (text.starts_with('\'')) return json_unescape(text.substr(1, text.find('\'', 1) - 1));
  const View word = text.substr(0, text.find_first_of("&\"',;<>} \r\n"));
  return word == "null" ? Text{} : Text(word);
}

}  // namespace

std::vector<Text> page_values(View page, View name) {
  std::vector<Text> values;
  for (std::size_t at = 0; (at = find(page, name, at)) != npos;) {
    at += name.size();
    Text value = given_value(page.substr(at));
    if (!value.empty() && std::find(values.begin(), values.end(), value) == values.end())
      values.push_back(std::move(value));
  }
  return values;
}

Text page_value(View page, View name) {
  const std::vector<Text> values = page_values(page, name);
  return values.empty() ? Text{} : values.front();
}

Video item_video(const Item& item, const Text& address, View ending) {
  return {address, item.id.empty() ? Text{} : item.id + Text(ending)};
}

std::vector<JsonMember> skus_in(View page) {
  if (auto scripted = scripted_item(page)) return std::move(scripted->skus);
  constexpr View name = "skuMap";
  std::vector<JsonMember> found;
  for (std::size_t at = 0; found.empty() && (at = find(page, name, at)) != npos;) {
    at += name.size();
    const View map = page.substr(std::min(page.find_first_not_of("\"' :=\t\r\n", at), page.size()));
    if (map.starts_with('{')) found = json_members(map);
    if (map.starts_with('['))  // newer pages of 1688
      for (Text& sku : json_items(map)) found.push_back({json_value(sku, "specAttrs"), sku});
  }
  for (JsonMember& sku : found) sku.value = json_value(sku.value, "price");
  return found;
}

std::vector<JsonMember> item_facts(View page) {
  if (auto scripted = scripted_item(page)) return std::move(scripted->facts);
  std::vector<JsonMember> facts;
  for (const Text& fact : json_items(json_value(page, "featureAttributes")))
    facts.push_back({json_value(fact, "name"), json_value(fact, "value")});
  return facts;
}

Text item_fact(View page, View name) {
  for (const auto& [fact, value] : item_facts(page))
    if (fact == name) return value;
  return {};
}

View without_scheme(View address) {
  const std::size_t slashes = address.find("//");
  return slashes == npos ? address : address.substr(slashes);
}
