/*
 * Operates the settings windows through their control names and compares what they preview, store
 * and show again. A test fills a SettingsStore, opens a window on it, works the controls and reads
 * the labels; 按钮1 then carries the choices into the same store. Tests of lasting settings go on
 * through store_settings and load_settings, with a SettingsFile between them that is never saved
 * to disk. The store has to outlive the window, as the expectations read it after the click.
 */
#include "app/advanced_settings.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QWheelEvent>

#include "app/review_settings.h"
#include "platform/gui/text.h"

namespace {
// The window on a store, used by the captions' control names.
struct Opened {
  explicit Opened(SettingsStore& store) : window(nullptr, store) {}
  template <class Control>
  Control& get(const char16_t* name) {
    // The name must belong to a child of exactly this control type: findChild gives null
    // otherwise, and the result is dereferenced at once.
    return *window.findChild<Control*>(QStringView(name).toString());
  }
  // QAbstractButton is the common base of push buttons, check boxes and radio buttons, so one
  // helper serves them all.
  void click(const char16_t* name) { get<QAbstractButton>(name).click(); }
  Text shown(const char16_t* label) { return from_qstring(get<QLabel>(label).text()); }
  AdvancedSettings window;
};

TEST(AdvancedSettings, FolderTitleIsPutTogetherByItsParts) {
  const struct {
    Text before;
    std::vector<const char16_t*> clicked;
    // Expected in the store after saving. Empty means that the label shows the usual title while
    // the store keeps the empty text.
    Text after;
  } cases[] = {
      {"商品ID或日期_货号_商品标题", {u"选择框4"}, "商品ID或日期_商品标题"},
      {"商品ID或日期_货号", {u"选择框4"}, "商品ID或日期_"},
      {"商品标题", {u"标签2", u"标签2", u"选择框39"}, "商品标题_行号"},
      {"商品标题", {u"选择框5", u"标签2"}, ""},
      {"", {u"选择框6"}, "商品ID或日期_商品标题"},
  };
  // In the second case the part 货号 goes but the separator stays, which gives "商品ID或日期_". The last
  // case starts from an empty title, which counts as the usual one, so unticking its middle part
  // leaves the other two.
  for (const auto& [before, clicked, after] : cases) {
    SettingsStore store;
    store.naming.文件夹标题 = before;
    Opened opened(store);
    for (const char16_t* name : clicked) opened.click(name);
    EXPECT_EQ(opened.shown(u"标签10"), after.empty() ? "商品ID或日期_Kolvane_商品标题" : after);
    // The preview follows each click, but the store must stay as it was until 按钮1.
    EXPECT_EQ(store.naming.文件夹标题, before);
    opened.click(u"按钮1");
    EXPECT_EQ(store.naming.文件夹标题, after);
  }
}

TEST(AdvancedSettings, SavingWithoutAChangeAltersNothing) {
  // The values in own are unusual on purpose: if saving wrote back what a control had shortened or
  // limited to its range, the sections compared below would differ.
  SettingsStore usual, own;
  own.naming.文件夹标题前 = "a prefix that is too long";
  own.naming.folder_name_in_pictures = true;
  own.naming.first_number = 2'000'000'000;
  own.pictures.main_width = 1'000'000;
  own.batch.popup_mode = own.batch.listing_mode = true;
  EXPECT_EQ(Opened(usual).shown(u"标签10"), "商品ID或日期_Kolvane_商品标题");
  for (const SettingsStore& store : {usual, own}) {
    // The window works on a copy, so that store remains the state to compare with.
    SettingsStore now = store;
    Opened opened(now);
    EXPECT_EQ(opened.get<QCheckBox>(u"选择框25").isChecked(), store.naming.folder_name_in_pictures);
    opened.click(u"按钮1");
    SettingsFile before("/missing.ini"), after("/missing.ini");
    store_settings(store, before);
    store_settings(now, after);
    EXPECT_EQ(after.section("Kolvane"), before.section("Kolvane"));
  }
}

TEST(AdvancedSettings, PictureTitlesArePreviewed) {
  SettingsStore store;
  store.naming.number_side = "a";
  Opened opened(store);
  EXPECT_EQ(opened.shown(u"标签11"), "1、2、3 ……");
  opened.click(u"单选框7");
  EXPECT_EQ(opened.shown(u"标签11"), "1_商品标题、2_商品标题、3_商品标题 ……");
  // The box and the radio buttons are tied both ways: ticking the box selects 单选框8, and selecting
  // 单选框7 must untick the box.
  opened.click(u"选择框25");
  EXPECT_TRUE(opened.get<QRadioButton>(u"单选框8").isChecked());
  // However it is chosen: arrow keys and screen readers don't click.
  opened.get<QRadioButton>(u"单选框7").setChecked(true);
  EXPECT_FALSE(opened.get<QCheckBox>(u"选择框25").isChecked());
  EXPECT_TRUE(opened.get<QRadioButton>(u"单选框7").isChecked());
  EXPECT_EQ(opened.shown(u"标签11"), "1_商品标题、2_商品标题、3_商品标题 ……");
}

TEST(AdvancedSettings, ScrollingChangesNothing) {
  SettingsStore store;
  Opened opened(store);
  auto& pages = opened.get<QSpinBox>(u"编辑框17");
  // An angle of -120 is one notch downwards, which a plain spin box under the pointer would take
  // as a step down from 99.
  QWheelEvent turn({5, 5}, pages.mapToGlobal(QPointF(5, 5)), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                   Qt::NoScrollPhase, false);
  QApplication::sendEvent(&pages, &turn);
  EXPECT_EQ(pages.value(), 99);
}

// Windows of one class create their children in the same order, so an index into this list means
// the same box in each of them.
QList<QAbstractButton*> boxes(const QDialog& window) {
  QList<QAbstractButton*> all = window.findChildren<QAbstractButton*>();
  all.removeIf([](const QAbstractButton* button) { return !button->isCheckable(); });
  return all;
}

template <class Window>
void expect_every_tick_to_be_kept() {
  SettingsStore usual;
  for (qsizetype i = 0; i < boxes(Window(nullptr, usual)).size(); ++i) {
    SettingsStore store;
    Window window(nullptr, store);
    // No field stays empty, so that no tick depends on a text that is lacking.
    for (auto* text : window.template findChildren<QLineEdit*>())
      if (text->text().isEmpty()) text->setText(QStringLiteral("a"));
    boxes(window)[i]->toggle();
    // Read back instead of assumed: toggling the selected radio button of an exclusive group
    // leaves it selected.
    const bool on = boxes(window)[i]->isChecked();
    window.template findChild<QPushButton*>(QStringLiteral("按钮1"))->click();

    SettingsFile file("/missing.ini");
    store_settings(store, file);
    SettingsStore later = load_settings(file, {});
    const Window next(nullptr, later);
    EXPECT_EQ(boxes(next)[i]->isChecked(), on) << boxes(next)[i]->text().toStdString();
  }
}

TEST(AdvancedSettings, EveryTickIsThereAtTheNextStart) {
  expect_every_tick_to_be_kept<AdvancedSettings>();
  expect_every_tick_to_be_kept<ReviewSettings>();
}

TEST(AdvancedSettings, SavesOnlyWhatIsInForce) {
  SettingsStore store;
  Opened opened(store);
  opened.get<QSpinBox>(u"编辑框11").setValue(300);  // its box is not ticked
  opened.click(u"选择框30");
  opened.get<QSpinBox>(u"编辑框12").setValue(400);
  opened.get<QLineEdit>(u"编辑框2").setText(QStringLiteral("新款"));
  opened.click(u"选择框2");
  opened.get<QLineEdit>(u"编辑框3").setText(QStringLiteral("春/季新款上市啦"));
  opened.get<QSpinBox>(u"编辑框16").setValue(5);
  opened.get<QSpinBox>(u"编辑框17").setValue(3);
  opened.get<QLineEdit>(u"编辑框4").setText(QStringLiteral(".."));
  opened.click(u"单选框10");
  opened.click(u"选择框19");
  opened.click(u"按钮1");
  EXPECT_EQ(store.pictures.main_width, 800);
  EXPECT_TRUE(store.pictures.limits_colours);
  EXPECT_EQ(store.pictures.colour_width, 400);
  EXPECT_EQ(store.naming.文件夹标题前, "");
  // Eight characters were typed and six are stored: the slash and the last character are gone.
  EXPECT_EQ(store.naming.文件夹标题后, "春季新款上市");
  // The end page was set to 3, below the start page 5, and is raised to it.
  EXPECT_EQ(store.comments.评论结束页, 5);
  // A title of ".." is of no use as a name, so the usual one is stored.
  EXPECT_EQ(store.naming.主图标题, "主图");
  EXPECT_TRUE(store.batch.listing_mode && store.naming.kinds_together);
}
}  // namespace
