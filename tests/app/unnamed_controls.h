#pragma once
#include <QAccessible>
#include <QWidget>

// The controls that the keyboard reaches and that a screen reader could not tell apart.
inline std::string unnamed_controls(const QWidget& window) {
  QString unnamed;
  for (QWidget* control : window.findChildren<QWidget*>()) {
    const bool inner = control->objectName().startsWith(u"qt_");
    if (inner || !(control->focusPolicy() & Qt::TabFocus) || !control->isVisibleTo(&window)) continue;
    if (QAccessible::queryAccessibleInterface(control)->text(QAccessible::Name).isEmpty())
      unnamed += control->objectName() + u' ';
  }
  return unnamed.toStdString();
}
