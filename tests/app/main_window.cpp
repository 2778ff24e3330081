/*
 * Drives a real MainWindow through its named controls and checks what reaches the screen, the
 * settings file and the folders. The tests work in temporary folders with the settings under
 * config and the lists under data. A Started builds the services and the window on such a folder,
 * and a second one on the same folder stands for the next run. Much of the work happens in the
 * event loop, so a test pumps events with wait_until, or calls quit(), before it looks at a file.
 * A TestShop, where a test needs one, is set up before the window.
 */
#include "app/main_window.h"

#include <gtest/gtest.h>

#include <QAction>
#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QDialog>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QMimeData>
#include <QPushButton>
#include <QSlider>
#include <QSpinBox>
#include <QStandardPaths>

#include "app/advanced_settings.h"
#include "app/albums/album_tools.h"
#include "app/albums/album_window.h"
#include "app/common/link_box.h"
#include "platform/gui/text.h"
#include "tests/app/unnamed_controls.h"
#include "tests/support/desktop_recorder.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_shop.h"

namespace {
// Handles events for at most 20 ms at a stretch until done() holds or 20 seconds are over. done()
// is called once more for the check, so a condition with side effects runs one time more than the
// loop needs it. A timeout fails the test but doesn't end it.
void wait_until(const std::function<bool()>& done) {
  for (QDeadlineTimer limit(20000); !done() && !limit.hasExpired();) QApplication::processEvents({}, 20);
  EXPECT_TRUE(done());
}

// The program as the user has it in front of him; a second one on the same folder is the next start.
struct Started {
  explicit Started(const TemporaryFolder& folder)
      : preferences(folder / "config", folder / "data"),
        window({*http, pages, desktop, preferences, folder / "data"}) {
    window.show();
  }

  template <class Control>
  Control& get(const char16_t* name) {
    // The pointer is used unchecked, so the name must belong to a child of this very type. The
    // search goes down through all levels, which also reaches controls in dialogs that have the
    // window as their parent.
    return *window.findChild<Control*>(QStringView(name).toString());
  }
  QAbstractButton& button(const char16_t* name) { return get<QAbstractButton>(name); }
  bool on(const char16_t* name) { return button(name).isChecked(); }
  LinkBox& box() { return get<LinkBox>(u"编辑框4"); }
  Text status() { return from_qstring(get<QLabel>(u"标签1").text()); }
  // Only a visible dialog counts, so one that was closed but still exists gives null, as does a
  // tool window without this parent.
  QDialog* dialog() {
    const auto all = window.findChildren<QDialog*>();
    const auto open = std::find_if(all.begin(), all.end(), [](const QDialog* d) { return d->isVisible(); });
    return open == all.end() ? nullptr : *open;
  }

  // The order of these members matters: window is initialised from the four above it, so it has to
  // stay last. That also makes it the first to be destroyed.
  std::unique_ptr<Http> http = make_http();
  NoPages pages;
  DesktopRecorder desktop;
  Preferences preferences;
  MainWindow window;
};

class MainWindowTest : public testing::Test {
 protected:
  // Runs before any Started of the test, so the program finds a save folder that is set and
  // exists. Tests that need the very first start use a fresh folder of their own instead.
  MainWindowTest() {
    SettingsFile file(folder / "config/qvmo_set.ini");
    file.write("Kolvane", "保存位置", to_text(folder / "save"));
    file.save();
    make_folders(folder / "save");
  }
  TemporaryFolder folder;
};

TEST_F(MainWindowTest, OptionsAreTheSameAfterARestart) {
  make_folders(folder / "other");
  const auto ticks = [](const Started& program) {
    std::map<std::u16string, bool> all;
    for (const QAbstractButton* box : program.window.findChildren<QAbstractButton*>())
      if (box->isCheckable()) all[box->objectName().toStdU16String()] = box->isChecked();
    // These three are left out of the comparison: the first two close the program or power off
    // after the work, the third picks up copied links.
    for (const char16_t* of_this_day : {u"选择框14", u"选择框15", u"选择框19"}) all.erase(of_this_day);
    return all;
  };
  Started first(folder);
  const auto usual = ticks(first);
  // Boxes follow each other, so the outcome needn't be the exact opposite of the usual state. That
  // is why the next start is compared with what the first window shows after all the toggles.
  for (const auto& [name, on] : usual) first.button(name.c_str()).toggle();
  first.get<QComboBox>(u"组合框1").setCurrentText(QStringLiteral("乘"));
  first.get<QLineEdit>(u"编辑框6").setText(QStringLiteral("-1.5"));
  first.get<QSlider>(u"滑块条1").setValue(700);
  first.get<QSpinBox>(u"编辑框77").setValue(6);
  first.get<QLineEdit>(u"编辑框2").setText(path_to_qstring(folder / "other"));
  // Not closed in order: what was changed is stored by now.
  wait_until([&] { return SettingsFile(folder / "config/qvmo_set.ini").read("Kolvane", "皮肤") == "6"; });

  Started next(folder);
  EXPECT_EQ(ticks(next), ticks(first));
  // Without this the test would also pass if no toggle had any effect.
  EXPECT_NE(ticks(next), usual);
  EXPECT_EQ(next.get<QComboBox>(u"组合框1").currentText(), QStringLiteral("乘"));
  // The sign is not kept: "-1.5" was entered above.
  EXPECT_EQ(next.get<QLineEdit>(u"编辑框6").text(), QStringLiteral("1.5"));
  EXPECT_EQ(next.get<QSlider>(u"滑块条1").value(), 700);
  EXPECT_EQ(next.get<QSpinBox>(u"编辑框77").value(), 6);
  EXPECT_EQ(next.get<QLineEdit>(u"编辑框2").text(), path_to_qstring(folder / "other"));
}

TEST_F(MainWindowTest, AdvancedSettingsShowTheHistoryAndTellWhetherTheyWereSaved) {
  write_file(folder / "data" / to_path("历史下图.txt"), "2024-3-5 7:4:9 http://a.com/1\r\n");
  // The first round can save, the second can't. The message box must appear only in the first, and
  // the status line must complain only in the second.
  for (const bool writable : {true, false}) {
    Started program(folder);
    // A folder in place of the file makes the write fail. It is put there after the program has
    // started, so the settings were still read in the normal way.
    if (!writable) {
      std::filesystem::remove(folder / "config/qvmo_set.ini");
      make_folders(folder / "config/qvmo_set.ini");
    }
    program.button(u"按钮8").click();
    auto& settings = *program.window.findChild<AdvancedSettings*>();
    settings.findChild<QPushButton*>(QStringLiteral("超级按钮1"))->click();
    EXPECT_TRUE(settings.findChild<QPlainTextEdit*>()->toPlainText().contains(QStringLiteral("a.com/1")));
    program.button(u"选择框9").click();
    settings.findChild<QPushButton*>(QStringLiteral("按钮1"))->click();
    const auto* told = program.window.findChild<QMessageBox*>();
    // told is null when no message box was made, which counts as not told.
    EXPECT_EQ(told && told->text() == QStringLiteral("保存设置成功！"), writable);
    EXPECT_EQ(contains(program.status(), "设置无法保存"), !writable);
  }
}

TEST_F(MainWindowTest, ReviewSettingsOpenOnceAndKeepWhatIsUsable) {
  write_file(folder / "data/Exclude.txt", "广告");
  Started program(folder);
  auto& entry = program.get<QAction>(u"review_settings");
  entry.trigger();
  entry.trigger();
  // Two triggers must give one dialog. The check stops the test here if it fails, since the next
  // line uses the dialog without looking.
  ASSERT_EQ(program.window.findChildren<QDialog*>().size(), 1);
  QDialog& settings = *program.dialog();
  // The other settings are saved while the review dialog is open. When that one is saved later, it
  // must write only its own values and not put back the older state it was opened with.
  program.button(u"按钮8").click();
  auto& advanced = *program.window.findChild<AdvancedSettings*>();
  advanced.findChild<QCheckBox*>(QStringLiteral("选择框38"))->click();
  advanced.findChild<QPushButton*>(QStringLiteral("按钮1"))->click();
  auto& words = *settings.findChild<QPlainTextEdit*>();
  // Added below the stored 广告. Blanks around a word go, the empty line goes and the second 广告
  // goes, but 好评 stays although it is a part of 好评返现. Five words are left, in the order of entry.
  words.appendPlainText(QStringLiteral(" 好评返现 \n\n好评\n广告\n👍\n好👍"));
  settings.findChild<QSpinBox*>(QStringLiteral("编辑框16"))->setValue(4);
  // The last page lies before the first one, 2 against 4, and is raised to 4 when the dialog is
  // saved.
  settings.findChild<QSpinBox*>(QStringLiteral("编辑框17"))->setValue(2);
  settings.findChild<QPushButton*>(QStringLiteral("按钮1"))->click();
  program.window.quit();
  // Reads the folder anew, so the values below come from the files and not from the memory of the
  // window that has quit.
  const Preferences kept(folder / "config", folder / "data");
  EXPECT_EQ(kept.store.exclude_words, "广告\r\n好评返现\r\n好评\r\n👍\r\n好👍");
  EXPECT_EQ(kept.store.comments.评论开始页, 4);
  EXPECT_EQ(kept.store.comments.评论结束页, 4);
  EXPECT_TRUE(kept.store.batch.passes_over_checks);  // set in the other window meanwhile
}

TEST_F(MainWindowTest, SettingsThatTheUserEditsByHandAreTakenIn) {
  write_file(folder / "data/Exclude.txt", "广告");
  Started program(folder);
  const Path file = folder / "config/qvmo_set.ini";
  // Loads the file, changes one key and writes it back while the program runs, as a text editor
  // would. The site address has a section of its own; the other keys used here share one.
  const auto edit = [&](View key, View value) {
    SettingsFile by_hand(file);
    by_hand.write(key == "官方网站" ? "网址设置" : "Kolvane", key, value);
    ASSERT_TRUE(by_hand.save());
  };
  // The program writes its file after the start. Editing before that would leave it open which of
  // the two writes came last.
  wait_until([&] { return !SettingsFile(file).read("Kolvane", "下载主图").empty(); });
  edit("官方网站", "https://example.com");
  edit("下载视频", "是");
  edit("xx9", "是");
  write_file(folder / "data/Exclude.txt", "好评");
  program.button(u"选择框6").click();  // writes the file
  // The click makes the program write its own file. That write must take in the edits made by hand
  // first: xx9, the word list and the ticked video box all have to survive it.
  wait_until([&] { return SettingsFile(file).read("Kolvane", "下载其他图") == "是"; });
  EXPECT_EQ(SettingsFile(file).read("Kolvane", "xx9"), "是");
  EXPECT_EQ(read_file(folder / "data/Exclude.txt"), "好评");
  EXPECT_TRUE(program.on(u"选择框18") && program.on(u"选择框6"));
  program.get<QAction>(u"open_site").trigger();
  EXPECT_EQ(program.desktop.pages, std::vector<Text>{"https://example.com"});

  // No write by the program lies between this edit and the opening of the window, so opening it
  // must take in the file as well.
  edit("xx10", "是");
  program.button(u"按钮8").click();
  auto& advanced = *program.window.findChild<AdvancedSettings*>();
  EXPECT_TRUE(advanced.findChild<QCheckBox*>(QStringLiteral("选择框10"))->isChecked());
}

TEST_F(MainWindowTest, PictureToolsOpenFromTheirButtonsAndKeepTheirSettings) {
  Started program(folder);
  program.button(u"按钮11").click();
  program.dialog()->findChild<QSpinBox*>(QStringLiteral("编辑框11"))->setValue(20);
  program.dialog()->findChild<QPushButton*>(QStringLiteral("按钮2"))->click();
  EXPECT_EQ(program.preferences.snapshot().watermark.font_size, 20);

  // Clicks the button and counts the stitch windows among all top-level windows. The second click
  // must bring back the existing one, so the count stays at 1.
  const auto open = [&] {
    program.button(u"按钮10").click();
    const QWidgetList all = QApplication::topLevelWidgets();
    return std::count_if(all.begin(), all.end(),
                         [](auto* w) { return w->objectName() == u"StitchWindowForm"; });
  };
  EXPECT_EQ(open(), 1);
  EXPECT_EQ(open(), 1);
  program.window.quit();
  const SettingsFile file(folder / "config/qvmo_set.ini");
  EXPECT_EQ(file.read("下图水印", "字号"), "20");
  // Nothing was entered in the stitch window, so its folder is the one of the main window.
  EXPECT_EQ(file.read("长图设置", "saveurl"), to_text(folder / "save"));
}

TEST_F(MainWindowTest, SaveFolderOfAnAbsentDiskIsKept) {
  // Renaming the folder makes the stored path lead nowhere, as with a disk that is not plugged in.
  std::filesystem::rename(folder / "save", folder / "unplugged");
  {
    Started program(folder);
    wait_until([&] { return contains(program.status(), to_text(folder / "save")); });
    EXPECT_NE(program.get<QLineEdit>(u"编辑框2").text(), path_to_qstring(folder / "save"));
    program.button(u"选择框6").click();
    program.window.quit();
  }
  // With the folder back, the next start shows it again, and the option changed in the meantime
  // was kept too.
  std::filesystem::rename(folder / "unplugged", folder / "save");
  Started next(folder);
  EXPECT_TRUE(next.on(u"选择框6"));
  EXPECT_EQ(next.get<QLineEdit>(u"编辑框2").text(), path_to_qstring(folder / "save"));
}

TEST_F(MainWindowTest, PicturesGoWhereTheUserKeepsThem) {
  const TemporaryFolder fresh;
  Started program(fresh);
  auto& typed = program.get<QLineEdit>(u"编辑框2");
  EXPECT_EQ(typed.text(), QStandardPaths::writableLocation(QStandardPaths::PicturesLocation));
  // The field keeps the text as typed, while the option holds the full path. Both "~/shop" and a
  // bare name are taken from the home folder: "我的下图" becomes 我的下图 below home, not below the
  // working directory.
  for (const auto& [text, folder] : {std::pair("~/shop", "shop"), std::pair("我的下图", "我的下图")}) {
    typed.setText(to_qstring(text));
    // setText() doesn't emit this signal by itself, so the end of typing has to be signalled by
    // hand.
    emit typed.editingFinished();
    EXPECT_EQ(typed.text(), to_qstring(text));
    EXPECT_EQ(program.preferences.options.save_folder, path_from_qstring(QDir::homePath()) / to_path(folder));
  }
}

TEST_F(MainWindowTest, WarnsWhenItRunsInsideAnArchive) {
  const TemporaryFolder fresh;
  const QString before = QDir::currentPath();
  make_folders(fresh / "Rar$EX01");
  // The name looks like the folder an archiver unpacks to when a program is started from within
  // the archive. The working directory belongs to the whole process, so it is put back at the end
  // for the tests that follow.
  ASSERT_TRUE(QDir::setCurrent(path_to_qstring(fresh / "Rar$EX01")));
  {
    Started program(fresh);
    wait_until([&] { return program.dialog() != nullptr; });
  }
  QDir::setCurrent(before);
}

TEST_F(MainWindowTest, OptionsFollowEachOther) {
  using Names = std::vector<const char16_t*>;
  // Boxes are clicked in the given order from the state of a first start; those that a case
  // doesn't list are not checked. For example, 选择框2 and 选择框3 exclude each other: after both clicks
  // only the later one is on. The last two cases click the same four boxes and differ only in the
  // place of 选择框18: clicked first it ends on, clicked last it ends off.
  const struct {
    Names clicked, on, off;
  } cases[] = {
      {{u"选择框5"}, {}, {u"选择框3", u"选择框4"}},
      {{u"选择框5", u"选择框4"}, {u"选择框5", u"选择框4"}, {u"选择框3"}},
      {{u"选择框5", u"选择框3"}, {u"选择框5", u"选择框3"}, {u"选择框4"}},
      {{u"选择框2"}, {u"选择框5"}, {u"选择框3", u"选择框7"}},
      {{u"选择框2", u"选择框7"}, {u"选择框2", u"选择框7"}, {u"选择框3"}},
      {{u"选择框2", u"选择框3"}, {u"选择框3"}, {u"选择框2", u"选择框7"}},
      {{u"选择框18", u"选择框5", u"选择框13", u"选择框1"}, {u"选择框18"}, {}},
      {{u"选择框5", u"选择框13", u"选择框1", u"选择框18"}, {}, {u"选择框18"}},
  };
  for (const auto& [clicked, on, off] : cases) {
    const TemporaryFolder fresh;
    Started program(fresh);
    for (const char16_t* name : clicked) program.button(name).click();
    for (const char16_t* name : on) EXPECT_TRUE(program.on(name)) << std::string(QStringView(name).toUtf8());
    for (const char16_t* name : off)
      EXPECT_FALSE(program.on(name)) << std::string(QStringView(name).toUtf8());
    // These controls belong to the data package, so in every case they are enabled exactly when
    // its box is on, and the stored option says the same.
    for (const char16_t* name : {u"单选框1", u"选择框17", u"编辑框6"})
      EXPECT_EQ(program.get<QWidget>(name).isEnabled(), program.on(u"选择框3"));
    EXPECT_EQ(program.preferences.options.csv_package, program.on(u"选择框3"));
  }
}

TEST_F(MainWindowTest, BoxesStandAsTheyWereStored) {
  // Replaces the file of the fixture with a mix that clicks wouldn't lead to. Reading it must not
  // set off the rules by which boxes follow each other, so 选择框4 and 选择框7 stay on; the package
  // alone is refused.
  write_file(folder / "config/qvmo_set.ini",
             "[Kolvane]\r\n智能分类保存=否\r\n下载细节图=否\r\n导出CSV数据包=是\r\n");
  Started program(folder);
  program.button(u"选择框6").click();  // no other box follows it
  for (const char16_t* name : {u"选择框4", u"选择框7"}) EXPECT_TRUE(program.on(name));
  EXPECT_FALSE(program.on(u"选择框3") || program.preferences.options.csv_package)
      << "there is no package without its description";
}

TEST(PreferencesTest, AreReadAnewOnlyAfterAnEdit) {
  const TemporaryFolder folder;
  write_text(folder / "Exclude.txt", "广告");
  Preferences preferences(folder / "config", folder.path());
  int edits = 0;
  preferences.edited = [&] { ++edits; };
  // Nothing has changed since the constructor read the file, so the callback stays silent.
  preferences.take_edits();
  EXPECT_EQ(edits, 0);
  write_file(folder / "Exclude.txt", "好评");  // as editors write it today
  // The first call finds the new text and reports it; the second, right after it, has nothing left
  // to report. So the count is 1.
  preferences.take_edits();
  preferences.take_edits();
  EXPECT_EQ(edits, 1);
  EXPECT_EQ(preferences.store.exclude_words, "好评");
}

TEST_F(MainWindowTest, LinkListIsThereAtTheNextStart) {
  write_file(folder / "data/url.txt", "http://a.com/1\r\nhttp://a.com/2");
  Started first(folder);
  EXPECT_EQ(first.box().toPlainText(), QStringLiteral("http://a.com/1\nhttp://a.com/2"));
  first.box().appendPlainText(QStringLiteral("http://a.com/thời-trang?id=3"));
  // It is stored even when the list never rests.
  wait_until([&] {
    // Each turn adds a link and removes it again, so the list changes all the time. A save that
    // only waits for a pause would never come, and id=3 would not get into the file.
    first.box().add_links({"http://a.com/4"});
    first.box().remove_link("http://a.com/4");
    return read_file(folder / "data/url.txt")->find("id=3") != Bytes::npos;
  });
  EXPECT_FALSE(first.box().add_links({"http://a.com/thời-trang?id=3"})) << "it is copied once more";
  Started next(folder);
  // The address typed with ờ is given out in its escaped form: U+1EDD is E1 BB 9D in UTF-8.
  EXPECT_EQ(next.box().list(), "http://a.com/1\nhttp://a.com/2\nhttp://a.com/th%E1%BB%9Di-trang?id=3\n");
}

TEST_F(MainWindowTest, WhatTheProgramDoesToTheListCanBeTakenBack) {
  const QString list = QStringLiteral("http://a.com/1\nhttp://a.com/2\nhttp://a.com/1");
  Started program(folder);
  LinkBox& box = program.box();
  box.setPlainText(list);
  // Sends the loss of focus straight to the box, since the reason decides: switching to another
  // program leaves the list alone, moving on with Tab tidies it.
  const auto leave = [&](Qt::FocusReason reason) {
    QFocusEvent event(QEvent::FocusOut, reason);
    QApplication::sendEvent(&box, &event);
  };
  leave(Qt::ActiveWindowFocusReason);  // to copy the next link in the browser
  EXPECT_EQ(box.toPlainText(), list);
  // Every case starts from the same three lines, because the undo of the case before has restored
  // them. Tidying drops the third line as a repeat of the first. The finished link is found
  // although its line says http and not https. Of the two copied links only number 3 is new, so
  // one line is added.
  const struct {
    const char* what;
    std::function<void()> change;
    const char16_t* after;
  } cases[] = {
      {"emptied", [&] { program.button(u"按钮12").click(); }, u""},
      {"tidied", [&] { leave(Qt::TabFocusReason); }, u"http://a.com/1\nhttp://a.com/2"},
      {"finished", [&] { box.remove_link("https://a.com/2"); }, u"http://a.com/1\nhttp://a.com/1"},
      {"copied",
       [&] {
         box.add_links({"http://a.com/2", "http://a.com/3"});
       },
       u"http://a.com/1\nhttp://a.com/2\nhttp://a.com/1\nhttp://a.com/3"},
  };
  for (const auto& [what, change, after] : cases) {
    change();
    EXPECT_EQ(box.toPlainText().trimmed(), QStringView(after).toString()) << what;
    // One single undo must be enough, so each change has to be one step in the history of the box,
    // however many lines it touches.
    box.undo();
    EXPECT_EQ(box.toPlainText(), list) << what;
  }
}

TEST_F(MainWindowTest, PastedAndCopiedLinksGetLinesOfTheirOwn) {
  Started program(folder);
  LinkBox& box = program.box();
  QMimeData pasted;
  pasted.setText(QStringLiteral("https://a.com/1"));
  // Neither text ends in a line break, so the box has to add one between the two links. The emoji
  // behind the second is no part of the address and is cut off.
  box.take(&pasted);
  pasted.setText(QStringLiteral("https://a.com/2😊"));
  box.take(&pasted);
  program.button(u"选择框19").click();
  program.desktop.copied = "看看这个 https://a.com/3 很不错";
  // Sent twice for one copy: the same link must be added only once. The text comes from
  // desktop.copied, not from the real clipboard.
  emit QGuiApplication::clipboard()->dataChanged();
  emit QGuiApplication::clipboard()->dataChanged();
  EXPECT_EQ(box.toPlainText().trimmed(), QStringLiteral("https://a.com/1\nhttps://a.com/2\nhttps://a.com/3"));

  // Products that were marked in a browser.
  box.setPlainText(QStringLiteral("https://a.com/1"));
  box.moveCursor(QTextCursor::End);
  pasted.setText(QStringLiteral("连衣裙\n¥99\n"));
  // When the data holds both forms, the link in the HTML wins over the visible words, which
  // contain no address. The letter filled in here comes out escaped in the list.
  pasted.setHtml(
      QStringLiteral("<a href=\"https://a.com/th%1i?id=2\">连衣裙</a><p>¥99</p>").arg(QChar(0x1EDD)));
  box.take(&pasted);
  EXPECT_EQ(box.toPlainText(), QStringLiteral("https://a.com/1\nhttps://a.com/th%E1%BB%9Di?id=2"));
  box.moveCursor(QTextCursor::Start);
  // The cursor now stands behind the "h" of the first link. A whole link must not split that line,
  // so it goes on a line below it.
  box.moveCursor(QTextCursor::Right);  // as a drop in the middle of a line
  // Removes the HTML of the paste before, which would otherwise still be offered along with the
  // new text.
  pasted.clear();
  pasted.setText(QStringLiteral("https://a.com/3 "));
  box.take(&pasted);
  EXPECT_TRUE(box.toPlainText().startsWith(QStringLiteral("https://a.com/1\nhttps://a.com/3\n")));
  box.moveCursor(QTextCursor::Start);
  pasted.clear();
  pasted.setText(QStringLiteral("5"));  // a piece of an address, to mend it by hand
  box.moveCursor(QTextCursor::EndOfLine);
  // Text without a link is inserted at the cursor as it is: ".../1" and "5" make ".../15".
  box.take(&pasted);
  EXPECT_TRUE(box.toPlainText().startsWith(QStringLiteral("https://a.com/15\n")));
}

TEST_F(MainWindowTest, LinksMayBeDroppedAnywhere) {
  Started program(folder);
  QMimeData link;
  link.setUrls({QUrl(QStringLiteral("https://a.com/1"))});
  // The place lies over the folder field, but the events go to the window. The field must refuse
  // drops itself, or it would take the link as its own text.
  const QPoint place = program.get<QLineEdit>(u"编辑框2").geometry().center();
  QDragEnterEvent enter(place, Qt::CopyAction, &link, Qt::LeftButton, Qt::NoModifier);
  QApplication::sendEvent(&program.window, &enter);
  QDropEvent drop(place, Qt::CopyAction, &link, Qt::LeftButton, Qt::NoModifier);
  QApplication::sendEvent(&program.window, &drop);
  EXPECT_TRUE(program.window.acceptDrops() && enter.isAccepted());
  EXPECT_FALSE(program.get<QLineEdit>(u"编辑框2").acceptDrops());
  EXPECT_EQ(program.box().list(), "https://a.com/1");

  write_file(folder / "list.txt", "https://a.com/2");
  // A text file is dropped here and not a web address. Its lines replace the whole list, which is
  // why the status line points to Ctrl+Z and one undo brings the old list back.
  link.setUrls({QUrl::fromLocalFile(QString::fromStdString(folder / "list.txt"))});
  program.box().take(&link);
  EXPECT_EQ(program.box().list(), "https://a.com/2\n");
  EXPECT_TRUE(program.get<QLabel>(u"标签1").text().contains(QStringLiteral("Ctrl+Z")));
  program.box().undo();
  EXPECT_EQ(program.box().list(), "https://a.com/1");
}

TEST_F(MainWindowTest, OnlyTheFinishedLineGoes) {
  const QString list = QStringLiteral("http://a.com/12\nhttps://a.com/1\nhttp://a.com/1\nhttps://a.com/2");
  // A line must match as a whole, so ".../1" never takes ".../12" and an address that is only a
  // beginning removes nothing. The line with the same scheme is preferred: the first case takes
  // the third line and passes over the https one. Only when there is none does the other scheme
  // count, as in the second and third case.
  const struct {
    View link;
    Text removed;
  } cases[] = {{"http://a.com/1", "http://a.com/1"},
               {"https://a.com/12", "http://a.com/12"},
               {"http://a.com/2", "https://a.com/2"},
               {"http://a.com/", ""}};
  Started program(folder);
  LinkBox& box = program.box();
  for (const auto& [link, removed] : cases) {
    box.setPlainText(list);
    EXPECT_EQ(box.remove_link(link), removed);
    EXPECT_EQ(box.document()->blockCount(), removed.empty() ? 4 : 3);
    EXPECT_FALSE(box.toPlainText().split(u'\n').contains(to_qstring(removed)) && !removed.empty());
  }

  // Two headings with the same name, each with its own links. Once the second one has lost both
  // links its heading goes too, while the first keeps its heading and link.
  const QString folder_line = QStringLiteral("-------->A<--------\n");
  box.setPlainText(folder_line + QStringLiteral("http://a.com/1\n") + folder_line +
                   QStringLiteral("http://a.com/2\nhttp://a.com/3"));
  box.remove_link("http://a.com/2");
  box.remove_link("http://a.com/3");  // the last one of its folder
  EXPECT_EQ(box.toPlainText(), folder_line + QStringLiteral("http://a.com/1"));
}

TEST_F(MainWindowTest, ClosingAsksWaitsOrQuits) {
  enum class Then { asks, waits, quits };
  // With nothing remembered, closing asks whether a batch runs or not. "a" waits for a running
  // batch and quits at once without one; "b" quits in either case.
  const struct {
    View remembered;
    bool batch_runs;
    Then then;
  } cases[] = {{"", false, Then::asks},  {"", true, Then::asks},    {"a", false, Then::quits},
               {"a", true, Then::waits}, {"b", false, Then::quits}, {"b", true, Then::quits}};
  TestShop shop;
  // The reply takes two seconds, so the batch is still at work when the window is closed right
  // after the start.
  shop.answer("img.example.com/1.jpg",
              {.body = "picture", .type = "image/jpeg", .delay = std::chrono::seconds(2)});
  for (const auto& [remembered, batch_runs, then] : cases) {
    Started program(folder);
    program.preferences.store.batch.关闭方式 = remembered;
    program.box().setPlainText(QStringLiteral("http://img.example.com/1.jpg"));
    if (batch_runs) program.button(u"按钮2").click();
    program.window.close();
    EXPECT_EQ(program.dialog() != nullptr, then == Then::asks) << remembered << batch_runs;
    // Waiting means that the window stays open and ticks the box for closing after the work.
    EXPECT_EQ(program.on(u"选择框14"), then == Then::waits) << remembered << batch_runs;
    EXPECT_EQ(program.window.isHidden(), then == Then::quits) << remembered << batch_runs;
    EXPECT_TRUE(program.window.finish());
  }
}

TEST_F(MainWindowTest, WhatIsTickedHappensOnceNothingIsAtWork) {
  const char16_t *close_program = u"选择框14", *power_off = u"选择框15";
  // What was ticked happens only after a batch that ran to its end, and not before the album is
  // done too. Stopping the batch or unticking the box calls it off, and an album alone, as in the
  // last case, doesn't set it off.
  const struct {
    const char16_t* ticked;
    bool has_batch, stops_batch, called_off, closes;
    int power_offs;
  } cases[] = {{close_program, true, false, false, true, 0},
               {power_off, true, false, false, false, 1},
               {close_program, true, false, true, false, 0},
               {close_program, true, true, false, false, 0},
               {close_program, false, false, false, false, 0}};
  TestShop shop;
  // This reply never gets finished, so the album stays at work until its button is clicked again.
  shop.answer("api.huaban.com/v3/boards/77", {.body = "{", .fault = Reply::Fault::stall});
  for (const auto& [ticked, has_batch, stops_batch, called_off, closes, power_offs] : cases) {
    Started program(folder);
    program.get<QAction>(u"huaban_pictures").trigger();
    auto& album = *program.window.findChild<AlbumWindow*>();
    auto& download = *album.findChild<QPushButton*>(QStringLiteral("按钮1"));
    album.findChild<LinkBox*>()->set_list("https://huaban.com/boards/77/");
    download.click();
    program.button(ticked).click();
    program.box().setPlainText(QStringLiteral("http://img.example.com/1.jpg"));
    if (has_batch) program.button(u"按钮2").click();
    if (stops_batch) program.button(u"按钮2").click();
    // The list is enabled again when the batch is over; without a batch it was never disabled and
    // this returns at once. The album is still at work, so nothing may have closed or powered off
    // yet.
    wait_until([&] { return program.box().isEnabled(); });
    EXPECT_TRUE(album.is_working() && program.window.isVisible());
    EXPECT_EQ(program.desktop.power_offs, 0);
    EXPECT_EQ(contains(program.status(), "自动关闭"), has_batch && !stops_batch) << program.status();
    if (called_off) program.button(ticked).click();
    download.click();  // stops it
    wait_until([&] { return !album.is_working(); });
    // Gives what follows the end of the album one more round of events. Otherwise the cases where
    // nothing should happen would be checked too early.
    QApplication::processEvents();
    EXPECT_EQ(program.window.isHidden(), closes);
    EXPECT_EQ(program.desktop.power_offs, power_offs);
    EXPECT_FALSE(contains(program.status(), "自动关闭") && !closes) << program.status();
  }
}

TEST_F(MainWindowTest, ComesBackAsItWasAndBehindWhatIsInFront) {
  Started program(folder);
  const QRect place(40, 50, 900, 700);
  program.window.setGeometry(place);
  program.get<QWidget>(u"编辑框6").setFocus();
  // Some desktops reset the place, state and focus of a window while it is hidden. Doing the same
  // here shows whether the window remembers them itself and doesn't ask for them when it returns.
  const auto hidden_as_desktops_do_it = [&] {
    EXPECT_TRUE(program.window.isHidden());
    program.window.move(0, 0);
    program.window.setWindowState(Qt::WindowNoState);
    program.window.setFocus();
  };
  // The tool in front has to be the active window again, with the main window visible behind it
  // and its focus still on the field chosen above.
  const auto comes_back = [&](const QWidget& in_front) {
    wait_until([&] { return QApplication::activeWindow() == &in_front; });
    EXPECT_TRUE(program.window.isVisible());
    EXPECT_EQ(program.window.focusWidget(), &program.get<QWidget>(u"编辑框6"));
  };
  for (const char16_t* tool : {u"按钮10", u"按钮4"}) {
    program.button(tool).click();
    wait_until(
        [&] { return QApplication::activeWindow() && QApplication::activeWindow() != &program.window; });
    QWidget& window = *QApplication::activeWindow();
    for (const bool maximized : {false, true}) {
      program.window.setWindowState(maximized ? Qt::WindowMaximized : Qt::WindowNoState);
      // Minimising the tool hides the main window along with it.
      window.showMinimized();
      hidden_as_desktops_do_it();
      // Saved while hidden, when the window itself has already lost its state. The file must hold
      // what the user last saw: a width of 900, or -1 for maximized.
      program.window.save();
      EXPECT_EQ(SettingsFile(folder / "config/qvmo_set.ini").read("Kolvane窗口", "宽度"),
                maximized ? "-1" : "900");
      window.showNormal();
      comes_back(window);
      EXPECT_EQ(program.window.isMaximized(), maximized);
    }
    program.window.setWindowState(Qt::WindowNoState);
    EXPECT_EQ(program.window.geometry(), place);
    window.close();
  }

  program.button(u"按钮8").click();
  auto& settings = *program.window.findChild<AdvancedSettings*>();
  settings.findChild<QPushButton*>(QStringLiteral("超级按钮1"))->click();
  // Three windows now lie on top of each other: the main window, the settings and the message.
  // show_up() must bring back the message as the active one, and closing it must lead to the
  // settings and not straight to the main window.
  auto& told = *settings.findChild<QMessageBox*>();
  program.window.hide();
  hidden_as_desktops_do_it();
  program.window.show_up();
  comes_back(told);
  told.accept();
  EXPECT_EQ(QApplication::activeModalWidget(), &settings);
}

TEST_F(MainWindowTest, LinksThatCannotBeSavedHoldTheWindow) {
  Started program(folder);
  // With this choice the window would close without a word, as tested above, so the question that
  // appears can only come from the failed save.
  program.preferences.store.batch.关闭方式 = "b";
  make_folders(folder / "data/url.txt");  // can't be written, as on a full disk
  program.box().setPlainText(QStringLiteral("http://a.com/1"));
  program.window.close();
  auto* question = qobject_cast<QMessageBox*>(program.dialog());
  ASSERT_TRUE(question && program.window.isVisible());
  question->button(QMessageBox::Yes)->click();
  EXPECT_TRUE(program.window.isHidden());
}

TEST_F(MainWindowTest, EveryAlbumSiteHasItsEntryInTheMenu) {
  Started program(folder);
  const QList<QAction*> entries = program.get<QMenu>(u"tools_menu").actions();
  for (const AlbumTool& tool : album_tools()) {
    const QString entry = QStringView(tool.entry).toString();
    // A site without an action gives a null pointer here, which is not among the entries and so
    // fails. actions() lists only the menu itself, so an entry in a submenu fails as well.
    EXPECT_TRUE(entries.contains(program.window.findChild<QAction*>(entry))) << entry.toStdString();
  }
}

TEST_F(MainWindowTest, AlbumLinksOfTheListGoToTheirWindow) {
  Started program(folder);
  program.box().setPlainText(
      QStringLiteral("http://a.com/1\nhttps://anna.x.yupoo.com/albums\nhttps://b.x.yupoo.com/albums"));
  program.button(u"按钮7").click();
  ASSERT_TRUE(program.dialog());
  // The ordinary link is passed over, and of the two album links the first one is filled in.
  EXPECT_EQ(program.dialog()->findChild<QLineEdit*>()->text(),
            QStringLiteral("https://anna.x.yupoo.com/albums"));
}

TEST_F(MainWindowTest, EveryControlTellsItsNameToScreenReaders) {
  Started program(folder);
  EXPECT_EQ(unnamed_controls(program.window), "");
  EXPECT_EQ(program.window.findChildren<QPlainTextEdit*>().size(), 1);  // the link list is easy to find
}

TEST_F(MainWindowTest, StartButtonStaysInSightOnASmallScreen) {
  Started program(folder);
  QWidget& button = program.get<QWidget>(u"按钮2");
  // The large size comes twice, to see that the window also recovers from the small one. Were its
  // minimum larger than 630 × 360, the window would not take that size and the first check would
  // fail.
  for (const QSize& size : {QSize(1100, 700), QSize(630, 360), QSize(1100, 700)}) {  // at 200 %: 1280 × 800
    program.window.resize(size);
    QApplication::processEvents();
    EXPECT_EQ(program.window.size(), size);
    // Equal only when no edge of the button is cut off or covered.
    EXPECT_EQ(button.visibleRegion().boundingRect(), button.rect()) << size.width();
  }
}

TEST_F(MainWindowTest, EveryToolFitsOnASmallScreen) {
  Started program(folder);
  int opened = 0;
  for (QAction* tool : program.get<QMenu>(u"tools_menu").actions()) {
    if (tool->menu() || tool->isSeparator()) continue;
    tool->trigger();
    QApplication::processEvents();
    // Each window is closed before the next tool is opened, so it is counted once.
    for (QWidget* window : QApplication::topLevelWidgets()) {
      if (!window->isVisible() || window == &program.window) continue;
      ++opened;
      const QSize least = window->minimumSizeHint(), room(630, 360);  // at 200 %: 1280 × 800
      // Holds only if both sides fit: 640 × 300 would be cut to 630 × 300 and differ from itself.
      EXPECT_EQ(least.boundedTo(room), least) << window->windowTitle().toStdString();
      window->close();
    }
  }
  // Guards against a loop that finds hardly anything to check and passes for that reason.
  EXPECT_GT(opened, 10);
}

TEST_F(MainWindowTest, NewerVersionsAreOfferedAsTheUserWants) {
  const struct {
    View newest, never;
    bool asked, offered;
  } cases[] = {
      {"9.0.2.10", "否", true, true}, {"9.0.2.2", "否", true, false}, {"9.0.2.10", "是", false, false}};
  for (const auto& [newest, never, asked, offered] : cases) {
    TestShop shop;
    shop.answer("example.com/version.txt", {.body = Text(newest)});
    SettingsFile file(folder / "config/qvmo_set.ini");
    file.write("网址设置", "更新地址", "https://example.com");
    file.write("网址设置", "更新公钥", "AAAA");
    file.write("Kolvane", "dd5", never);
    file.save();
    Started program(folder);
    if (asked) wait_until([&] { return shop.requests_for("example.com/version.txt") == 1; });
    // A dialog that should not come can't be waited for, so the events run another 200 ms to give
    // a wrong one time to appear.
    for (QDeadlineTimer limit(200); !limit.hasExpired();) QApplication::processEvents({}, 20);
    EXPECT_EQ(program.dialog() != nullptr, offered) << newest << never;
    EXPECT_EQ(shop.requests_for("example.com/version.txt"), asked);
  }
}

TEST_F(MainWindowTest, ABatchRunsFromTheButton) {
  TestShop shop;
  // Only this picture fails; the other link of the batch is answered with a picture.
  shop.answer("img.example.com/gone.jpg", {.status = 404});
  Started program(folder);
  program.button(u"选择框10").click();
  program.box().setPlainText(QStringLiteral(
      "-------->春季<--------\nhttps://img.example.com/a.jpg\nhttps://img.example.com/gone.jpg"));
  // The list has the focus when it gets disabled. The focus must go to the button, which now stops
  // the batch, and return to the list at the end, so that the keyboard keeps working.
  program.box().setFocus();
  program.button(u"按钮2").click();
  EXPECT_EQ(program.button(u"按钮2").text(), QStringLiteral("停止"));
  EXPECT_FALSE(program.box().isEnabled());
  EXPECT_EQ(program.window.focusWidget(), &program.button(u"按钮2"));
  wait_until([&] { return program.box().isEnabled(); });
  EXPECT_EQ(program.window.focusWidget(), &program.box());

  // The finished link is gone, while the failed one stays for another try, still under the heading
  // of its folder.
  EXPECT_EQ(program.box().toPlainText(),
            QStringLiteral("-------->春季<--------\nhttps://img.example.com/gone.jpg"));
  EXPECT_NE(program.status().find("1个链接下载失败"), Text::npos) << program.status();
  // Looks through all levels below the save folder. A count of 1 means that the picture lies in
  // the folder named by the heading and was stored just once.
  int pictures = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder / "save"))
    pictures +=
        entry.path().filename() == "a.jpg" && entry.path().parent_path().filename() == to_path("春季");
  EXPECT_EQ(pictures, 1);
}
}  // namespace
