#pragma once
// Qt reads and writes JPEG pictures too, but spoils fine coloured lines when writing and blurs when reducing.
#include <QImage>
#include <memory>

#include "platform/text_codec.h"

// The picture as the file stores it, not turned upright. A much larger one is decoded at a fraction of its
// size that is still twice as large as wanted: this saves most of the time, and the caller's last step of
// scaling keeps the picture sharp. Null when it can't be read.
QImage read_jpeg(View file, QSize wanted);
Bytes write_jpeg(const QImage&, int quality);  // empty when it failed

struct JpegLook {
  int quality = 75;
  bool grey = false;
  int smoothing = 0;          // 0 to 100
  bool fine_colour = false;   // a colour of its own for each pixel
  bool optimal_code = false;  // smaller files that take longer
};

// For pictures too large to be held in memory: their lines come in portions, from the top.
class JpegWriter {
 public:
  JpegWriter(QSize, const JpegLook&, const QByteArray& colour_profile = {});
  ~JpegWriter();
  void write(const QImage& lines);  // in the format RGB32
  Bytes finish();                   // empty when a step failed

 private:
  struct Data;
  std::unique_ptr<Data> data_;
};
