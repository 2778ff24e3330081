/*
 * Checks the window that sets up a text mark and a picture mark for a batch of pictures. A test
 * writes stored values, opens the window on them, works its controls, and then looks at the
 * settings, the preview or the place of a mark. Settings reach the file's values only through the
 * save button, 按钮2. The last tests compare the preview with what the picture code draws, and move
 * the marks by mouse and by keys.
 */
#include "app/tools/watermark_window.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QBuffer>
#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>
#include <QTest>

#include "app/tools/colour_button.h"
#include "platform/gui/text.h"
#include "tests/app/unnamed_controls.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_picture.h"
#include "toolkit/picture.h"

namespace {

class WatermarkWindowTest : public testing::Test {
 protected:
  // One opened window. It closes at the end of its scope, so a test can open the same settings
  // several times in a row.
  struct Opened {
    explicit Opened(SettingsFile& file) : window(nullptr, file) { window.show(); }
    template <class Control>
    Control& get(const char16_t* name) {
      return *window.findChild<Control*>(QStringView(name).toString());
    }
    QImage preview() {
      // Images compare as equal only in the same format, so each grab is brought to one.
      return get<QWidget>(u"图片框1").grab().toImage().convertToFormat(QImage::Format_RGB32);
    }
    void drag(const char16_t* name, QPoint to) {
      auto& handle = get<QWidget>(name);
      // Events are given in the mark's own coordinates, so the target becomes a way from where the
      // mark stands now.
      const QPoint way = to - handle.pos();
      const auto send = [&](QEvent::Type type, QPoint at) {
        const auto buttons = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
        QMouseEvent event(type, at, handle.mapToGlobal(at), Qt::LeftButton, buttons, {});
        QApplication::sendEvent(&handle, &event);
      };
      send(QEvent::MouseButtonPress, {5, 5});
      send(QEvent::MouseMove, QPoint(5, 5) + way);
      // By now the mark has moved along with the pointer, which is therefore again at 5, 5 within
      // it.
      send(QEvent::MouseButtonRelease, {5, 5});
    }
    WatermarkWindow window;
  };

  // Has its effect only on windows that are opened afterwards, since they read the values at their
  // opening.
  void set(View key, View value) { file.write("下图水印", key, value); }
  TemporaryFolder folder;
  SettingsFile file{folder / "settings.ini"};
};

TEST_F(WatermarkWindowTest, OnlySavingChangesTheSettings) {
  const Text logo = to_text(folder / "on another disk.png");
  set("左边", "33"), set("水印文件", logo);
  set("字体", "DejaVu Sans"), set("水印宽度", "0"), set("字号", "-5"), set("文字水印内容中", "b");
  const auto before = file.section("下图水印");
  {
    Opened opened(file);
    opened.get<QSpinBox>(u"编辑框5").setValue(44);
    // Closing without saving must drop the 44 that was typed.
    opened.window.close();
  }
  EXPECT_EQ(file.section("下图水印"), before);

  Opened opened(file);
  EXPECT_EQ(unnamed_controls(opened.window), "");
  // A stored width of 0 and a font size of -5 can't be used, so the window shows 100 and 36 in
  // their place.
  EXPECT_EQ(opened.get<QSpinBox>(u"编辑框2").value(), 100);
  EXPECT_EQ(opened.get<QSpinBox>(u"编辑框11").value(), 36);
  EXPECT_EQ(opened.get<QSpinBox>(u"编辑框10").value(), 60);
  EXPECT_TRUE(opened.get<QRadioButton>(u"单选框3").isChecked());
  EXPECT_FALSE(opened.get<QWidget>(u"编辑框7").isEnabled());
  opened.get<QGroupBox>(u"选择框4").setChecked(true);
  opened.get<QCheckBox>(u"选择框1").click();
  opened.get<QComboBox>(u"组合框3").setCurrentIndex(1);
  opened.get<QLineEdit>(u"编辑框8").setText(QStringLiteral("达令"));
  opened.get<QPushButton>(u"按钮2").click();
  const std::map<Text, Text> after = file.section("下图水印");
  // Saving writes the full set of keys, also those that were neither stored before nor changed,
  // such as 过滤水印宽 with 500.
  EXPECT_EQ(after.size(), 30U);
  const std::pair<View, View> expected[] = {
      {"左边", "33"},          {"图片上下", "底边"},    {"文字水印内容右", "达令"},
      {"文字水印内容中", "b"}, {"开启图片水印", "是"},  {"主图水印", "是"},
      {"属性图水印", "否"},    {"字体", "DejaVu Sans"}, {"水印模式", "c"},
      {"过滤水印宽", "500"},   {"颜色", "0"},           {"水印文件", logo}};
  for (const auto& [key, value] : expected) EXPECT_EQ(after.at(Text(key)), value) << key;
}

TEST_F(WatermarkWindowTest, StoredLimitsAndQualityCanBeChangedAtOnce) {
  set("启动水印图过滤", "是"), set("过滤水印宽", "640"), set("图片品质", "92");
  Opened opened(file);
  // The field must be usable straight from the stored choice, without a click on the filter first.
  EXPECT_TRUE(opened.get<QSpinBox>(u"编辑框12").isEnabled());
  EXPECT_EQ(opened.get<QSpinBox>(u"编辑框12").value(), 640);
  EXPECT_EQ(opened.get<QSlider>(u"滑块条1").value(), 92);
}

TEST_F(WatermarkWindowTest, MarksForNoKindOfPictureAreSavedAndSaid) {
  Opened opened(file);
  opened.get<QGroupBox>(u"选择框5").setChecked(true);
  opened.get<QPushButton>(u"按钮2").click();
  EXPECT_EQ(file.read("下图水印", "开启文字水印"), "是");
  // The message may be missing, and the cast then gives null, which the next line checks before it
  // reads the text.
  const auto* told = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
  EXPECT_TRUE(told && told->text().contains(QStringLiteral("文字水印")));
}

TEST_F(WatermarkWindowTest, TheColourThatIsClickedIsTaken) {
  set("开启文字水印", "是");
  Opened opened(file);
  auto& button = opened.get<ColourButton>(u"颜色选择器1");
  button.click();
  auto* dialog = button.findChild<QColorDialog*>();
  const auto parts = dialog->findChildren<QWidget*>();
  // Qt offers no public way to the colour field of its dialog, so it is found by the end of its
  // class name. The class must exist in the Qt that is used, as the result isn't checked.
  QWidget* field = *std::ranges::find_if(
      parts, [](QWidget* part) { return View(part->metaObject()->className()).ends_with("QColorPicker"); });
  // Read before the click, so that a marker drawn at the chosen place can't be mistaken for its
  // colour.
  const QColor clicked = field->grab().toImage().pixelColor(40, 50);
  QTest::mouseClick(field, Qt::LeftButton, {}, {40, 50});
  dialog->accept();
  EXPECT_EQ(button.colour().name(), clicked.name());
}

TEST_F(WatermarkWindowTest, PreviewShowsWhatABatchDraws) {
  write_file(folder / "logo.jpg", test_picture(90, 60));
  set("水印文件", to_text(folder / "logo.jpg")), set("左边", "200"), set("顶边", "30"), set("水印模式", "b");
  set("文字水印内容左", "水印 Kolvane"), set("文字上下", "底边"), set("颜色", "255");
  Opened opened(file);
  // The preview without marks serves as the picture of the batch, so it has to be taken before the
  // two groups are turned on.
  QImage plain = opened.preview();
  opened.get<QGroupBox>(u"选择框4").setChecked(true);
  opened.get<QGroupBox>(u"选择框5").setChecked(true);

  QBuffer png;
  png.open(QIODevice::WriteOnly);
  // The preview is half as large as the picture, so it is doubled here, and the marks are drawn at
  // full size before everything is shrunk again. PNG keeps the pixels exactly.
  plain.scaled(plain.size() * 2).save(&png, "png");
  auto picture = Picture::read(png.data().toStdString());
  const WatermarkSettings settings = read_watermark_settings(file);
  // The text is drawn first and the logo over it, an order that shows where the two overlap.
  picture->apply_text_watermark(settings, {});
  picture->apply_picture_watermark(settings);
  const QImage drawn = picture->image(plain.size());
  // Without this, two pictures that both lack their marks would pass as equal.
  EXPECT_NE(drawn, plain);
  EXPECT_EQ(opened.preview(), drawn);
}

TEST_F(WatermarkWindowTest, MarksStayWhereTheyAreDropped) {
  set("开启图片水印", "是"), set("水印宽度", "200"), set("水印高度", "100"), set("开启文字水印", "是"),
      set("文字水印内容左", "全场包邮"), set("文字左右", "右边"), set("图片上下", "底边");
  Opened opened(file);
  // Puts the chosen edges and distances of a mark into one text, such as 左边50顶边120 for 50 from the
  // left and 120 from the top.
  const auto stands = [&](const char16_t* mark) {
    const bool is_text = QStringView(mark) == QStringView(u"透明标签8");
    const auto distance = [&](const char16_t* edge, const char16_t* box) {
      return opened.get<QComboBox>(edge).currentText() + opened.get<QSpinBox>(box).text();
    };
    return from_qstring(is_text ? distance(u"组合框4", u"编辑框9") + distance(u"组合框5", u"编辑框10")
                                : distance(u"组合框2", u"编辑框5") + distance(u"组合框3", u"编辑框6"));
  };
  // Both marks are 100 pixels wide in the preview. The text is 23 pixels high there, the logo 50.
  struct {
    const char16_t* mark;
    QPoint to;
    View stands;
  } const drags[] = {
      {u"透明标签8", {50, 120}, "左边50顶边120"},   {u"透明标签8", {50, 320}, "左边50底边113"},
      {u"透明标签8", {150, 320}, "左边150底边113"}, {u"透明标签8", {300, 320}, "右边8底边113"},
      {u"透明标签8", {900, -900}, "右边0顶边0"},    {u"图片框2", {50, 120}, "左边40顶边120"},
      {u"图片框2", {290, 340}, "右边20底边20"},     {u"图片框2", {290, 120}, "右边20顶边120"},
      {u"图片框2", {900, -900}, "右边0顶边0"},      {u"图片框2", {52, 120}, "左边42顶边120"},
  };
  for (const auto& [mark, to, expected] : drags) {
    opened.drag(mark, to);
    EXPECT_EQ(stands(mark), expected) << to.x() << " " << to.y();
    // Targets at 900 lie outside the preview. The mark stops at the edge with a distance of 0, so
    // its position can't be the target.
    if (to.x() < 900) {
      EXPECT_EQ(opened.get<QWidget>(mark).pos(), to);
    }
  }
  // The preview, half as large as the picture, can't show odd sizes exactly.
  opened.get<QSpinBox>(u"编辑框2").setValue(235), opened.get<QSpinBox>(u"编辑框3").setValue(87);
  opened.drag(u"图片框2", {900, 900});
  EXPECT_EQ(stands(u"图片框2"), "右边0底边0");
  opened.drag(u"图片框2", {-900, -900});
  EXPECT_EQ(stands(u"图片框2"), "左边0顶边0");
}

// Also where a mark gets another edge, and where a distance of one more leads further than a key.
TEST_F(WatermarkWindowTest, EachKeyMovesAMarkAndTheOppositeOneMovesItBack) {
  set("开启图片水印", "是"), set("开启文字水印", "是"), set("文字水印内容左", "全场包邮 Kolvane");
  // Right and Down come first and end at the far edges, so Left and Up then have the whole way
  // before them.
  const std::pair<Qt::Key, Qt::Key> ways[] = {{Qt::Key_Right, Qt::Key_Left},
                                              {Qt::Key_Down, Qt::Key_Up},
                                              {Qt::Key_Left, Qt::Key_Right},
                                              {Qt::Key_Up, Qt::Key_Down}};
  // An odd width such as 333 has no exact half in the preview, which puts the rounding of single
  // steps to the test. With Shift a key moves ten pixels.
  for (const auto& [width, modifier, step] :
       {std::tuple{"100", Qt::NoModifier, 1}, {"333", Qt::NoModifier, 1}, {"333", Qt::ShiftModifier, 10}}) {
    set("水印宽度", width);
    Opened opened(file);
    for (const char16_t* name : {u"透明标签8", u"图片框2"}) {
      auto& mark = opened.get<QWidget>(name);
      const auto after = [&, modifier = modifier](Qt::Key key) {
        QTest::keyClick(&mark, key, modifier);
        return mark.pos();
      };
      for (const auto& [there, back] : ways) {
        int all = 0;
        // Goes on while a key moves the mark by at least nine tenths of a step, which is 1 pixel
        // for a step of 1 and 9 for a step of 10. A shorter move means that the edge is reached.
        for (QPoint from = mark.pos(), to = after(there); 10 * (to - from).manhattanLength() >= 9 * step;
             from = to, to = after(there)) {
          // One key back must give the former place exactly, and the same key again the new one,
          // so that rounding can't make a mark drift.
          EXPECT_EQ(after(back), from);
          EXPECT_EQ(after(there), to);
          all += step;
        }
        // Makes sure that the loop didn't end after a few steps, in which case hardly anything
        // would have been compared.
        EXPECT_GT(all, 180) << "as far as to the picture's edge";
      }
    }
  }
}

}  // namespace
