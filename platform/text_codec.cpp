#include "platform/text_codec.h"

#include <iconv.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <memory>
#include <stdexcept>

namespace {

constexpr int first_lead = 0x81, last_lead = 0xFE, first_trail = 0x40, last_trail = 0xFE;
constexpr int trails = last_trail - first_trail + 1;
constexpr char16_t euro = u'\u20AC';
constexpr const char* gb18030 = "GB18030";

unsigned char byte(char c) {
  return static_cast<unsigned char>(c);
}

// The two-byte characters of GBK and their numbers in Unicode, for both directions; 0: there is none.
struct Tables {
  std::array<char16_t, (last_lead - first_lead + 1) * trails> to_unicode{};
  std::array<std::uint16_t, 0x10000> to_gbk{};

  Tables() {
    iconv_t codec = iconv_open("UTF-16LE", gb18030);
    if (codec == iconv_t(-1)) throw std::runtime_error("the C library lacks its GB18030 table");
    for (int lead = first_lead; lead <= last_lead; ++lead)
      for (int trail = first_trail; trail <= last_trail; ++trail) add(codec, lead, trail);
    iconv_close(codec);
    for (const auto& [usual, in_gbk] : {std::pair(u'\u00A5', u'￥'), {u'\u00A3', u'￡'}, {u'\u00A2', u'￠'}})
      to_gbk[usual] = to_gbk[in_gbk];  // GBK has these signs of money only as wide letters
  }

  void add(iconv_t codec, int lead, int trail) {
    std::array<char, 2> in{static_cast<char>(lead), static_cast<char>(trail)};
    std::array<char, 4> out{};
    char *from = in.data(), *to = out.data();
    std::size_t left = in.size(), room = out.size();
    iconv(codec, nullptr, nullptr, nullptr, nullptr);
    if (iconv(codec, &from, &left, &to, &room) == std::size_t(-1) || room != 2) return;
    const auto unit = static_cast<char16_t>(byte(out[0]) | byte(out[1]) << 8);
    to_unicode[static_cast<std::size_t>((lead - first_lead) * trails + trail - first_trail)] = unit;
    to_gbk[unit] = static_cast<std::uint16_t>(lead << 8 | trail);
  }
};

const Tables& tables() {
  static const auto made = std::make_unique<const Tables>();
  return *made;
}

std::size_t ascii_length(View text) {
  std::size_t i = 0;
  for (std::uint64_t word; i + sizeof word <= text.size(); i += sizeof word) {
    std::memcpy(&word, text.data() + i, sizeof word);
    if (word & 0x8080808080808080u) break;
  }
  while (i < text.size() && byte(text[i]) < 0x80) ++i;
  return i;
}

struct Character {
  char32_t code = U'\uFFFD';
  std::size_t length = 1;
  bool valid = false;
};

Character read_utf8(View text) {
  const unsigned char first = byte(text[0]);
  const std::size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
  if (first < 0xC2 || first > 0xF4) return {};
  char32_t code = first & (0x7F >> length);
  for (std::size_t i = 1; i < length; ++i) {
    if (i >= text.size() || (byte(text[i]) & 0xC0) != 0x80) return {.length = i};
    code = code << 6 | (byte(text[i]) & 0x3F);
  }
  const bool too_long = (length == 3 && code < 0x800) || (length == 4 && code < 0x10000);
  if (too_long || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) return {.length = length};
  return {code, length, true};
}

// Reads the character at the beginning, whose first byte is 0x80 or higher.
Character read_gbk(View text) {
  const unsigned char lead = byte(text[0]);
  if (lead == 0x80) return {euro, 1, true};
  if (lead < first_lead || lead > last_lead || text.size() < 2) return {};
  const unsigned char trail = byte(text[1]);
  if (trail < first_trail || trail > last_trail) return {};
  const char16_t unit =
      tables().to_unicode[static_cast<std::size_t>((lead - first_lead) * trails + trail - first_trail)];
  return unit ? Character{unit, 2, true} : Character{.length = 2};
}

// Reads one unit, or the two halves of a character outside the first 65,536.
Character read_utf16(std::u16string_view text) {
  const char32_t unit = text[0];
  const auto is_half = [&](std::size_t at, char32_t kind) {
    return at < text.size() && (text[at] & 0xFC00) == kind;
  };
  if (is_half(0, 0xD800) && is_half(1, 0xDC00))
    return {0x10000 + ((unit & 0x3FF) << 10 | (text[1] & 0x3FF)), 2, true};
  return is_half(0, 0xD800) || is_half(0, 0xDC00) ? Character{} : Character{unit, 1, true};
}

void append_utf8(Bytes& out, char32_t code) {
  if (code < 0x800) {
    out += static_cast<char>(0xC0 | code >> 6);
  } else {
    if (code < 0x10000) {
      out += static_cast<char>(0xE0 | code >> 12);
    } else {
      out += static_cast<char>(0xF0 | code >> 18);
      out += static_cast<char>(0x80 | (code >> 12 & 0x3F));
    }
    out += static_cast<char>(0x80 | (code >> 6 & 0x3F));
  }
  out += static_cast<char>(0x80 | (code & 0x3F));
}

void append_gbk(Text& out, char32_t code) {
  const std::uint16_t pair = code < 0x10000 ? tables().to_gbk[code] : 0;
  if (pair) {
    out += static_cast<char>(pair >> 8);
    out += static_cast<char>(pair & 0xFF);
  } else {
    out += code == 0xA0 ? ' ' : '?';  // 0xA0 is a blank that breaks no line
  }
}

// Converts bytes from one charset to another. Each byte without a meaning becomes "?"; nullopt: the C library
// doesn't know a name.
std::optional<Bytes> converted(View bytes, const char* from_charset, const char* to_charset) {
  iconv_t codec = iconv_open(to_charset, from_charset);
  if (codec == iconv_t(-1)) return std::nullopt;
  Bytes result;
  std::array<char, 0x4000> part;
  char* from = const_cast<char*>(bytes.data());  // iconv never writes into its input
  std::size_t left = bytes.size();
  while (left > 0) {
    char* to = part.data();
    std::size_t room = part.size();
    const bool stuck = iconv(codec, &from, &left, &to, &room) == std::size_t(-1) && errno != E2BIG;
    result.append(part.data(), part.size() - room);
    if (!stuck) continue;
    const bool windows_euro = from_charset == gb18030 && byte(*from) == 0x80;
    result += windows_euro ? gbk_to_utf8("\x80") : "?";
    ++from, --left;
  }
  iconv_close(codec);
  return result;
}

}  // namespace

Bytes gbk_to_utf8(View text) {
  Bytes out;
  out.reserve(text.size() + text.size() / 2);
  while (!text.empty()) {
    const std::size_t plain = ascii_length(text);
    out += text.substr(0, plain);
    text.remove_prefix(plain);
    if (text.empty()) break;
    const Character c = read_gbk(text);
    append_utf8(out, c.code);
    text.remove_prefix(c.length);
  }
  return out;
}

Text utf8_to_gbk(View bytes) {
  Text out;
  out.reserve(bytes.size());
  while (!bytes.empty()) {
    const std::size_t plain = ascii_length(bytes);
    out += bytes.substr(0, plain);
    bytes.remove_prefix(plain);
    if (bytes.empty()) break;
    const Character c = read_utf8(bytes);
    append_gbk(out, c.code);
    bytes.remove_prefix(c.length);
  }
  return out;
}

std::u16string gbk_to_utf16(View text) {
  std::u16string out;
  out.reserve(text.size());
  while (!text.empty()) {
    const bool plain = byte(text[0]) < 0x80;
    const Character c = plain ? Character{byte(text[0]), 1, true} : read_gbk(text);
    out += static_cast<char16_t>(c.code);
    text.remove_prefix(c.length);
  }
  return out;
}

namespace {

template <class Append>
std::string from_utf16(std::u16string_view text, Append append) {
  std::string out;
  out.reserve(text.size() * 2);
  while (!text.empty()) {
    const Character c = read_utf16(text);
    if (c.code < 0x80) {
      out += static_cast<char>(c.code);
    } else {
      append(out, c.code);
    }
    text.remove_prefix(c.length);
  }
  return out;
}

}  // namespace

Text utf16_to_gbk(std::u16string_view text) {
  return from_utf16(text, append_gbk);
}

Bytes utf16_to_utf8(std::u16string_view text) {
  return from_utf16(text, append_utf8);
}

std::u16string utf8_to_utf16(View bytes) {
  std::u16string out;
  out.reserve(bytes.size());
  while (!bytes.empty()) {
    const Character c = byte(bytes[0]) < 0x80 ? Character{byte(bytes[0]), 1, true} : read_utf8(bytes);
    if (c.valid && c.code >= 0x10000) {
      out += static_cast<char16_t>(0xD7C0 + (c.code >> 10));
      out += static_cast<char16_t>(0xDC00 | (c.code & 0x3FF));
    } else {
      out += static_cast<char16_t>(c.valid ? c.code : Character{}.code);
    }
    bytes.remove_prefix(c.length);
  }
  return out;
}

// A GBK text often looks like two-byte characters of UTF-8, but hardly ever like longer ones. So longer ones
// count more.
bool is_utf8(View bytes) {
  std::size_t broken = 0, pairs = 0, longer = 0;
  while (true) {
    bytes.remove_prefix(ascii_length(bytes));
    if (bytes.empty()) return broken == 0 || longer + pairs / 8 > broken;
    const Character c = read_utf8(bytes);
    ++(!c.valid ? broken : c.length == 2 ? pairs : longer);
    bytes.remove_prefix(c.length);
  }
}

std::optional<Text> decode_charset(View bytes, View charset) {
  const auto is_name = [](char c) { return std::isalnum(byte(c)) || c == '-' || c == '_'; };
  if (charset.empty() || !std::all_of(charset.begin(), charset.end(), is_name)) return std::nullopt;
  const std::optional<Bytes> utf8 = converted(bytes, std::string(charset).c_str(), "UTF-8");
  return utf8 ? std::optional(utf8_to_gbk(*utf8)) : std::nullopt;
}

Bytes gb18030_to_utf8(View bytes) {
  return converted(bytes, gb18030, "UTF-8").value();
}

Bytes utf8_to_gb18030(View bytes) {
  return converted(bytes, "UTF-8", gb18030).value();
}

// A short word in GBK may pass for UTF-8, but not for Chinese characters in UTF-8, which have three bytes.
Text edited_file_to_text(View bytes) {
  constexpr View byte_order_mark = "\xEF\xBB\xBF";
  if (bytes.starts_with(byte_order_mark)) bytes.remove_prefix(byte_order_mark.size());
  Text text;
  while (!bytes.empty()) {
    const View line = bytes.substr(0, std::min(bytes.find('\n'), bytes.size() - 1) + 1);
    const bool three_bytes = std::any_of(line.begin(), line.end(), [](char c) { return byte(c) >= 0xE0; });
    text += three_bytes && is_utf8(line) ? utf8_to_gbk(line) : Text(line);
    bytes.remove_prefix(line.size());
  }
  return text;
}
