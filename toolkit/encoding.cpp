#include "toolkit/encoding.h"

#include <unicode/utf8.h>

#include <QTextDocumentFragment>
#include <algorithm>
#include <cstdint>
#include <map>

#include "platform/gui/text.h"
#include "toolkit/escapes.h"

namespace {

constexpr std::size_t npos = View::npos;
constexpr View letters_and_digits = "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";

unsigned char byte(char c) {
  return static_cast<unsigned char>(c);
}

// The name behind "charset=", quoted or not.
Text charset_name(View declaration) {
  const std::size_t at = find(declaration, "charset=", 0, Case::any);
  if (at == npos) return {};
  declaration.remove_prefix(at + 8);
  if (declaration.starts_with('"') || declaration.starts_with('\'')) declaration.remove_prefix(1);
  return Text(declaration.substr(0, declaration.find_first_of("\"' ;/>\r\n")));
}

Text decode(View body, View charset) {
  if (find(charset, "gb", 0, Case::any) == npos)
    if (const std::optional<Bytes> utf8 = converted(body, charset, "UTF-8")) return clean_text(*utf8);
  return text_from_file(body);
}

void append_percent(Text& out, char c) {
  constexpr View digits = "0123456789ABCDEF";
  out += '%';
  out += digits[byte(c) >> 4];
  out += digits[byte(c) & 0xF];
}

// The text without tags, tabs and the line breaks of Windows. Several blanks in a row become one.
Text without_tags(View html) {
  const std::size_t last_end = html.rfind('>');
  Text result;
  for (std::size_t at = 0; at < html.size(); ++at) {
    const char c = html[at];
    if (c == '<' && last_end != npos && at < last_end) {
      at = html.find('>', at);
    } else if (html.substr(at).starts_with("\r\n")) {
      ++at;
    } else if (c != '>' && c != '\t' && !(c == ' ' && result.ends_with(' '))) {
      result += c;
    }
  }
  return result;
}

// The sign that HTML calls by a name, as in "&eacute;". An unknown name stays as it is.
Text named_sign(View entity) {
  const QString text = QString::fromUtf8("x%1x").arg(to_qstring(entity));  // a blank at an end would be lost
  return from_qstring(QTextDocumentFragment::fromHtml(text).toPlainText().mid(1).chopped(1));
}

}  // namespace

Text page_bytes_to_text(View body, View charset) {
  constexpr View mark = "\xEF\xBB\xBF";
  if (body.starts_with(mark)) return clean_text(body.substr(mark.size()));
  if (std::optional<Text> wide = text_from_utf16(body)) return *std::move(wide);
  const Text declared = charset.find('/') == npos ? Text(charset) : charset_name(charset);
  if (!declared.empty()) return decode(body, declared);
  if (is_utf8(body)) return clean_text(body);
  return decode(body, charset_name(body.substr(0, 2048)));
}

Text script_unescape(View text) {
  EscapeReader out;
  while (!text.empty()) {
    // A string that was escaped twice has two backslashes before its codes.
    if (text.starts_with("\\\\u") && hex_number(text.substr(3), 4)) text.remove_prefix(1);
    if (const auto wide = text.starts_with("%u") ? hex_number(text.substr(2), 4) : std::nullopt) {
      out.add_unit(static_cast<char16_t>(*wide));
      text.remove_prefix(6);
    } else if (const auto narrow = text[0] == '%' ? hex_number(text.substr(1), 2) : std::nullopt) {
      out.add_unit(static_cast<char16_t>(*narrow));
      text.remove_prefix(3);
    } else {
      text.remove_prefix(out.read(text));
    }
  }
  return out.take();
}

Text numeric_entity(View character) {
  std::int32_t at = 0;
  UChar32 code = 0;
  U8_NEXT(character.data(), at, static_cast<std::int32_t>(character.size()), code);
  return "&#" + std::to_string(code) + ";";
}

Text decode_numeric_entities(View text) {
  Text result;
  std::size_t done = 0;
  for (std::size_t at; (at = find(text, "&#", done)) != npos;) {
    result += text.substr(done, at - done);
    done = at + 2;
    const bool hex = text.substr(done).starts_with('x') || text.substr(done).starts_with('X');
    const View digits = text.substr(done + hex, 8);
    const std::size_t length =
        std::min(digits.size(), digits.find_first_not_of(hex ? hex_digits : decimal_digits));
    if (length == 0) {
      result += "&#";
      continue;
    }
    const unsigned long code = std::stoul(Text(digits.substr(0, length)), nullptr, hex ? 16 : 10);
    const char32_t character = code > 0x10FFFF ? U'?' : static_cast<char32_t>(code);
    result += from_qstring(QString::fromUcs4(&character, 1));
    done += hex + length;
    if (text.substr(done).starts_with(';')) ++done;
  }
  return result += text.substr(done);
}

Text decode_entities(View text) {
  const Text plain = decode_numeric_entities(text);
  std::map<View, Text> signs;  // JSON inside a page may name the same one thousands of times.
  Text result;
  std::size_t done = 0;
  for (std::size_t at; (at = plain.find('&', done)) != npos;) {
    result += plain.substr(done, at - done);
    done = std::min(plain.find_first_not_of(letters_and_digits, at + 1), plain.size());
    const bool is_name = plain.substr(done, 1) == ";";
    const View entity = View(plain).substr(at, (done += is_name) - at);
    const auto [sign, is_new] = signs.try_emplace(entity, entity);
    if (is_name && is_new) sign->second = named_sign(entity);
    result += sign->second;
  }
  return result += plain.substr(done);
}

Text strip_html_to_text(View html) {
  Text result;
  for (const Text& line : lines(replace(without_tags(html), "&nbsp;", " ", Case::any))) {
    const Text words = trim(line);
    if (!result.empty() && !words.empty()) result += '\n';
    result += words;
  }
  return result;
}

Text url_encode(View text) {
  Text result;
  for (char c : text) {
    if (letters_and_digits.find(c) != npos || View(".-_").find(c) != npos) {
      result += c;
    } else {
      append_percent(result, c);
    }
  }
  return result;
}

Text percent_encode(View text) {
  Text result;
  for (char c : text) append_percent(result, c);
  return result;
}

Text url_decode(View text) {
  return page_bytes_to_text(percent_decode(text));
}

Bytes percent_decode(View text) {
  Bytes result;
  while (!text.empty()) {
    const auto code = text[0] == '%' ? hex_number(text.substr(1), 2) : std::nullopt;
    result += code ? static_cast<char>(*code) : text[0];
    text.remove_prefix(code ? 3 : 1);
  }
  return result;
}
