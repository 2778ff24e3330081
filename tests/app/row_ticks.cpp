/*
 * Checks how mouse clicks, the space key and the box for all rows change the ticks of a list after
 * connect_ticks has joined list and box. The fixture shows four rows in two columns and sends
 * mouse events straight to the list's viewport. The ticks are then read as one string, in which
 * "-x--" means that only the second row is ticked.
 */
#include "app/common/row_ticks.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QMouseEvent>
#include <QTreeWidget>

namespace {

class RowTicksTest : public testing::Test {
 protected:
  RowTicksTest() {
    list.setColumnCount(2);
    list.setRootIsDecorated(false);
    list.resize(400, 300);
    add_rows(4);
    connect_ticks(&list, &all);
    list.show();
  }
  void add_rows(int count) {
    for (int i = 0; i < count; ++i)
      (new QTreeWidgetItem(&list, {QStringLiteral("1"), QStringLiteral("旗袍")}))
          ->setCheckState(0, Qt::Unchecked);
  }
  void mouse(QEvent::Type type, QPointF place, Qt::MouseButton button = Qt::LeftButton) {
    // In a release event the button is named as the cause but no longer counts as held.
    const bool up = type == QEvent::MouseButtonRelease;
    QMouseEvent event(type, place, list.viewport()->mapToGlobal(place), button, up ? Qt::NoButton : button,
                      {});
    QApplication::sendEvent(list.viewport(), &event);
  }
  void press(QPointF place) { mouse(QEvent::MouseButtonPress, place); }
  void release(QPointF place) { mouse(QEvent::MouseButtonRelease, place); }
  void click(QPointF place) { press(place), release(place); }
  void double_click(QPointF place) {
    // The second press of a double click arrives as an event of another type, in the order press,
    // release, double click, release. Code that heeds presses only would miss it.
    click(place), mouse(QEvent::MouseButtonDblClick, place), release(place);
  }
  // A point 10 to the right of and 8 below the row's corner lies on its tick box.
  QPointF box(int row) { return list.visualItemRect(list.topLevelItem(row)).topLeft() + QPoint(10, 8); }
  QPointF words(int row) { return box(row) + QPoint(list.columnWidth(0), 0); }
  std::string ticks() {
    std::string ticks;
    // Reads exactly four rows, so the list must have at least that many, and later ones don't
    // show.
    for (int row = 0; row < 4; ++row) ticks += list.topLevelItem(row)->checkState(0) ? 'x' : '-';
    return ticks;
  }

  QTreeWidget list;
  QCheckBox all;
};

TEST_F(RowTicksTest, EveryClickTurnsTheTickOfItsRow) {
  for (const int column : {0, 1}) {
    const auto place = [&](int row) { return column ? words(row) : box(row); };
    click(place(0)), click(place(1)), click(place(0));
    EXPECT_EQ(ticks(), "-x--");
    // A double click counts as two clicks: row 2 ends as it began, and row 3 with its third click
    // ends ticked.
    double_click(place(2)), double_click(place(3)), click(place(3));
    EXPECT_EQ(ticks(), "-x-x");
    // A press and release on different rows, a click below the last row and the right button all
    // change nothing.
    press(place(0)), release(place(2));
    click(place(3) + QPoint(0, 100));
    mouse(QEvent::MouseButtonPress, place(0), Qt::RightButton);
    mouse(QEvent::MouseButtonRelease, place(0), Qt::RightButton);
    EXPECT_EQ(ticks(), "-x-x");
    // Takes both ticks away again, so that the second column starts from the same state.
    click(place(1)), click(place(3));
  }
  // The click ticks the row and also makes it the current one, which the space key then turns off
  // and on again.
  click(words(1));
  for (const char* expected : {"----", "-x--"}) {
    QKeyEvent space(QEvent::KeyPress, Qt::Key_Space, {}, QStringLiteral(" "));
    QApplication::sendEvent(&list, &space);
    EXPECT_EQ(ticks(), expected);
  }
}

TEST_F(RowTicksTest, RowsMayArriveOrGoWhileTheMouseIsDown) {
  const QPointF place = words(1);
  press(place);
  add_rows(100);
  list.scrollToBottom();
  // Another row must now lie under the pointer, or the release couldn't show that the tick goes to
  // the row that was pressed.
  ASSERT_NE(list.itemAt(place.toPoint()), list.topLevelItem(1));
  release(place);
  EXPECT_EQ(ticks(), "-x--");
  press(place);
  // The pressed row is deleted, and a new one lies in its place. The release must neither touch
  // the old row nor tick the new one.
  list.clear();
  add_rows(4);
  release(place);
  EXPECT_EQ(ticks(), "----");
}

TEST_F(RowTicksTest, TheBoxForAllIsTickedOnlyWhileAllRowsAre) {
  all.click();
  EXPECT_EQ(ticks(), "xxxx");
  click(box(1));
  EXPECT_EQ(ticks(), "x-xx");
  EXPECT_FALSE(all.isChecked());
  // One row is unticked here, so the first click ticks all rows and the second unticks them.
  all.click(), all.click();
  EXPECT_EQ(ticks(), "----");
  all.click();
  // The fifth row comes unticked, which ticks() doesn't show but the box for all must.
  add_rows(1);
  EXPECT_EQ(ticks(), "xxxx");
  EXPECT_FALSE(all.isChecked());
  all.click();
  list.clear();
  QApplication::processEvents();
  EXPECT_FALSE(all.isChecked());
}

// The window deletes the list and then the box while every row is ticked. There is nothing to
// expect but that no late signal reaches a deleted widget.
TEST(RowTicks, AWindowMayCloseWhileAllRowsAreTicked) {
  QWidget window;
  auto* list = new QTreeWidget(&window);
  auto* all = new QCheckBox(&window);
  connect_ticks(list, all);
  new QTreeWidgetItem(list, {QStringLiteral("旗袍")});
  all->click();
}

}  // namespace
