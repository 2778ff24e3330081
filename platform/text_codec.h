#pragma once
// The program's texts are UTF-8. These are the ways between them and what other programs write and read.
#include <optional>
#include <string>
#include <string_view>

using Text = std::string;       // valid UTF-8
using View = std::string_view;  // a part of a Text
using Bytes = std::string;      // a body or file as it came, in whatever encoding

// Every text that comes in passes here. Broken characters become "?", and the signs of money and the blank
// that GBK lacks become those that it has, as in all names that earlier versions gave.
Text clean_text(View utf8);
bool is_utf8(View bytes);  // a few broken characters are allowed
// From one charset to another, by the names that the C library knows; nullopt: it doesn't know them. Broken
// characters become "?".
std::optional<Bytes> converted(View bytes, View from_charset, View to_charset);

// The program's files are GB18030: that is GBK, with four bytes for each character that GBK lacks.
Bytes file_bytes(View text);
Text text_from_file(View bytes);
// Most editors write new lines, or all of them, in UTF-8.
Text text_from_edited_file(View bytes);
// The text of a file that begins with the mark of UTF-16, which Windows' programs call "Unicode"; nullopt: it
// has none.
std::optional<Text> text_from_utf16(View bytes);

// For programs and sites that read nothing but GBK.
bool fits_gbk(View text);
Bytes gbk_bytes(View text);    // what GBK lacks becomes "?"
Bytes gbk_or_utf8(View text);  // UTF-8 where GBK lacks a character
// GB18030 has two bytes for "€" and some more that GBK lacks. The functions above take them for GBK's, but a
// strict reader refuses the whole file for one of them.
bool is_in_gbk(View character);
// As many bytes as GBK would need: names and reviews are measured by it. What GBK lacks counts 2, or 4 where
// UTF-8 needs four bytes.
std::size_t gbk_length(View text);

// "a" for "A". Letters that ASCII lacks stay as they are.
constexpr char small_letter(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}
