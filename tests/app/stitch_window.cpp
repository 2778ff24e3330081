/*
 * Works the window that joins pictures into one long canvas and saves it in slices, by clicking
 * its controls and answering its dialogs. Controls are found by their object names, and the
 * results are read from the rows, the canvas, the files in the save folder and the stored
 * settings. Loading and saving go on while events are processed, so the helpers wait for a dialog
 * or for the rows to be enabled before a test goes on.
 */
#include "app/tools/stitch_window.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QFileDialog>
#include <QKeyEvent>
#include <QMessageBox>
#include <QRadioButton>
#include <QSpinBox>
#include <QTreeWidget>

#include "platform/gui/text.h"
#include "tests/app/unnamed_controls.h"
#include "tests/support/desktop_recorder.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_picture.h"

namespace {

class StitchWindowTest : public testing::Test {
 protected:
  StitchWindowTest() {
    make_folders(folder / "save");
    // Each picture is 1500 by 1000 and appears as 750x500 in a canvas 750 wide, so three of them
    // make it 1500 high.
    for (const char* name : {"1.jpg", "2;a.jpg", "3.jpg"})
      write_file(folder / name, test_picture(1500, 1000, name));
    write_file(folder / "page.jpg", "<html>404</html>");
    // Opens the window with 选择框2 ticked, under which the height of the canvas follows its rows.
    file.write("长图设置", "x2", "是");
    open();
  }
  void open() { window = std::make_unique<StitchWindow>(file, desktop, folder / "save"); }

  template <class Control>
  Control& get(const char16_t* name) {
    // The name must belong to a child of exactly this kind, as the result is used without a check.
    return *window->findChild<Control*>(QStringView(name).toString());
  }
  void click(const char16_t* name) { get<QAbstractButton>(name).click(); }
  template <class Dialog>
  Dialog& dialog() {
    Dialog* open = nullptr;
    for (QDeadlineTimer limit(20000); !open && !limit.hasExpired(); QApplication::processEvents({}, 20))
      for (auto* each : window->findChildren<Dialog*>())
        if (each->isVisible()) open = each;
    return *open;
  }
  // The message, which is answered with its first button.
  Text told() {
    auto& box = dialog<QMessageBox>();
    const Text text = from_qstring(box.text());
    box.done(QMessageBox::Ok);
    return text;
  }
  void choose(const char16_t* button, std::initializer_list<const char*> names) {
    click(button);
    QStringList files;
    for (const char* name : names) files += path_to_qstring(folder / name);
    auto& chooser = dialog<QFileDialog>();
    // Hands over the files as if they had been picked, without relying on the look of the file
    // dialog. Rejecting it afterwards only closes it.
    emit chooser.filesSelected(files);
    chooser.reject();
    auto& rows = get<QWidget>(u"分组框3");
    // The group of rows is disabled while the pictures are loaded, and being enabled again is the
    // sign that they are all there.
    for (QDeadlineTimer limit(20000); !rows.isEnabled() && !limit.hasExpired();)
      QApplication::processEvents({}, 20);
  }
  std::vector<Text> rows() {
    std::vector<Text> rows;
    auto& list = get<QTreeWidget>(u"超级列表框1");
    for (int i = 0; i < list.topLevelItemCount(); ++i) {
      const QTreeWidgetItem& row = *list.topLevelItem(i);
      rows.push_back(from_qstring(row.text(1) + u' ' + row.text(2) + u'x' + row.text(3)));
    }
    return rows;
  }
  void select(int row) {
    auto& list = get<QTreeWidget>(u"超级列表框1");
    list.clearSelection();
    list.topLevelItem(row)->setSelected(true);
  }

  TemporaryFolder folder;
  DesktopRecorder desktop;
  SettingsFile file{folder / "settings.ini"};
  std::unique_ptr<StitchWindow> window;
};

TEST_F(StitchWindowTest, WhatTheCanvasShowsIsSaved) {
  choose(u"按钮2", {"1.jpg", "2;a.jpg", "page.jpg", "3.jpg"});
  // The page isn't a picture: it is named in the message and left out, while the file after it is
  // still taken.
  EXPECT_NE(told().find("page.jpg"), Text::npos);
  EXPECT_EQ(rows(), (std::vector<Text>{"1.jpg 750x500", "2;a.jpg 750x500", "3.jpg 750x500"}));
  EXPECT_EQ(get<QWidget>(u"画板1").size(), QSize(750, 1500));
  EXPECT_EQ(get<QSpinBox>(u"编辑框2").value(), 1500);

  get<QSpinBox>(u"编辑框1").setValue(99);  // typed, but not put in force
  get<QSpinBox>(u"编辑框4").setValue(600);
  click(u"按钮5");
  // The button stays disabled during the saving, so that a second one can't begin meanwhile.
  EXPECT_FALSE(get<QWidget>(u"按钮5").isEnabled());
  EXPECT_EQ(told(), "保存成功！ 是否现在打开保存的位置？");
  EXPECT_TRUE(get<QWidget>(u"按钮5").isEnabled());
  std::vector<QSize> sizes;
  // A folder is listed in no certain order, so the outer loop over the numbers brings the sizes
  // into the order of the slices.
  for (const char* number : {"01", "02", "03"})
    for (const auto& entry : std::filesystem::directory_iterator(folder / "save"))
      if (entry.path().native().ends_with(Text("-3_") + number + ".jpg"))
        sizes.push_back(QImage(path_to_qstring(entry.path())).size());
  // 1500 in slices of 600 gives 600, 600 and a rest of 300.
  EXPECT_EQ(sizes, (std::vector<QSize>{{750, 600}, {750, 600}, {750, 300}}));

  click(u"选择框2");
  // One pixel less than the three rows need. With 选择框2 off the height no longer follows them, and
  // the message points to that choice.
  get<QSpinBox>(u"编辑框2").setValue(1499);
  click(u"按钮1"), click(u"按钮5");
  EXPECT_NE(told().find("自适应高度"), Text::npos);

  auto& height = get<QSpinBox>(u"编辑框2");
  height.setValue(1500);
  // Enter in the field puts the typed sizes in force, now with the width of 99 from above.
  QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
  QApplication::sendEvent(&height, &enter);
  EXPECT_EQ(get<QWidget>(u"画板1").size(), QSize(99, 1500));
  click(u"按钮5");
  EXPECT_NE(told().find("没有保存"), Text::npos) << "the canvas is too narrow";
}

TEST_F(StitchWindowTest, AFailureIsNamedAndLeavesNothing) {
  choose(u"按钮2", {"1.jpg", "3.jpg"});
  // The picture vanishes after it was added. Saving must name it and leave no slice behind,
  // although the first picture was still readable.
  remove_file(folder / "3.jpg");
  click(u"按钮5");
  EXPECT_NE(told().find("3.jpg"), Text::npos);
  EXPECT_TRUE(std::filesystem::is_empty(folder / "save"));
  std::filesystem::remove(folder / "save");
  click(u"按钮5");
  EXPECT_EQ(told(), "保存的位置不存在！");
  EXPECT_TRUE(dialog<QFileDialog>().isVisible());
}

TEST_F(StitchWindowTest, RowsAreMovedReplacedAndRemoved) {
  click(u"按钮8");
  EXPECT_EQ(told(), "未选择要替换的图片！");
  choose(u"按钮2", {"1.jpg", "3.jpg"});
  select(0);
  click(u"按钮6");
  EXPECT_EQ(rows().front(), "1.jpg 750x500");
  // The first click moves the row to the end, and the second finds no place further down and
  // changes nothing.
  click(u"按钮7"), click(u"按钮7");
  EXPECT_EQ(rows(), (std::vector<Text>{"3.jpg 750x500", "1.jpg 750x500"}));
  choose(u"按钮8", {"2;a.jpg"});
  EXPECT_EQ(rows(), (std::vector<Text>{"3.jpg 750x500", "2;a.jpg 750x500"}));
  click(u"按钮3");
  EXPECT_EQ(rows(), std::vector<Text>{"3.jpg 750x500"});
  EXPECT_EQ(get<QWidget>(u"画板1").height(), 500);
  choose(u"按钮2", {"1.jpg", "2;a.jpg"});
  // select() clears the selection first, so the other row has to be added after it.
  select(1), get<QTreeWidget>(u"超级列表框1").topLevelItem(0)->setSelected(true);
  // Both rows move as a block: 3, 1, 2;a becomes 2;a, 3, 1, and the second click leaves them at
  // the end in the same order.
  click(u"按钮7"), click(u"按钮7");
  EXPECT_EQ(rows(), (std::vector<Text>{"2;a.jpg 750x500", "3.jpg 750x500", "1.jpg 750x500"}));
}

TEST_F(StitchWindowTest, SettingsAreThereAtTheNextOpening) {
  EXPECT_EQ(unnamed_controls(*window), "");
  EXPECT_EQ(get<QSpinBox>(u"编辑框4").value(), 500) << "an empty list leaves the height of slices alone";
  EXPECT_FALSE(get<QWidget>(u"编辑框5").isEnabled());
  get<QComboBox>(u"组合框1").setCurrentIndex(4);
  // Setting the index by code doesn't send activated, which Qt keeps for choices of the user.
  emit get<QComboBox>(u"组合框1").activated(4);
  EXPECT_FALSE(get<QCheckBox>(u"选择框2").isChecked());
  EXPECT_EQ(get<QWidget>(u"画板1").size(), QSize(750, 220)) << "until it is put in force";
  click(u"单选框1"), click(u"单选框4");
  choose(u"按钮2", {"1.jpg"});
  // The old window must be gone before the next opens, since it stores its settings when it goes
  // and open() alone would make the new one first.
  window.reset();
  const std::map<Text, Text> stored = file.section("长图设置");
  EXPECT_EQ(stored.size(), 13U);
  const std::pair<View, View> expected[] = {{"x2", "否"},   {"s1", "790×600"}, {"w", "790"},
                                            {"h", "600"},   {"颜色", "a"},     {"切高", "b"},
                                            {"品质", "75"}, {"高3", "200"},    {"高1", "500"}};
  for (const auto& [key, value] : expected) EXPECT_EQ(stored.at(Text(key)), value) << key;
  open();
  EXPECT_EQ(get<QWidget>(u"画板1").size(), QSize(790, 600));
  EXPECT_TRUE(get<QRadioButton>(u"单选框1").isChecked() && get<QRadioButton>(u"单选框4").isChecked());
}

}  // namespace
