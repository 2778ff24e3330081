#pragma once
// The only two ways between the program's texts and Qt's.
#include <QString>

#include "platform/text_codec.h"

inline QString to_qstring(View text) {
  return QString::fromStdU16String(gbk_to_utf16(text));
}
inline Text from_qstring(const QString& text) {
  return utf16_to_gbk(
      {reinterpret_cast<const char16_t*>(text.utf16()), static_cast<std::size_t>(text.size())});
}
