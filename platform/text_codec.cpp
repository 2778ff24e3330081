#include "platform/text_codec.h"

#include <iconv.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <numeric>

namespace {

constexpr View gb18030 = "GB18030", utf8 = "UTF-8";

unsigned char byte(char c) {
  return static_cast<unsigned char>(c);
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

// What a character becomes that earlier versions could not keep; "": it stays.
View replacement(char32_t code) {
  switch (code) {
    case U'\u00A0':  // a blank that breaks no line
      return " ";
    case U'\u00A2':
      return "￠";
    case U'\u00A3':
      return "￡";
    case U'\u00A5':
      return "￥";
    case U'\uFFFD':
      return "?";
    default:
      return {};
  }
}

bool is_ascii(View text) {
  return ascii_length(text) == text.size();
}

// How many bytes GBK would need for the character that begins with this byte; 0: none begins here.
std::size_t width(char c) {
  return byte(c) < 0x80 ? 1 : byte(c) < 0xC0 ? 0 : byte(c) < 0xF0 ? 2 : 4;
}

}  // namespace

Text clean_text(View bytes) {
  Text text;
  text.reserve(bytes.size());
  while (!bytes.empty()) {
    const std::size_t plain = ascii_length(bytes);
    text += bytes.substr(0, plain);
    bytes.remove_prefix(plain);
    if (bytes.empty()) break;
    const Character c = read_utf8(bytes);
    const View other = replacement(c.code);
    text += other.empty() ? bytes.substr(0, c.length) : other;
    bytes.remove_prefix(c.length);
  }
  return text;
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

std::optional<Bytes> converted(View bytes, View from_charset, View to_charset) {
  const auto is_name = [](char c) { return std::isalnum(byte(c)) || c == '-' || c == '_'; };
  if (from_charset.empty() || !std::ranges::all_of(from_charset, is_name)) return std::nullopt;
  iconv_t codec = iconv_open(Text(to_charset).c_str(), Text(from_charset).c_str());
  if (codec == iconv_t(-1)) return std::nullopt;
  Bytes result;
  std::array<char, 0x4000> part;
  char* from = const_cast<char*>(bytes.data());  // iconv never writes into its input
  std::size_t left = bytes.size();
  const std::size_t unit = from_charset.starts_with("UTF-16") ? 2 : 1;
  while (left > 0) {
    char* to = part.data();
    std::size_t room = part.size();
    const bool stuck = iconv(codec, &from, &left, &to, &room) == std::size_t(-1) && errno != E2BIG;
    result.append(part.data(), part.size() - room);
    if (!stuck) continue;
    const bool windows_euro = from_charset == gb18030 && byte(*from) == 0x80;
    result += windows_euro ? "€" : "?";
    const std::size_t broken = std::min(unit, left);
    from += broken, left -= broken;
  }
  iconv_close(codec);
  return result;
}

Bytes file_bytes(View text) {
  return is_ascii(text) ? Bytes(text) : converted(text, utf8, gb18030).value();
}

Text text_from_file(View bytes) {
  return is_ascii(bytes) ? Text(bytes) : clean_text(converted(bytes, gb18030, utf8).value());
}

std::optional<Text> text_from_utf16(View bytes) {
  if (!bytes.starts_with("\xFF\xFE") && !bytes.starts_with("\xFE\xFF")) return std::nullopt;
  return clean_text(converted(bytes, "UTF-16", utf8).value());
}

// A short word in GBK may pass for UTF-8, but not for Chinese characters in UTF-8, which have three bytes.
Text text_from_edited_file(View bytes) {
  constexpr View byte_order_mark = "\xEF\xBB\xBF";
  if (bytes.starts_with(byte_order_mark)) bytes.remove_prefix(byte_order_mark.size());
  if (std::optional<Text> wide = text_from_utf16(bytes)) return *std::move(wide);
  Text text;
  while (!bytes.empty()) {
    const View line = bytes.substr(0, std::min(bytes.find('\n'), bytes.size() - 1) + 1);
    const bool three_bytes = std::any_of(line.begin(), line.end(), [](char c) { return byte(c) >= 0xE0; });
    text += three_bytes && is_utf8(line) ? clean_text(line) : text_from_file(line);
    bytes.remove_prefix(line.size());
  }
  return text;
}

Bytes gbk_bytes(View text) {
  const Bytes all = file_bytes(text);
  Bytes gbk;
  gbk.reserve(all.size());
  for (View rest = all; !rest.empty();) {
    const bool pair = byte(rest[0]) >= 0x80, four = pair && std::isdigit(byte(rest[1]));
    gbk += four ? "?" : rest.substr(0, pair ? 2 : 1);
    rest.remove_prefix(four ? 4 : pair ? 2 : 1);
  }
  return gbk;
}

bool fits_gbk(View text) {
  return is_ascii(text) || gbk_bytes(text).size() == file_bytes(text).size();
}

Bytes gbk_or_utf8(View text) {
  return fits_gbk(text) ? file_bytes(text) : Bytes(text);
}

bool is_in_gbk(View character) {
  // The C library writes "€" as the single byte that Windows has for it.
  return is_ascii(character) || byte(converted(character, utf8, "GBK").value()[0]) > 0x80;
}

std::size_t gbk_length(View text) {
  return std::accumulate(text.begin(), text.end(), std::size_t(0),
                         [](std::size_t length, char c) { return length + width(c); });
}
