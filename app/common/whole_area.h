#pragma once
// A scroll area that asks for room for all it holds, so that it scrolls only where the screen is too small.
#include <QEvent>
#include <QScrollArea>
#include <QScrollBar>
#include <functional>

class WholeArea : public QScrollArea {
 public:
  using QScrollArea::QScrollArea;
  QSize sizeHint() const override {
    return widget()->sizeHint() + QSize(verticalScrollBar()->sizeHint().width(), 0);
  }

  std::function<void()> when_resized = [] {};

 protected:
  bool eventFilter(QObject* object, QEvent* event) override {
    if (object == widget() && event->type() == QEvent::LayoutRequest) updateGeometry();
    return QScrollArea::eventFilter(object, event);
  }
  void resizeEvent(QResizeEvent* event) override {
    QScrollArea::resizeEvent(event);
    when_resized();
  }
};
