#pragma once
// How large a window may be, so that its frame fits on the screen, too.
#include <QScreen>
#include <QWidget>

inline QSize room_for(const QWidget& window) {
  constexpr int frame = 10, title = 40;
  return window.screen()->availableSize() - QSize(frame, title);
}
