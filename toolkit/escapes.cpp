#include "toolkit/escapes.h"

#include <charconv>

#include "platform/gui/text.h"

std::optional<unsigned> hex_number(View text, std::size_t digits) {
  unsigned value = 0;
  const char* end = text.data() + digits;
  if (text.size() < digits || std::from_chars(text.data(), end, value, 16).ptr != end) return std::nullopt;
  return value;
}

std::size_t EscapeReader::read(View text) {
  constexpr View letters = "nrtbfv", meant = "\n\r\t\b\f\v";
  if (text[0] != '\\' || text.size() == 1) {
    add(text.substr(0, 1));
    return 1;
  }
  const std::size_t digits = text[1] == 'u' ? 4 : text[1] == 'x' ? 2 : 0;
  if (const auto code = digits ? hex_number(text.substr(2), digits) : std::nullopt) {
    add_unit(static_cast<char16_t>(*code));
    return 2 + digits;
  }
  const std::size_t letter = letters.find(text[1]);
  add(letter == View::npos ? text.substr(1, 1) : meant.substr(letter, 1));
  return 2;
}

void EscapeReader::add(View plain) {
  if (!units_.empty()) {
    text_ += from_qstring(QString::fromStdU16String(units_));
    units_.clear();
  }
  text_ += plain;
}

Text EscapeReader::take() {
  add({});
  return std::move(text_);
}
