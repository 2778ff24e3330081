#pragma once
// The white canvas with the stacked pictures on it. Only those near the visible part are in memory; they are
// read beside the window. Lies in a scroll area, and is moved there with the mouse.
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
  QHash<QString, QImage> images_;  // a null one is being read, or can't be
  QPoint grip_;
  QThreadPool readers_;  // ends first
};
