#include "app/common/manners.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QSlider>
#include <QSpinBox>
#include <QStyleHints>
#include <QValidator>

namespace {
// Enter presses the button that has the focus. Boxes have no use for it, so from there it goes on to the
// window, whose default button is pressed. On a row of a list it means the row, and not that button.
bool take_enter(QObject* object, QKeyEvent& event) {
  if (event.key() != Qt::Key_Return && event.key() != Qt::Key_Enter) return false;
  if (const auto* dialog = qobject_cast<QDialog*>(object))
    return qobject_cast<QAbstractItemView*>(dialog->focusWidget());
  auto* button = qobject_cast<QAbstractButton*>(object);
  if (!button && !qobject_cast<QComboBox*>(object)) return false;
  const bool presses = button && !button->isCheckable();
  event.setAccepted(presses);
  if (presses && !event.isAutoRepeat()) button->click();
  return true;
}

bool turns_with_wheel(const QObject* object) {
  return qobject_cast<const QAbstractSpinBox*>(object) || qobject_cast<const QComboBox*>(object) ||
         qobject_cast<const QSlider*>(object);
}

// A number that is too large becomes the largest one. A box of Qt's drops its last digit, and 150 becomes 15.
class Limits : public QValidator {
 public:
  Limits(const QSpinBox& box, QLineEdit& line) : QValidator(&line), box_(box), rules_(*line.validator()) {}
  State validate(QString& text, int& place) const override {
    const State state = rules_.validate(text, place);
    const double number = QString(text).remove(box_.prefix()).remove(box_.suffix()).toDouble();
    if (state != Invalid || number <= box_.maximum()) return state;
    text = box_.prefix() + QString::number(box_.maximum()) + box_.suffix();
    return Acceptable;
  }

 private:
  const QSpinBox& box_;
  const QValidator& rules_;
};

// What lies at a place of the screen, and the words on it if it is a push button.
struct Target {
  QPointer<QWidget> control{};
  QString words{};
  bool operator==(const Target&) const = default;
};

Target target_at(const QPoint& place) {
  QWidget* control = QApplication::widgetAt(place);
  const auto* button = qobject_cast<const QPushButton*>(control);
  return {control, button && !button->isCheckable() ? button->text() : QString()};
}

// Whoever clicks twice at one place, or more often, means what he saw there at first. Later clicks do nothing
// to what the first one has brought: another window, 停止 in place of 立即下载, or a menu, which they would
// close.
class Clicks {
 public:
  bool goes_astray(const QMouseEvent& event) {
    if (event.type() == QEvent::MouseButtonRelease) return std::exchange(astray_, false);
    const QStyleHints& hints = *QGuiApplication::styleHints();
    const QPoint place = event.globalPosition().toPoint(), way = place - place_;
    const quint64 pause = event.timestamp() - std::exchange(time_, event.timestamp());
    const bool is_second = event.button() == button_ &&
                           pause < static_cast<quint64>(hints.mouseDoubleClickInterval()) &&
                           std::max(std::abs(way.x()), std::abs(way.y())) <= hints.mouseDoubleClickDistance();
    const bool has_menu = QApplication::activePopupWidget();
    astray_ = is_second && (target_at(place_) != target_ || (has_menu && !had_menu_));
    if (astray_) return true;
    place_ = place, button_ = event.button(), target_ = target_at(place), had_menu_ = has_menu;
    return false;
  }

 private:
  QPoint place_;
  quint64 time_ = 0;
  Qt::MouseButton button_ = Qt::NoButton;
  Target target_;
  bool had_menu_ = false, astray_ = false;
};

void prepare(QObject* control) {
  // Labels show texts that come from web pages, where markup could load any file. So they show it as plain
  // text.
  auto* label = qobject_cast<QLabel*>(control);
  if (label && label->textFormat() == Qt::AutoText) label->setTextFormat(Qt::PlainText);
  // Else the wheel itself would give it the focus.
  if (turns_with_wheel(control)) static_cast<QWidget*>(control)->setFocusPolicy(Qt::StrongFocus);
  if (const auto* box = qobject_cast<QSpinBox*>(control)) {
    auto* line = box->findChild<QLineEdit*>();
    line->setValidator(new Limits(*box, *line));
  }
}

// Makes a window as large as its content, or as its form says if that is more. The main window stays as the
// user left it.
void fit(QWidget& window) {
  const bool is_window = window.windowType() == Qt::Window || window.windowType() == Qt::Dialog;
  if (!is_window || window.isMaximized()) return;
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
    switch (event->type()) {
      case QEvent::KeyPress:
        return take_enter(object, static_cast<QKeyEvent&>(*event));
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonDblClick:
      case QEvent::MouseButtonRelease:  // A window gets them before its parts do.
        if (object->isWindowType()) return clicks_.goes_astray(static_cast<const QMouseEvent&>(*event));
        for (const QObject* control : {object, object->parent()})  // A number's text is a part of its box.
          if (turns_with_wheel(control)) clicked_ = control;
        return false;
      case QEvent::Wheel:  // It turns numbers, choices and sliders only after a click into them.
        if (!turns_with_wheel(object)) return false;
        if (object == clicked_ && static_cast<const QWidget*>(object)->hasFocus()) return false;
        event->ignore();
        return true;
      case QEvent::Polish:
        prepare(object);
        return false;
      case QEvent::Show:
        if (auto* widget = qobject_cast<QWidget*>(object); widget && !event->spontaneous()) fit(*widget);
        return false;
      default:
        return false;
    }
  }

  Clicks clicks_;
  const QObject* clicked_ = nullptr;
};
}  // namespace

void teach_manners() {
  qApp->installEventFilter(new Manners(qApp));
}
