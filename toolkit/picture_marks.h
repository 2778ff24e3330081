#pragma once
// What a watermark looks like, and where it stands on a picture.
#include <QImage>
#include <QTransform>
#include <functional>

#include "toolkit/watermark_settings.h"

constexpr int preview_size = 400;  // the user places marks on a picture of this width and height

// For a picture as large as it is now; the transform leads to the size that it ends with.
struct Mark {
  QRectF place{};
  std::function<void(QImage&, const QTransform&)> draw{};  // empty: there is nothing to draw
};

Mark text_mark(const WatermarkSettings&, View middle, QSize picture);
Mark picture_mark(const WatermarkSettings&, QSize picture);
// The offset in the settings by which a mark of this width stands there on the preview.
int picture_mark_offset(int left, int width);
