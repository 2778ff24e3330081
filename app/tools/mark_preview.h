#pragma once
// A sample picture, at half its size, with the marks that a batch would draw on it. The user moves the marks
// with the mouse or the arrow keys.
#include <QWidget>

#include "toolkit/picture_marks.h"

// Lies over a mark, as large as the mark, and moves it.
class MarkHandle : public QWidget {
  Q_OBJECT
 public:
  // The arrow keys leave at least as much of the mark as `least_seen` in the picture.
  MarkHandle(QWidget* preview, const QString& name, const QString& description, QSize least_seen);
  void show_mark(Mark, const WatermarkPlace&);
  void draw(QImage& preview, const QTransform& to_image) const;

 signals:
  void moved(const WatermarkPlace&);

 protected:
  void keyPressEvent(QKeyEvent*) override;
  void mousePressEvent(QMouseEvent*) override;
  void mouseMoveEvent(QMouseEvent*) override;
  void mouseReleaseEvent(QMouseEvent*) override;
  void paintEvent(QPaintEvent*) override;

 private:
  void move_in_sight(QPoint corner, QSize least_seen);
  WatermarkPlace new_place() const;

  const QSize least_seen_;
  Mark mark_;
  WatermarkPlace place_;  // What the settings say of the mark.
  QPoint shown_at_;       // Where the mark stood before it was moved.
  QPoint grip_;           // Where the mouse took hold of the mark.
};

class MarkPreview : public QWidget {
  Q_OBJECT
 public:
  explicit MarkPreview(QWidget* parent);
  void show_picture_mark(const WatermarkSettings&);
  void show_text_mark(const WatermarkSettings&);

 signals:
  void picture_mark_moved(const WatermarkPlace&);
  void text_mark_moved(const WatermarkPlace&);

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  MarkHandle* text_;
  MarkHandle* picture_;  // Lies above the text, as on the pictures.
};
