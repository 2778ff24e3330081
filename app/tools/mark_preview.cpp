#include "app/tools/mark_preview.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>

namespace {
// Most shops' pictures are as large as this sample, which is shown at half its size.
constexpr QSize sample(800, 800);
constexpr int reduction = 2;

// Draws a shirt on a table. It has light and dark places, as most pictures of products have, but nothing
// white, which would look like a hole in a mark.
void draw_sample(QPainter& painter) {
  painter.fillRect(QRect(0, 0, 400, 300), QColor(140, 178, 170));
  painter.fillRect(QRect(0, 300, 400, 100), QColor(198, 180, 156));
  QPainterPath shirt(QPointF(150, 70));
  shirt.quadTo(200, 110, 250, 70);
  for (const QPointF point : {QPointF(345, 125), QPointF(315, 190), QPointF(275, 170), QPointF(275, 345),
                              QPointF(125, 345), QPointF(125, 170), QPointF(85, 190), QPointF(55, 125)})
    shirt.lineTo(point);
  shirt.closeSubpath();
  painter.setPen(QPen(QColor(38, 66, 92), 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.setBrush(QColor(70, 112, 146));
  painter.drawPath(shirt);
}
}  // namespace

MarkHandle::MarkHandle(QWidget* preview, const QString& name, const QString& description, QSize least_seen)
    : QWidget(preview), least_seen_(least_seen) {
  setObjectName(name);
  setAccessibleName(description);
  setToolTip(description + QStringLiteral("：用鼠标拖动，或者用方向键移动"));
  setFocusPolicy(Qt::StrongFocus);
  setCursor(Qt::SizeAllCursor);
  setAttribute(Qt::WA_Hover);
}

void MarkHandle::show_mark(Mark mark, const WatermarkPlace& place) {
  mark_ = std::move(mark), place_ = place;
  const QRectF& all = mark_.place;
  constexpr double noise = 0.01;  // Without it, whole numbers would sometimes count as larger ones.
  setGeometry(QRectF(all.topLeft() / reduction, all.size() / reduction)
                  .adjusted(noise, noise, -noise, -noise)
                  .toAlignedRect());
  shown_at_ = pos();
  setVisible(mark_.draw != nullptr);
  parentWidget()->update();
}

void MarkHandle::draw(QImage& preview, const QTransform& to_image) const {
  if (!mark_.draw) return;
  const QPoint way = (pos() - shown_at_) * reduction;
  mark_.draw(preview, QTransform::fromTranslate(way.x(), way.y()) * to_image);
}

void MarkHandle::move_in_sight(QPoint corner, QSize least_seen) {
  const QSize piece = size().boundedTo(least_seen), room = parentWidget()->size() - piece;
  move(std::clamp(corner.x(), piece.width() - width(), room.width()),
       std::clamp(corner.y(), piece.height() - height(), room.height()));
  parentWidget()->update();
}

WatermarkPlace MarkHandle::new_place() const {
  return ::moved(mark_, place_, (pos() - shown_at_) * reduction, sample);
}

void MarkHandle::keyPressEvent(QKeyEvent* event) {
  const int step = event->modifiers() & Qt::ShiftModifier ? 10 : 1;
  QPoint way;
  if (event->key() == Qt::Key_Left) way = {-step, 0};
  if (event->key() == Qt::Key_Right) way = {step, 0};
  if (event->key() == Qt::Key_Up) way = {0, -step};
  if (event->key() == Qt::Key_Down) way = {0, step};
  if (way.isNull()) return QWidget::keyPressEvent(event);
  const QPoint from = pos();
  move_in_sight(from + way, least_seen_);
  if (QPoint::dotProduct(pos() - from, way) < 0) move(from);  // It stands further out, and stays there.
  emit moved(new_place());
}

void MarkHandle::mousePressEvent(QMouseEvent* event) {
  grip_ = event->pos();
}

void MarkHandle::mouseMoveEvent(QMouseEvent* event) {
  if (!(event->buttons() & Qt::LeftButton)) return;
  move_in_sight(mapToParent(event->pos()) - grip_, parentWidget()->size());  // It stops in a corner.
}

void MarkHandle::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  WatermarkPlace place = new_place();
  // One pixel is too little to be seen here, but on the picture a line would be left beside the mark.
  if (place.x == 1 && place_.x != 1) place.x = 0;
  if (place.y == 1 && place_.y != 1) place.y = 0;
  emit moved(place);
}

void MarkHandle::paintEvent(QPaintEvent*) {
  if (!hasFocus() && !underMouse()) return;
  QPainter painter(this);
  painter.setPen(Qt::white);
  painter.drawRect(rect().adjusted(0, 0, -1, -1));
  painter.setPen(QPen(Qt::black, 1, Qt::DashLine));
  painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

MarkPreview::MarkPreview(QWidget* parent)
    : QWidget(parent),
      // A batch moves a whole text into the picture, but leaves a logo where it is. The piece of it that the
      // arrow keys leave in sight is large enough to take hold of it.
      text_(
          new MarkHandle(this, QStringLiteral("透明标签8"), QStringLiteral("文字水印"), sample / reduction)),
      picture_(new MarkHandle(this, QStringLiteral("图片框2"), QStringLiteral("图片水印"), {20, 20})) {
  connect(picture_, &MarkHandle::moved, this, &MarkPreview::picture_mark_moved);
  connect(text_, &MarkHandle::moved, this, &MarkPreview::text_mark_moved);
}

void MarkPreview::show_picture_mark(const WatermarkSettings& settings) {
  picture_->show_mark(settings.picture.on ? picture_mark(settings, sample) : Mark(), settings.picture_place);
}

void MarkPreview::show_text_mark(const WatermarkSettings& settings) {
  const bool by_number = settings.text_middle == WatermarkSettings::Middle::line_number;
  const View middle = by_number ? "X" : "Kolvane文字水印演示";
  text_->show_mark(settings.text.on ? text_mark(settings, middle, sample) : Mark(), settings.text_place);
}

// Draws in the screen's own pixels, so that marks are as sharp as on a large picture.
void MarkPreview::paintEvent(QPaintEvent*) {
  const double scale = devicePixelRatioF();
  QImage image((QSizeF(sample) / reduction * scale).toSize(), QImage::Format_RGB32);
  {
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(scale, scale);
    draw_sample(painter);
  }
  const QTransform to_image = QTransform::fromScale(scale / reduction, scale / reduction);
  for (const MarkHandle* handle : {text_, picture_}) handle->draw(image, to_image);
  QPainter(this).drawImage(rect(), image);
}
