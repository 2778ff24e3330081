#pragma once
#include "platform/text_codec.h"

// The text without the blanks and tabs around it.
inline View trimmed(View text) {
  constexpr View blanks = " \t";
  const auto begin = text.find_first_not_of(blanks);
  if (begin == View::npos) return {};
  return text.substr(begin, text.find_last_not_of(blanks) - begin + 1);
}
