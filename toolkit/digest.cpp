#include "toolkit/digest.h"

#include <QCryptographicHash>
#include <QFile>

namespace {

Text digest(View bytes, QCryptographicHash::Algorithm algorithm) {
  const auto data = QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
  return QCryptographicHash::hash(data, algorithm).toHex().toStdString();
}

}  // namespace

Text md5(View bytes) {
  return digest(bytes, QCryptographicHash::Md5);
}

Text md5_of_text(View text) {
  return md5(file_bytes(text));
}

// The file is read piece by piece, because films may be larger than the memory.
Text md5_of_file(const Path& place) {
  QFile file(place);
  QCryptographicHash hash(QCryptographicHash::Md5);
  const bool read = !place.empty() && file.open(QIODevice::ReadOnly) && hash.addData(&file);
  return read ? hash.result().toHex().toStdString() : Text{};
}

Text sha256(View bytes) {
  return digest(bytes, QCryptographicHash::Sha256);
}
