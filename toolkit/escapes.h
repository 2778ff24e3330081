#pragma once
// Backslash escapes, as JSON and scripts write them.
#include <optional>

#include "toolkit/text.h"

constexpr View decimal_digits = "0123456789", hex_digits = "0123456789abcdefABCDEF";

// The number in the first `digits` hexadecimal digits of the text; nullopt: it begins with fewer.
std::optional<unsigned> hex_number(View text, std::size_t digits);

class EscapeReader {
 public:
  // Reads the byte or escape at the beginning of the text. Returns how many bytes it has there.
  std::size_t read(View text);
  void add_unit(char16_t unit) { units_ += unit; }
  Text take();

 private:
  void add(View plain);
  Text text_;
  std::u16string units_;  // UTF-16 units wait here until both halves of a character are read
};
