/*
 * Searches, cuts, splits and rewrites UTF-8 text, and turns numbers into text and back. Places are
 * byte offsets, and npos stands for "not found". The functions that cut out pieces rest on find
 * and find_last and mostly return copies, with an empty text where a marker they need is missing.
 */
#include "toolkit/text.h"

#include <unicode/brkiter.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <memory>
#include <unordered_set>

namespace {

constexpr std::size_t npos = View::npos;
constexpr View wide_blank = "　";

bool begins_in_any_case(View text, View what) {
  return std::ranges::equal(text.substr(0, what.size()), what, {}, small_letter, small_letter);
}

// Removes plain and wide blanks in any mixture; tabs and line breaks stay.
View trimmed(View text) {
  while (text.starts_with(' ') || text.starts_with(wide_blank))
    text.remove_prefix(text.starts_with(' ') ? 1 : wide_blank.size());
  while (text.ends_with(' ') || text.ends_with(wide_blank))
    text.remove_suffix(text.ends_with(' ') ? 1 : wide_blank.size());
  return text;
}

// Where the letter begins that this place is in: it may have accents, and an emoji may be a whole family,
// each a character of its own. A letter without an end is cut all the same.
std::size_t letter_begin(View text, std::size_t at) {
  UErrorCode fault = U_ZERO_ERROR;
  const icu::LocalUTextPointer all(utext_openUTF8(nullptr, text.data(), std::ssize(text), &fault));
  const std::unique_ptr<icu::BreakIterator> letters(icu::BreakIterator::createCharacterInstance({}, fault));
  if (letters) letters->setText(all.getAlias(), fault);
  const auto place = static_cast<std::int32_t>(at);
  // ICU calls do nothing once `fault` holds a failure, so one check covers them all, and it must
  // come before `letters` is used. ICU counts bytes in UTF-8 text, so `at` needs no conversion.
  // When the letter begins at 0, `at` itself is returned, as nothing would be left otherwise.
  if (U_FAILURE(fault) || letters->isBoundary(place)) return at;
  const std::int32_t begin = letters->preceding(place);
  return begin > 0 ? static_cast<std::size_t>(begin) : at;
}

}  // namespace

std::size_t Find::operator()(View text, View what, std::size_t from, Case letters) const {
  // An empty `what` is found at once here, while find_last never finds it. Callers that loop over
  // finds have to exclude it themselves.
  if (what.empty()) return from < text.size() ? from : npos;
  if (letters == Case::exact) return text.find(what, from);
  const char first = small_letter(what[0]);  // most places differ in it already
  for (std::size_t at = from; at + what.size() <= text.size(); ++at)
    if (small_letter(text[at]) == first && begins_in_any_case(text.substr(at), what)) return at;
  return npos;
}

std::size_t find_last(View text, View what, std::size_t before, Case letters) {
  text = text.substr(0, before);
  if (what.empty()) return npos;
  if (letters == Case::exact) return text.rfind(what);
  // `what` isn't empty here, so `end` stops above 0 and can't wrap around.
  for (std::size_t end = text.size(); end >= what.size(); --end)
    if (begins_in_any_case(text.substr(end - what.size()), what)) return end - what.size();
  return npos;
}

bool contains(View text, View what, Case letters) {
  return find(text, what, 0, letters) != npos;
}

bool begins_with(View text, View what) {
  return begins_in_any_case(text, what);
}

bool contains_any(View text, std::initializer_list<View> what, Case letters) {
  return std::any_of(what.begin(), what.end(), [&](View each) { return contains(text, each, letters); });
}

Text replace(View text, View from, View to, Case letters) {
  Text result;
  std::size_t done = 0;
  // The search goes on behind the replaced piece in the original text, so replacing "a" by "aa"
  // comes to an end. An empty `from` changes nothing.
  for (std::size_t at; !from.empty() && (at = find(text, from, done, letters)) != npos;
       done = at + from.size()) {
    if (result.empty()) result.reserve(text.size());
    result += text.substr(done, at - done);
    result += to;
  }
  return result += text.substr(done);
}

// Empty parts stay, except one behind the last separator: "a,,b," gives "a", "" and "b". An empty
// separator gives the whole text as one part.
std::vector<Text> split(View text, View separator) {
  std::vector<Text> result;
  for (std::size_t done = 0; done < text.size();) {
    const std::size_t at = separator.empty() ? npos : find(text, separator, done);
    result.emplace_back(text.substr(done, at - done));
    if (at == npos) break;
    done = at + separator.size();
  }
  return result;
}

std::vector<Text> lines(View text) {
  std::vector<Text> result;
  while (!text.empty()) {
    const auto end = std::find_if(text.begin(), text.end(), [](char c) { return c == '\r' || c == '\n'; });
    result.emplace_back(text.begin(), end);
    text = {end, text.end()};
    // "\r\n" is one line break, not two. The last line may have none, and then nothing is left to
    // remove.
    text.remove_prefix(text.starts_with("\r\n") ? 2 : std::min<std::size_t>(1, text.size()));
  }
  return result;
}

Text trim(View text) {
  return Text(trimmed(text));
}

Text shorten(View text, std::size_t most) {
  std::size_t end = 0;
  for (std::size_t length = 0; end < text.size(); ++end)
    if ((length += gbk_length(text.substr(end, 1))) > most) break;
  // The sum of gbk_length decides where to cut, which may be inside a letter, so the cut moves
  // back to where that letter begins.
  return Text(text.substr(0, end < text.size() ? letter_begin(text, end) : end));
}

Text change_characters(View text, const std::function<Text(View character)>& change) {
  Text result;
  for (std::size_t at = 0, end = 0; at < text.size(); at = end) {
    // Bytes of the form 10xxxxxx continue a UTF-8 character. The first ++end takes one byte
    // whatever it is, so the outer loop moves on even in broken text.
    for (++end; end < text.size() && (text[end] & 0xC0) == 0x80;) ++end;
    result += change(text.substr(at, end - at));
  }
  return result;
}

Text text_between_markers(View text, View begin, View end) {
  std::size_t from = find(text, begin, 0, Case::any);
  if (from == npos) return {};
  from += begin.size();
  const std::size_t to = find(text, end, from, Case::any);
  return to == npos ? Text{} : Text(text.substr(from, to - from));
}

// Takes the last `end`, then the last `begin` in front of it: "a[b][c]" gives "c" for "]" and "[".
Text find_text_from_end(View text, View end, View begin) {
  const std::size_t to = find_last(text, end);
  if (to == npos) return {};
  const std::size_t from = find_last(text, begin, to);
  if (from == npos) return {};
  return Text(text.substr(from + begin.size(), to - from - begin.size()));
}

std::vector<Text> cut_all_between_markers(View text, View begin, View end) {
  // Several begins may share one end. Only near ones give pieces of their own, or a page without line breaks
  // would fill the memory with copies of itself.
  constexpr std::size_t longest_shared = 4096;
  std::vector<Text> result;
  if (begin.empty()) return result;
  std::size_t from = 0, to = 0;
  bool first = true;
  while ((from = find(text, begin, from)) != npos) {
    from += begin.size();
    // The end found last still lies ahead, so it serves this begin too without a new search:
    // "<a<b>" gives "a<b" and "b".
    const bool shared = !first && to >= from;
    if (!shared) to = find(text, end, from);
    if (to == npos) break;
    first = false;
    if (!shared || to - from <= longest_shared) result.emplace_back(text.substr(from, to - from));
  }
  return result;
}

Text piece(View text, View begin, View end) {
  // The piece stops at `end` or at the next `begin`, whichever comes first, else at the end of the
  // text. "a=1;a=2" with begin "a=" and no end gives "1;".
  const std::size_t from = find(text, begin);
  if (from == npos) return {};
  const View rest = text.substr(from + begin.size());
  const std::size_t to = end.empty() ? npos : find(rest, end);
  // A second `begin` also counts when its last bytes are the first ones of `end`.
  const std::size_t second = find(to == npos ? rest : rest.substr(0, to + begin.size() - 1), begin);
  return Text(rest.substr(0, std::min(to, second)));
}

View from_last(View text, View marker) {
  // The result includes the marker and points into `text`; without a marker it is empty.
  return text.substr(std::min(find_last(text, marker), text.size()));
}

Text before(View text, View marker) {
  // A missing marker gives the whole text. An empty one must do so too, but find would report it
  // at 0.
  return Text(text.substr(0, marker.empty() ? npos : find(text, marker)));
}

// What stands before the first marker is dropped: "x#a;b#c" with "#" and ";" gives "a" and "c".
std::vector<Text> entries(View block, View marker, View end) {
  std::vector<Text> result;
  std::size_t from = marker.empty() ? npos : find(block, marker);
  while (from != npos) {
    from += marker.size();
    const std::size_t next = find(block, marker, from);
    result.push_back(before(block.substr(from, next - from), end));
    from = next;
  }
  return result;
}

Text remove_duplicate_lines(View text) {
  const std::vector<Text> all = lines(text);
  // The views point into `all`, which must stay unchanged while they are in use.
  std::unordered_set<View> seen;
  Text result;
  for (const Text& line : all) {
    if (line.empty() || !seen.insert(line).second) continue;
    if (!result.empty()) result += "\r\n";
    result += line;
  }
  return trim(result);
}

double number(View text) {
  text = trimmed(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  const View digits = text.starts_with('-') ? text.substr(1) : text;
  // Words like "inf" would pass for numbers, too.
  if (digits.empty() || (digits[0] != '.' && (digits[0] < '0' || digits[0] > '9'))) return 0;
  double value = 0;
  // What follows the number is ignored: "12.5元" gives 12.5, and "1e5" gives 1, as the fixed format
  // knows no exponent. On failure `value` stays 0.
  std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
  return value;
}

Text number_text(double value) {
  std::array<char, 400> digits;
  const char* end =
      std::to_chars(digits.data(), digits.data() + digits.size(), value, std::chars_format::fixed, 4).ptr;
  View text(digits.data(), static_cast<std::size_t>(end - digits.data()));
  // Zeros are cut only behind a point: 2.5 goes from "2.5000" to "2.5", and 30 from "30.0000" over
  // "30." to "30". A tiny negative value ends as "-0", which becomes "0".
  if (text.find('.') != npos) text = text.substr(0, text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.remove_suffix(1);
  return text == "-0" ? "0" : Text(text);
}

Text padded(long number, int digits) {
  Text text = std::to_string(number);
  // Longer numbers are not cut: with three digits, 7 gives "007" and 1234 stays.
  if (std::ssize(text) < digits) text.insert(0, static_cast<std::size_t>(digits) - text.size(), '0');
  return text;
}
