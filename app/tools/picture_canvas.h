#pragma once
// The white canvas with the stacked pictures on it. Only pictures near the visible part are in memory; other
// threads read them. The canvas lies in a scroll area, and is moved there with the mouse.
#include <QHash>
#include <QThreadPool>
#include <QWidget>

#include "toolkit/stitching.h"

class PictureCanvas : public QWidget {
 public:
  PictureCanvas();
  ~PictureCanvas() override;
  void show_pictures(std::vector<StackedPicture>, QSize canvas);
  void read_again();

 protected:
  void paintEvent(QPaintEvent*) override;
  void mousePressEvent(QMouseEvent*) override;
  void mouseMoveEvent(QMouseEvent*) override;

 private:
  void read(const StackedPicture&, const QString& key);
  void let_go_of_distant_pictures();

  std::vector<StackedPicture> pictures_;
  std::vector<QRect> places_;
  QHash<QString, QImage> images_;  // A picture without an image is still being read, or can't be read.
  QPoint grip_;
  QThreadPool readers_;  // The last member, so that the readers end before the things that they use.
};
