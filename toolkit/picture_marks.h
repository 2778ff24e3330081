#pragma once
// What a watermark looks like, and where it stands on a picture.
#include <QImage>
#include <QTransform>
#include <functional>

#include "toolkit/watermark_settings.h"

constexpr int preview_size = 400;  // the user places marks on a picture of this width and height

// A mark, and its place on a picture in the size that this has now. The picture may be drawn in another size
// in the end; the transform leads there.
struct Mark {
  QRectF place{};
  std::function<void(QImage&, const QTransform&)> draw{};  // empty: there is nothing to draw
};

Mark text_mark(const WatermarkSettings&, View middle, QSize picture);
Mark picture_mark(const WatermarkSettings&, QSize picture);
// The offset for the settings that puts a mark of this width `left` pixels from the preview's left edge.
int picture_mark_offset(int left, int width);
