#include "toolkit/digest.h"

#include <QCryptographicHash>

namespace {

Text digest(View bytes, QCryptographicHash::Algorithm algorithm) {
  const auto data = QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
  return QCryptographicHash::hash(data, algorithm).toHex().toStdString();
}

}  // namespace

Text md5(View bytes) {
  return digest(bytes, QCryptographicHash::Md5);
}

Text sha256(View bytes) {
  return digest(bytes, QCryptographicHash::Sha256);
}
