#pragma once
// The only ways between the program's texts and paths and those of Qt.
#include <QFile>
#include <QString>

#include "platform/files.h"

inline QString to_qstring(View text) {
  return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}
inline Text from_qstring(const QString& text) {
  return clean_text(text.toStdString());
}

// Paths go past the program's texts, because clean_text changes some characters.
inline QString path_to_qstring(const Path& path) {
  return QFile::decodeName(path.c_str());
}
inline Path path_from_qstring(const QString& path) {
  return Path(QFile::encodeName(path).toStdString());
}
