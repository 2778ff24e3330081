#pragma once
// A sample picture with the marks that a batch would draw on it. The user moves the marks with the mouse or
// the arrow keys.
#include <QWidget>

#include "toolkit/picture_marks.h"

// Lies over a mark, as large as the mark, and moves it.
class MarkHandle : public QWidget {
  Q_OBJECT
 public:
  MarkHandle(QWidget* preview, const QString& name, const QString& description);
  void show_mark(Mark);
  void draw(QImage& preview, const QTransform& to_image) const;

 signals:
  void moved(QPoint corner);

 protected:
  void keyPressEvent(QKeyEvent*) override;
  void mousePressEvent(QMouseEvent*) override;
  void mouseMoveEvent(QMouseEvent*) override;
  void mouseReleaseEvent(QMouseEvent*) override;
  void paintEvent(QPaintEvent*) override;

 private:
  void move_in_sight(QPoint corner);

  Mark mark_;
  QPoint grip_;  // Where the mouse took hold of the mark.
};

class MarkPreview : public QWidget {
  Q_OBJECT
 public:
  explicit MarkPreview(QWidget* parent);
  void show_picture_mark(const WatermarkSettings&);
  void show_text_mark(const WatermarkSettings&);

 signals:
  void picture_mark_moved(QPoint corner);
  void text_mark_moved(QPoint corner);

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  MarkHandle* text_;
  MarkHandle* picture_;  // Lies above the text, as on the pictures.
};
