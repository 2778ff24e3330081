#pragma once
// A photo of 4000 × 3000 pixels. It is made at the first start and stays in the temporary folder, so that
// other programs can be measured with it, too.
#include <QImage>
#include <cmath>
#include <random>

#include "platform/files.h"

inline QImage made_photo() {
  QImage image(4000, 3000, QImage::Format_RGB32);
  std::minstd_rand noise;
  for (int y = 0; y < image.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
    for (int x = 0; x < image.width(); ++x) {
      const auto wave = [&](double length) {
        return static_cast<int>(120 + 100 * std::sin(x / length) * std::cos(y / length)) + int(noise() % 16);
      };
      line[x] = qRgb(wave(37), wave(90), wave(211));
    }
  }
  return image;
}

inline Path photo() {
  const Path file = std::filesystem::temp_directory_path() / "kolvane-photo.jpg";
  if (!std::filesystem::exists(file)) made_photo().save(QString::fromStdString(file.native()), "jpeg", 90);
  return file;
}
