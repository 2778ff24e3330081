#include "toolkit/text.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cstdint>
#include <cstring>
#include <functional>

namespace {

constexpr std::size_t npos = View::npos;
constexpr View wide_blank = "　";

unsigned char byte(char c) {
  return static_cast<unsigned char>(c);
}
bool is_lead(char c) {
  return byte(c) >= 0x81 && byte(c) <= 0xFE;
}
bool is_trail(char c) {
  return byte(c) >= 0x40 && byte(c) <= 0xFE && byte(c) != 0x7F;
}
bool is_letter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Whether a position splits a character shows in the run of lead bytes before it: an odd run does. Each of
// the two walks a run only once, so that a search stays linear.
class RisingPositions {
 public:
  explicit RisingPositions(std::size_t start) : known_(start) {}
  bool splits(View text, std::size_t at) {
    std::size_t run = at;
    while (run > known_ && is_lead(text[run - 1])) --run;
    const bool split = (at - run) % 2 == 1 && is_trail(text[at]);
    known_ = split ? at + 1 : at;
    return split;
  }

 private:
  std::size_t known_;  // the start of a character
};

class FallingPositions {
 public:
  bool splits(View text, std::size_t at) {
    if (at < run_) {
      run_ = at;
      while (run_ > 0 && is_lead(text[run_ - 1])) --run_;
    }
    return at < text.size() && (at - run_) % 2 == 1 && is_trail(text[at]);
  }

 private:
  std::size_t run_ = npos;
};

// A needle whose letters match in any case; second bytes of characters are no letters.
class AnyCase {
 public:
  explicit AnyCase(View what) : folded_(what), mask_(what.size(), '\0') {
    for (std::size_t i = 0; i < what.size(); ++i) {
      if (is_lead(what[i])) {
        ++i;
      } else if (is_letter(what[i])) {
        mask_[i] = 0x20;
        folded_[i] |= 0x20;
      }
    }
  }

  bool matches(const char* at) const {
    for (std::size_t i = 0; i < folded_.size(); ++i)
      if ((at[i] | mask_[i]) != folded_[i]) return false;
    return true;
  }

  // A quick look at the first and last byte only, without a branch: the compiler turns it into vector steps.
  bool may_match(const char* at, std::size_t positions) const {
    const char first = folded_.front(), last = folded_.back();
    const char first_mask = mask_.front(), last_mask = mask_.back();
    const char* end = at + folded_.size() - 1;
    unsigned char hit = 0;
    for (std::size_t i = 0; i < positions; ++i)
      hit |= static_cast<unsigned char>((at[i] | first_mask) == first) &
             static_cast<unsigned char>((end[i] | last_mask) == last);
    return hit != 0;
  }

 private:
  Text folded_, mask_;
};

// Most marks are near: there a plain walk is quicker than memmem, which has to get ready first.
std::size_t find_near(View text, View what) {
  if (text.size() < what.size()) return npos;
  const std::size_t starts = text.size() - what.size() + 1;
  for (std::size_t at = 0; (at = text.substr(0, starts).find(what[0], at)) != npos; ++at)
    if (text[at + what.size() - 1] == what.back() && text.substr(at, what.size()) == what) return at;
  return npos;
}

std::size_t find_bytes(View text, View what, std::size_t from) {
  constexpr std::size_t near = 256;
  const std::size_t at = find_near(text.substr(from, near + what.size()), what);
  if (at != npos) return from + at;
  from = std::min(from + near, text.size());
  const void* hit = memmem(text.data() + from, text.size() - from, what.data(), what.size());
  return hit ? static_cast<std::size_t>(static_cast<const char*>(hit) - text.data()) : npos;
}

std::size_t find_exact(View text, View what, std::size_t from) {
  if (!is_trail(what[0])) return find_bytes(text, what, from);
  RisingPositions positions(from);
  std::size_t at = find_bytes(text, what, from);
  while (at != npos && positions.splits(text, at)) at = find_bytes(text, what, at + 1);
  return at;
}

std::size_t find_any_case(View text, View what, std::size_t from) {
  constexpr std::size_t block = 256;
  const AnyCase needle(what);
  const bool check = is_trail(what[0]);
  RisingPositions positions(from);
  const std::size_t end = text.size() - what.size() + 1;
  for (; from < end; from += block) {
    const std::size_t stop = std::min(end, from + block);
    if (!needle.may_match(text.data() + from, stop - from)) continue;
    for (std::size_t at = from; at < stop; ++at)
      if (needle.matches(text.data() + at) && !(check && positions.splits(text, at))) return at;
  }
  return npos;
}

bool has_letters(View what) {
  return std::any_of(what.begin(), what.end(), is_letter);
}

View trimmed(View text) {
  while (true) {
    if (text.starts_with(' ')) {
      text.remove_prefix(1);
    } else if (text.starts_with(wide_blank)) {
      text.remove_prefix(wide_blank.size());
    } else {
      break;
    }
  }
  FallingPositions positions;
  while (true) {
    if (text.ends_with(' ')) {
      text.remove_suffix(1);
    } else if (text.ends_with(wide_blank) && !positions.splits(text, text.size() - wide_blank.size())) {
      text.remove_suffix(wide_blank.size());
    } else {
      return text;
    }
  }
}

template <typename Each>
void for_each_line(View text, Each each) {
  std::size_t feed = std::min(text.find('\n'), text.size());
  for (std::size_t done = 0; done < text.size();) {
    if (feed < done) feed = std::min(text.find('\n', done), text.size());
    const std::size_t end = std::min(text.substr(0, feed).find('\r', done), feed);
    each(text.substr(done, end - done));
    done = end + (text.substr(end).starts_with("\r\n") ? 2 : 1);
  }
}

std::size_t count_lines(View text) {
  std::size_t count = 1;
  for (std::size_t i = 1; i < text.size(); ++i)
    count += (text[i - 1] == '\n') | ((text[i - 1] == '\r') & (text[i] != '\n'));
  return count;
}

// Different lines, and a flat table of where each begins: with a million of them, memory is what takes the
// time.
class DifferentLines {
 public:
  explicit DifferentLines(View text) : places_(std::bit_ceil(count_lines(text) * 2)) {
    text_.reserve(text.size() + 2);
  }

  void add(View line) {
    const std::uint64_t hash = std::hash<View>{}(line), mark = hash >> 40;
    std::size_t at = hash & (places_.size() - 1);
    for (; places_[at].next != 0; at = (at + 1) & (places_.size() - 1))
      if (places_[at].mark == mark && begins_at(places_[at].next - 1, line)) return;
    places_[at] = {mark, text_.size() + 1};
    text_.append(line).append("\r\n");
  }

  Text take() {
    if (!text_.empty()) text_.resize(text_.size() - 2);
    const View kept = trimmed(text_);
    return kept.size() == text_.size() ? std::move(text_) : Text(kept);
  }

 private:
  struct Place {
    std::uint64_t mark : 24 = 0, next : 40 = 0;  // next: behind the first byte; 0 = free
  };

  bool begins_at(std::size_t at, View line) const {
    return View(text_).substr(at).starts_with(line) && text_[at + line.size()] == '\r';
  }

  Text text_;
  std::vector<Place> places_;
};

// Markers may carry a quote as this word.
Text marker_with_quotes(View marker) {
  return replace(marker, "#引号", "\"");
}

}  // namespace

std::size_t Find::operator()(View text, View what, std::size_t from, Case letters) const {
  if (from >= text.size() || what.size() > text.size() - from) return npos;
  if (what.empty()) return from;
  return letters == Case::any && has_letters(what) ? find_any_case(text, what, from)
                                                   : find_exact(text, what, from);
}

View first_character(View text) {
  return text.substr(0, text.size() > 1 && is_lead(text[0]) && is_trail(text[1]) ? 2 : 1);
}

std::size_t find_last(View text, View what, std::size_t before, Case letters) {
  const std::size_t end = std::min(before, text.size());
  if (what.empty() || what.size() > end) return npos;
  const AnyCase folded(what);
  const bool any = letters == Case::any && has_letters(what);
  FallingPositions positions;
  for (std::size_t at = end - what.size() + 1; at-- > 0;) {
    if (!any) {
      const void* hit = memrchr(text.data(), what[0], at + 1);
      if (!hit) return npos;
      at = static_cast<std::size_t>(static_cast<const char*>(hit) - text.data());
    }
    const bool same = any ? folded.matches(text.data() + at) : text.substr(at, what.size()) == what;
    if (same && !positions.splits(text, at)) return at;
  }
  return npos;
}

bool contains(View text, View what, Case letters) {
  return find(text, what, 0, letters) != npos;
}

bool begins_with(View text, View what) {
  return find(text.substr(0, what.size()), what, 0, Case::any) == 0;
}

bool contains_any(View text, std::initializer_list<View> what, Case letters) {
  return std::any_of(what.begin(), what.end(), [&](View each) { return contains(text, each, letters); });
}

Text replace(View text, View from, View to, Case letters) {
  Text result;
  std::size_t done = 0;
  for (std::size_t at; !from.empty() && (at = find(text, from, done, letters)) != npos;
       done = at + from.size()) {
    if (result.empty()) result.reserve(text.size());
    result += text.substr(done, at - done);
    result += to;
  }
  return result += text.substr(done);
}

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
  for_each_line(text, [&](View line) { result.emplace_back(line); });
  return result;
}

Text trim(View text) {
  return Text(trimmed(text));
}

Text shorten(View text, std::size_t most_bytes) {
  if (text.size() <= most_bytes) return Text(text);
  return Text(text.substr(0, FallingPositions().splits(text, most_bytes) ? most_bytes - 1 : most_bytes));
}

Text text_between_markers(View text, View begin, View end) {
  const Text first = marker_with_quotes(begin);
  std::size_t from = find(text, first, 0, Case::any);
  if (from == npos) return {};
  from += first.size();
  const std::size_t to = find(text, marker_with_quotes(end), from, Case::any);
  return to == npos ? Text{} : Text(text.substr(from, to - from));
}

Text find_text_from_end(View text, View end, View begin) {
  const std::size_t to = find_last(text, end);
  if (to == npos) return {};
  const std::size_t from = find_last(text, begin, to);
  if (from == npos) return {};
  return Text(text.substr(from + begin.size(), to - from - begin.size()));
}

std::vector<Text> cut_all_between_markers(View text, View begin, View end, View prefix) {
  // Several begins may share one end. Only near ones give pieces of their own, or a page without line breaks
  // would fill the memory with copies of itself.
  constexpr std::size_t longest_shared = 4096;
  std::vector<Text> result;
  if (begin.empty()) return result;
  std::size_t from = 0, to = 0;
  bool first = true;
  while ((from = find(text, begin, from)) != npos) {
    from += begin.size();
    const bool shared = !first && to >= from;
    if (!shared) to = find(text, end, from);
    if (to == npos) break;
    first = false;
    if (!shared || to - from <= longest_shared)
      result.emplace_back(prefix).append(text.substr(from, to - from));
  }
  return result;
}

Text piece(View text, View begin, View end) {
  const std::size_t from = find(text, begin);
  if (from == npos) return {};
  const View rest = text.substr(from + begin.size());
  const std::size_t to = end.empty() ? npos : find(rest, end);
  // A second begin that reaches into the end mark still comes first.
  const std::size_t second = find(to == npos ? rest : rest.substr(0, to + begin.size() - 1), begin);
  return Text(rest.substr(0, std::min(to, second)));
}

Text before(View text, View marker) {
  return Text(text.substr(0, marker.empty() ? npos : find(text, marker)));
}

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
  DifferentLines different(text);
  for_each_line(text, [&](View line) {
    if (!line.empty()) different.add(line);
  });
  return different.take();
}

double number(View text) {
  text = trimmed(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  const View digits = text.starts_with('-') ? text.substr(1) : text;
  if (digits.empty() || (digits[0] != '.' && (digits[0] < '0' || digits[0] > '9'))) return 0;  // "inf", "nan"
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
  return value;
}

Text number_text(double value) {
  std::array<char, 400> digits;
  const char* end =
      std::to_chars(digits.data(), digits.data() + digits.size(), value, std::chars_format::fixed, 4).ptr;
  View text(digits.data(), static_cast<std::size_t>(end - digits.data()));
  if (text.find('.') != npos) text = text.substr(0, text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.remove_suffix(1);
  return text == "-0" ? "0" : Text(text);
}

Text padded(long number, int digits) {
  Text text = std::to_string(number);
  if (std::ssize(text) < digits) text.insert(0, static_cast<std::size_t>(digits) - text.size(), '0');
  return text;
}
