#pragma once
// What a watermark looks like, and where it stands on a picture.
#include <QImage>
#include <QTransform>
#include <functional>

#include "toolkit/watermark_settings.h"

// A mark, and its place on a picture in the size that this has now. The picture may be drawn in another size
// in the end; the transform leads there.
struct Mark {
  QRectF place{};
  QSize span{};  // how far a distance of the preview's whole size leads from the left and the top edge
  std::function<void(QImage&, const QTransform&)> draw{};  // empty: there is nothing to draw
};

Mark text_mark(const WatermarkSettings&, View middle, QSize picture);
Mark picture_mark(const WatermarkSettings&, QSize picture);
// The place for the settings of a mark that the user has moved by `way`, in pixels of the picture. It stays
// as it is in a direction in which the mark wasn't moved.
WatermarkPlace moved(const Mark&, WatermarkPlace, QPoint way, QSize picture);
