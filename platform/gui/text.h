#pragma once
// The only ways between the program's texts and paths and those of Qt.
#include <QFile>
#include <QString>

#include "platform/files.h"

inline QString to_qstring(View text) {
  return QString::fromStdU16String(gbk_to_utf16(text));
}
inline Text from_qstring(const QString& text) {
  return utf16_to_gbk(
      {reinterpret_cast<const char16_t*>(text.utf16()), static_cast<std::size_t>(text.size())});
}

// Paths go past the program's texts, which would lose letters that GBK lacks.
inline QString path_to_qstring(const Path& path) {
  return QFile::decodeName(path.c_str());
}
inline Path path_from_qstring(const QString& path) {
  return Path(QFile::encodeName(path).toStdString());
}
