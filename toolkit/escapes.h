#pragma once
// Backslash escapes, as JSON and scripts write them.
#include <optional>

#include "toolkit/text.h"

constexpr View decimal_digits = "0123456789", hex_digits = "0123456789abcdefABCDEF";

std::optional<unsigned> hex_number(View text, std::size_t digits);  // exactly so many, at the start

class EscapeReader {
 public:
  std::size_t read(View text);  // takes the character or escape in front; how many bytes that were
  void add_unit(char16_t unit) { units_ += unit; }
  Text take();

 private:
  void add(View plain);
  Text text_;
  std::u16string units_;  // kept back, so that the halves of a character meet
};
