/*
 * Checks rules of keyboard, mouse and display that hold throughout the application. Most tests use
 * plain Qt widgets with no code for these rules; the behaviour comes from teach_manners(), which
 * main() calls before the tests run. Keys, clicks and wheel turns are sent as events, so they pass
 * through whatever the application has put in their way.
 */
#include "app/common/manners.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QSlider>
#include <QSpinBox>
#include <QTest>
#include <QToolTip>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <QWheelEvent>
#include <QWindow>

#include "app/advanced_settings.h"
#include "app/close_prompt.h"
#include "app/review_settings.h"
#include "app/skins.h"

namespace {
// A box that takes Enter, as on some desktops.
struct PressedByEnter : QCheckBox {
  using QCheckBox::QCheckBox;
  void keyPressEvent(QKeyEvent*) override { click(); }
};

TEST(Manners, EnterDoesWhatTheWindowIsFor) {
  SettingsStore store;
  AdvancedSettings advanced(nullptr, store);
  ReviewSettings reviews(nullptr, store);
  ClosePrompt prompt(nullptr, "", false);
  // The box ticks itself if the key gets through to it. An unticked box and an accepted dialog
  // together show that Enter was caught before it and used for the window.
  for (QDialog* window : std::initializer_list<QDialog*>{&advanced, &reviews, &prompt}) {
    auto* box = new PressedByEnter(window);
    window->show();
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QApplication::sendEvent(box, &enter);
    EXPECT_FALSE(box->isChecked());
    EXPECT_EQ(window->result(), QDialog::Accepted) << window->objectName().toStdString();
  }
}

TEST(Manners, EnterPressesTheFocusedButtonAndOnARowNone) {
  QDialog window;
  QPushButton usual(&window), other(&window);
  QTreeWidget list(&window);
  // By Qt's own rules Enter on a button that isn't autoDefault would press the default one. Here
  // the focused button must win, and Enter on the list must press none, so three keys give two
  // clicks.
  usual.setDefault(true);
  other.setAutoDefault(false);
  QStringList pressed;
  QObject::connect(&usual, &QPushButton::clicked, &window, [&] { pressed += QStringLiteral("usual"); });
  QObject::connect(&other, &QPushButton::clicked, &window, [&] { pressed += QStringLiteral("other"); });
  window.show();
  for (QWidget* control : std::initializer_list<QWidget*>{&other, &list, &usual}) {
    control->setFocus();
    QTest::keyClick(control, Qt::Key_Return);
  }
  EXPECT_EQ(pressed, (QStringList{QStringLiteral("other"), QStringLiteral("usual")}));
}

void click_twice(const QWidget& control) {
  QWindow* window = control.window()->windowHandle();
  // The clicks go to the native window and not to the control, so each one hits what lies at that
  // place at that moment. The window must have been shown, since it has no handle before.
  QTest::mouseDClick(window, Qt::LeftButton, {}, control.mapTo(control.window(), control.rect().center()));
}

TEST(Manners, TheSecondClickSparesWhatTheFirstOneBrought) {
  QWidget below, above;
  QPushButton start(QStringLiteral("start"), &below), up(QStringLiteral("up"), &below);
  QPushButton close(QStringLiteral("close"), &above);
  up.move(0, 100);
  QStringList clicked;
  for (QPushButton* button : {&start, &up, &close})
    QObject::connect(button, &QPushButton::clicked, button,
                     [&clicked, button] { clicked += button->text(); });
  // Connected after the handler that notes the text, so the first click is noted as "start" before
  // the button turns into "stop".
  QObject::connect(&start, &QPushButton::clicked, &start, [&] { start.setText(QStringLiteral("stop")); });
  QObject::connect(&close, &QPushButton::clicked, &above, &QWidget::hide);
  below.setGeometry(0, 0, 300, 300), above.setGeometry(0, 0, 300, 300);
  below.show();
  click_twice(start);
  click_twice(up);
  above.show();
  click_twice(close);
  // The second click is dropped where the first changed something under the mouse: start became
  // stop, and closing the upper window uncovered start. The button up didn't change, so both its
  // clicks count.
  EXPECT_EQ(clicked.join(u' '), QStringLiteral("start up up close"));
  QTest::mouseClick(below.windowHandle(), Qt::LeftButton, {}, start.geometry().center());
  EXPECT_EQ(clicked.last(), QStringLiteral("stop"));
  QMenu more;
  more.addAction(QStringLiteral("more"));
  QObject::connect(&up, &QPushButton::clicked, &more, [&] { more.popup(below.mapToGlobal(QPoint(0, 200))); });
  // The second click lands outside the menu that the first one opened, and would normally close
  // it.
  click_twice(up);
  EXPECT_TRUE(more.isVisible());
}

TEST(Manners, TheWheelTurnsOnlyWhatWasClicked) {
  QWidget window;
  QVBoxLayout column(&window);
  QSpinBox number;
  QComboBox choice;
  choice.addItems({QStringLiteral("加"), QStringLiteral("乘")});
  QSlider slider;
  for (QWidget* control : std::initializer_list<QWidget*>{&number, &choice, &slider})
    column.addWidget(control);
  number.setValue(50), slider.setValue(50);
  window.show();
  // One notch downwards, sent straight to the control.
  const auto turn = [](QWidget& control) {
    const QPointF place = control.rect().center();
    QWheelEvent down(place, control.mapToGlobal(place), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                     Qt::NoScrollPhase, false);
    QApplication::sendEvent(&control, &down);
  };
  const auto values = [&] { return std::tuple(number.value(), choice.currentIndex(), slider.value()); };
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  ASSERT_TRUE(number.hasFocus());  // The first control of a window has it without a click.
  for (const bool clicked : {false, true}) {
    for (QWidget* control : std::initializer_list<QWidget*>{&number, &choice, &slider}) {
      // The right button marks the control as clicked without changing its value, as a left click
      // on the slider or the list could.
      if (clicked) QTest::mouseClick(control, Qt::RightButton);
      turn(*control);
    }
    // One notch takes 1 from the number, moves the list from entry 0 to 1, and takes 3 from the
    // slider, as Qt turns three lines per notch by default. Unclicked, all stay as they were.
    EXPECT_EQ(values(), clicked ? std::tuple(49, 1, 47) : std::tuple(50, 0, 50));
  }
}

TEST(Manners, ANumberThatIsTooLargeBecomesTheLargestOne) {
  QSpinBox box;
  box.setRange(1, 60);
  box.setSuffix(QStringLiteral("页"));
  box.show();
  // 150 and 100 are cut to the upper limit of 60. In "1x2" the letter is ignored, which leaves 12,
  // and an empty field returns to the value before, again 12.
  for (const auto& [typed, number] : {std::pair("150", 60), {"100", 60}, {"45", 45}, {"1x2", 12}, {"", 12}}) {
    box.selectAll();
    QTest::keyClick(&box, Qt::Key_Delete);
    QTest::keyClicks(&box, QString::fromLatin1(typed));
    QTest::keyClick(&box, Qt::Key_Return);
    EXPECT_EQ(box.value(), number) << typed;
    EXPECT_EQ(box.text(), QString::number(number) + QStringLiteral("页"));
  }
  QTest::keyClick(&box, Qt::Key_Home);
  // The range has no negative numbers, so a minus in front is refused.
  QTest::keyClick(&box, Qt::Key_Minus);
  EXPECT_EQ(box.value(), 12);
}

TEST(Manners, MarkupInAPagesTextsStaysText) {
  const QString text = QStringLiteral("<b>连衣裙</b>");
  QLabel status(text);
  status.show();
  QToolTip::showText({}, text, &status);
  int labels = 0;
  for (const QWidget* widget : QApplication::topLevelWidgets()) {
    const auto* label = qobject_cast<const QLabel*>(widget);
    if (!label || label->text() != text) continue;
    EXPECT_EQ(label->textFormat(), Qt::PlainText) << label->metaObject()->className();
    ++labels;
  }
  // The label and the tooltip, which Qt also shows as a top-level QLabel. Fewer would mean that
  // one was never checked.
  EXPECT_EQ(labels, 2);
}

// A screen of 1280 × 800 at 200 %, and one at 100 % with letters of twice the size.
TEST(Manners, WindowsFitOnASmallScreen) {
  // The font belongs to the whole application, so it is put back at the end.
  const QFont usual = QApplication::font();
  for (const auto& [letters, room] : {std::pair(1.0, QSize(630, 360)), std::pair(2.0, QSize(1270, 760))}) {
    QFont font = usual;
    font.setPointSizeF(usual.pointSizeF() * letters);
    QApplication::setFont(font);
    apply_skin(standard_skin);
    SettingsStore store;
    // Built only after the font and the skin are set, so that the size hints take both into
    // account.
    AdvancedSettings advanced(nullptr, store);
    ReviewSettings reviews(nullptr, store);
    ClosePrompt prompt(nullptr, "", false);
    for (QWidget* window : std::initializer_list<QWidget*>{&advanced, &reviews, &prompt})
      EXPECT_EQ(window->minimumSizeHint().boundedTo(room), window->minimumSizeHint())
          << window->objectName().toStdString() << letters;
  }
  QApplication::setFont(usual);
}
}  // namespace
