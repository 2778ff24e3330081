#include "app/common/manners.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QScreen>
#include <QToolTip>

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
  for (QDialog* window : std::initializer_list<QDialog*>{&advanced, &reviews, &prompt}) {
    auto* box = new PressedByEnter(window);
    window->show();
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QApplication::sendEvent(box, &enter);
    EXPECT_FALSE(box->isChecked());
    EXPECT_EQ(window->result(), QDialog::Accepted) << window->objectName().toStdString();
  }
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
  EXPECT_EQ(labels, 2);
}

// A screen of 1280 × 800 at 200 %, and one at 100 % with letters of twice the size.
TEST(Manners, WindowsFitOnASmallScreen) {
  const QFont usual = QApplication::font();
  for (const auto& [letters, room] : {std::pair(1.0, QSize(630, 360)), std::pair(2.0, QSize(1270, 760))}) {
    QFont font = usual;
    font.setPointSizeF(usual.pointSizeF() * letters);
    QApplication::setFont(font);
    apply_skin(standard_skin);
    SettingsStore store;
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
