/*
 * Checks how file dialogs name new files, which pictures they offer, and how pasted file addresses
 * become paths. The dialogs don't block: they are found as children of a bare widget and answered
 * in code, and the choice arrives in a callback.
 */
#include "app/common/file_dialogs.h"

#include <gtest/gtest.h>

#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QRegularExpression>
#include <algorithm>

#include "platform/gui/text.h"
#include "tests/support/temporary_folder.h"

namespace {

TEST(FileDialogs, ANewFileHasTheEndingAndReplacesNoneUnasked) {
  const TemporaryFolder folder;
  write_file(folder / "old.txt", "");
  write_file(folder / "1.2", "");
  const struct {
    const char *typed, *saved;
    // Whether the completed name already exists. "1.2" is there without an ending, but "1.2.txt"
    // is new, so nothing is asked.
    bool asks = false;
  } cases[] = {{"1.3新品", "1.3新品.txt"}, {"新品.txt", "新品.txt"}, {"新品.TXT", "新品.TXT"},
               {"1.2", "1.2.txt"},         {"old", "old.txt", true}, {"old.txt", "old.txt", true}};
  for (const auto& [typed, saved, asks] : cases) {
    QWidget window;
    Path file;
    choose_new_file(&window, {}, QStringLiteral(".txt"), [&](const Path& chosen) { file = chosen; });
    auto* dialog = window.findChild<QFileDialog*>();
    dialog->selectFile(path_to_qstring(folder / typed));
    // accept() is protected in QFileDialog but public in QDialog, and being virtual it still runs
    // the derived version.
    static_cast<QDialog*>(dialog)->accept();
    auto* question = window.findChild<QMessageBox*>();
    ASSERT_EQ(question != nullptr, asks) << typed;
    if (question) {
      // A refusal keeps the dialog open and chooses nothing. Accepting again asks anew, and the
      // latest question is the last child.
      question->done(QMessageBox::No);
      EXPECT_TRUE(file.empty() && dialog->isVisible());
      static_cast<QDialog*>(dialog)->accept();
      window.findChildren<QMessageBox*>().last()->done(QMessageBox::Yes);
    }
    EXPECT_EQ(file, folder / saved);
  }
}

TEST(FileDialogs, PicturesCanBeChosenWhateverTheirEnding) {
  QWidget window;
  choose_files(&window, {.filter = picture_filter()}, [](const QStringList&) {});
  const auto* dialog = window.findChild<QFileDialog*>();
  EXPECT_EQ(dialog->nameFilters().size(), 1);
  // Cuts a filter such as "Name (*.a *.b)" into its patterns. They are matched with regard to
  // case, so the filter itself has to allow for capitals.
  const QStringList endings =
      dialog->nameFilters().first().split(QRegularExpression(QStringLiteral("[( )]")));
  for (const char* name : {"1.jpeg", "2.webp", "照片.JPG", "LOGO.PNG"}) {
    const auto fits = [&](const QString& ending) {
      return QRegularExpression(QRegularExpression::wildcardToRegularExpression(ending))
          .match(QString::fromUtf8(name))
          .hasMatch();
    };
    EXPECT_TRUE(std::ranges::any_of(endings, fits)) << name;
  }
}

TEST(FileDialogs, CopiedFoldersBecomePaths) {
  QLineEdit box(QStringLiteral("/home/a/Pictures"));
  take_copied_files(&box);
  for (const char* pasted : {"file:///home/a/%E5%9B%BE%20100%25%231", "file:///home/a/图 100%25%231\r\n"}) {
    // Pasted into the middle of the old path, the address must replace all of it. Escapes are
    // decoded once: %25 gives % and %23 gives #.
    box.setCursorPosition(5);
    box.insert(QString::fromUtf8(pasted));
    EXPECT_EQ(box.text(), QStringLiteral("/home/a/图 100%#1"));
  }
}

}  // namespace
