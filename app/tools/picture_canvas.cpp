/*
 * Paints the stacked pictures that touch the area being repainted, and has a thread pool read
 * those whose images aren't in memory. A finished reader queues its image to the canvas's own
 * thread, which stores it, drops the images far from the view and repaints. So only that thread
 * touches images_, and no lock is needed.
 */
#include "app/tools/picture_canvas.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollArea>
#include <QScrollBar>
#include <QSet>

#include "platform/gui/text.h"
#include "toolkit/long_picture.h"

namespace {
// The size is part of the key, so a picture is read anew when it is resized.
QString key_of(const StackedPicture& picture) {
  return QStringLiteral("%1×%2 %3")
      .arg(picture.size.width())
      .arg(picture.size.height())
      .arg(path_to_qstring(picture.file));
}
}  // namespace

PictureCanvas::PictureCanvas() {
  setCursor(Qt::OpenHandCursor);
}

PictureCanvas::~PictureCanvas() {
  // Drops the readers that haven't begun; the pool's destructor waits for the others.
  readers_.clear();
}

void PictureCanvas::show_pictures(std::vector<StackedPicture> pictures, QSize canvas) {
  pictures_ = std::move(pictures);
  places_ = places(pictures_);
  resize(canvas);
  update();
}

void PictureCanvas::read_again() {
  images_.clear();
  update();
}

void PictureCanvas::paintEvent(QPaintEvent* event) {
  QPainter painter(this);
  painter.fillRect(event->rect(), Qt::white);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  for (std::size_t i = 0; i < pictures_.size(); ++i) {
    if (!places_[i].intersects(event->rect())) continue;
    const QString key = key_of(pictures_[i]);
    const auto image = images_.constFind(key);
    if (image == images_.constEnd())
      read(pictures_[i], key);
    else if (!image->isNull())
      painter.drawImage(places_[i], *image);
  }
}

void PictureCanvas::read(const StackedPicture& picture, const QString& key) {
  // The empty entry keeps further repaints from starting a second reader for this picture.
  images_.insert(key, {});
  readers_.start([this, picture, key] {
    const auto show = [this, key, image = read_stacked(picture)] {
      images_.insert(key, image);
      let_go_of_distant_pictures();
      update();
    };
    QMetaObject::invokeMethod(this, show, Qt::QueuedConnection);
  });
}

void PictureCanvas::let_go_of_distant_pictures() {
  const QRect seen = visibleRegion().boundingRect();
  // One view height more on each side: a view from 1000 to 1600 keeps pictures between 400 and
  // 2200.
  const QRect near = seen.adjusted(0, -seen.height(), 0, seen.height());
  QSet<QString> kept;
  for (std::size_t i = 0; i < pictures_.size(); ++i)
    if (places_[i].intersects(near)) kept.insert(key_of(pictures_[i]));
  images_.removeIf([&](const auto& image) { return !kept.contains(image.key()); });
}

void PictureCanvas::mousePressEvent(QMouseEvent* event) {
  grip_ = event->globalPosition().toPoint();
}

void PictureCanvas::mouseMoveEvent(QMouseEvent* event) {
  // Global positions, since the canvas itself moves under the mouse.
  const QPoint now = event->globalPosition().toPoint();
  if (!(event->buttons() & Qt::LeftButton)) return;
  const QPoint way = now - std::exchange(grip_, now);
  // A scroll area puts its widget into a viewport, hence two parents up.
  const auto* area = static_cast<QScrollArea*>(parentWidget()->parentWidget());
  area->horizontalScrollBar()->setValue(area->horizontalScrollBar()->value() - way.x());
  area->verticalScrollBar()->setValue(area->verticalScrollBar()->value() - way.y());
}
