#pragma once
// What a watermark looks like, and where it stands on a picture.
#include <QImage>
#include <QTransform>
#include <functional>

#include "toolkit/watermark_settings.h"

// Placed for the picture as large as it is now; the transform leads to the size that it ends with.
using Mark = std::function<void(QImage&, const QTransform&)>;

Mark text_mark(const WatermarkSettings&, View middle, QSize picture);
Mark picture_mark(const WatermarkSettings&, QSize picture);
