#pragma once
// The program's texts are GBK bytes. These are the only ways between them and other encodings.
#include <optional>
#include <string>
#include <string_view>

using Text = std::string;       // GBK bytes (code page 936)
using View = std::string_view;  // a part of a Text
using Bytes = std::string;      // a body as it came, in whatever encoding

Bytes gbk_to_utf8(View text);
Text utf8_to_gbk(View bytes);  // characters outside GBK become "?"
std::u16string gbk_to_utf16(View text);
Text utf16_to_gbk(std::u16string_view text);
Bytes utf16_to_utf8(std::u16string_view text);  // this and the next one lose no character
std::u16string utf8_to_utf16(View bytes);
// GB18030 is GBK with further characters of four bytes, which files and pages may have. No character is lost.
Bytes gb18030_to_utf8(View bytes);
Bytes utf8_to_gb18030(View bytes);
bool is_utf8(View bytes);  // a few broken characters are allowed
// A GBK file that the user may have edited: most editors write new lines, or all of them, in UTF-8.
Text edited_file_to_text(View bytes);
// The text of bytes in any encoding that the C library knows; nullopt: it doesn't know this name.
std::optional<Text> decode_charset(View bytes, View charset);
