#pragma once
// Qt reads and writes JPEG pictures too, but spoils fine coloured lines when writing and blurs when reducing.
#include <QImage>

#include "platform/text_codec.h"

// As stored, not turned upright. Decoded at a fraction that still is twice as large as wanted, where there is
// one: it saves most of the time, and a last step of scaling keeps the picture sharp. Null when it failed.
QImage read_jpeg(View file, QSize wanted);
Bytes write_jpeg(const QImage&, int quality);  // empty when it failed
