#include "collect/cuts.h"

#include <algorithm>
#include <cmath>

#include "toolkit/encoding.h"
#include "toolkit/escapes.h"
#include "toolkit/json.h"

namespace {

View digits_at(View text) {
  return text.substr(0, std::min(text.find_first_not_of(decimal_digits), text.size()));
}

View past_punctuation(View text) {
  return text.substr(std::min(text.find_first_not_of("\\\"':=> \t\r\n"), text.size()));
}

// Whether a part of a query, such as "a=1", sets the value with this name.
bool names(View part, View name) {
  return part.size() > name.size() && part.starts_with(name) && part[name.size()] == '=';
}

}  // namespace

std::vector<Text> numbers_behind(View text, View mark) {
  std::vector<Text> numbers;
  for (std::size_t at = 0; (at = find(text, mark, at)) != View::npos;) {
    at += mark.size();
    if (const View digits = digits_at(past_punctuation(text.substr(at))); !digits.empty())
      numbers.emplace_back(digits);
  }
  return numbers;
}

Text number_behind(View text, View mark) {
  const std::vector<Text> numbers = numbers_behind(text, mark);
  return numbers.empty() ? Text() : numbers.front();
}

int pages_behind(View page, std::initializer_list<View> marks) {
  for (View mark : marks)
    // A mark may also stand in a style sheet or script, with no number behind it.
    for (std::size_t at = 0; (at = find(page, mark, at)) != View::npos;) {
      at += mark.size();
      const View rest = past_punctuation(page.substr(at));
      const View first = digits_at(rest), behind = past_punctuation(rest.substr(first.size()));
      const View last = behind.starts_with('/') ? digits_at(past_punctuation(behind.substr(1))) : first;
      if (const int pages = page_number(last); pages > 0) return pages;
    }
  return 0;
}

int page_number(View digits) {
  constexpr double most = 99999;  // No list is that long.
  return static_cast<int>(std::min(number(digits), most));
}

int pages_of(View records, int on_each_page) {
  return page_number(number_text(std::ceil(number(records) / on_each_page)));
}

Text between(View page, View begin, View end) {
  const std::size_t at = find(page, begin);
  return before(at == View::npos ? page : page.substr(at + begin.size()), end);
}

std::vector<Text> members(View array, View name) {
  std::vector<Text> values = json_items(array);
  for (Text& value : values) value = json_member(value, name);
  std::erase(values, "");
  return values;
}

Text attribute(View tag, View name) {
  Text line(tag);  // A tag may go over several lines.
  std::ranges::replace_if(
      line, [](char c) { return c == '\n' || c == '\r' || c == '\t'; }, ' ');
  const Text mark = " " + Text(name) + "=";
  const std::size_t at = find(line, mark, 0, Case::any);
  if (at == View::npos) return {};
  View value = View(line).substr(at + mark.size());
  const bool quoted = value.starts_with('"') || value.starts_with('\'');
  const Text end = quoted ? Text(value.substr(0, 1)) : " >";
  if (quoted) value.remove_prefix(1);
  return trim(value.substr(0, value.find_first_of(end)));
}

std::vector<Anchor> anchors(View html) {
  std::vector<Anchor> result;
  for (const Text& link : entries(html, "<a", "</a>")) {
    const Text tag = before(link, ">");
    if (tag.empty() || tag[0] > ' ') continue;  // Such a tag is not <a>, but <abbr>, say.
    result.push_back(
        {.href = replace(attribute(tag, "href"), "&amp;", "&"),
         .title = attribute(tag, "title"),
         .text = trim(strip_html_to_text(View(link).substr(std::min(tag.size() + 1, link.size()))))});
  }
  return result;
}

Text without_values(View address, std::initializer_list<View> names_to_drop) {
  const Text whole = before(address, "#"), page = before(whole, "?");
  Text query;
  for (const Text& part : split(View(whole).substr(std::min(page.size() + 1, whole.size())), "&")) {
    const bool drop =
        part.empty() || std::ranges::any_of(names_to_drop, [&](View name) { return names(part, name); });
    if (!drop) query += (query.empty() ? "?" : "&") + part;
  }
  return page + query;
}

Text joined(View address, View query) {
  return Text(address) + (contains(address, "?") ? "&" : "?") + Text(query);
}

Text with_value(View address, View name, View value) {
  return joined(without_values(address, {name}), Text(name) + "=" + Text(value));
}
