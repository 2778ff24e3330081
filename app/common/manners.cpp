#include "app/common/manners.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QMainWindow>
#include <QRadioButton>
#include <QScreen>

namespace {
bool is_enter(const QEvent* event) {
  if (event->type() != QEvent::KeyPress) return false;
  const int key = static_cast<const QKeyEvent*>(event)->key();
  return key == Qt::Key_Return || key == Qt::Key_Enter;
}

bool has_no_use_for_enter(const QObject* control) {
  return qobject_cast<const QCheckBox*>(control) || qobject_cast<const QRadioButton*>(control) ||
         qobject_cast<const QComboBox*>(control);
}

// Makes a window as large as its content, or as its form says if that is more. The main window stays as the
// user left it.
void fit(QWidget& window) {
  // The window's parts have just got their looks.
  QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
  const QSize own = window.testAttribute(Qt::WA_Resized) ? window.size() : QSize();
  const QSize wanted = qobject_cast<QMainWindow*>(&window) ? own : own.expandedTo(window.sizeHint());
  constexpr int frame = 10, title = 40;  // The window's frame and title must fit on the screen, too.
  window.resize(wanted.boundedTo(window.screen()->availableSize() - QSize(frame, title)));
}

class Manners : public QObject {
 public:
  using QObject::QObject;

 private:
  bool eventFilter(QObject* object, QEvent* event) override {
    if (is_enter(event) && has_no_use_for_enter(object)) {
      event->ignore();  // Then the key goes on to the window.
      return true;
    }
    // Labels show texts that come from web pages, where markup could load any file. So they show it as plain
    // text.
    auto* label = event->type() == QEvent::Polish ? qobject_cast<QLabel*>(object) : nullptr;
    if (label && label->textFormat() == Qt::AutoText) label->setTextFormat(Qt::PlainText);
    auto* widget = event->type() == QEvent::Show ? qobject_cast<QWidget*>(object) : nullptr;
    const bool window = widget && (widget->windowType() == Qt::Window || widget->windowType() == Qt::Dialog);
    if (window && !event->spontaneous() && !widget->isMaximized()) fit(*widget);
    return false;
  }
};
}  // namespace

void teach_manners() {
  qApp->installEventFilter(new Manners(qApp));
}
