#include "toolkit/digest.h"

#include <QCryptographicHash>

Text md5(View bytes) {
  const auto data = QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
  return QCryptographicHash::hash(data, QCryptographicHash::Md5).toHex().toStdString();
}
