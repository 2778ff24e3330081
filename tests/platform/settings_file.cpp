/*
 * Writes settings files by hand, reads them through SettingsFile and compares what it saves byte
 * for byte. A SettingsFile holds its content in memory: write changes that, save brings it to the
 * disk, and take_edits takes in what others have changed in the file since.
 */
#include "platform/settings_file.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"

TEST(SettingsFile, ReadsWhatWindowsWouldRead) {
  TemporaryFolder folder;
  const Path file = folder / "qvmo_set.ini";
  // Mixes both kinds of line ends, and sets nl26 twice: the first, 750, counts. The quotes keep
  // the blank at the end of 主图.
  ASSERT_TRUE(write_file(file,
                         "; made by hand\r\n"
                         "[Other]\r\nxx8=是\r\n"
                         "\r\n[kolvane]\r\n"
                         "主图标题 =  \"主图 \" \r\n"
                         "NL26=750\nnl26=1\n"
                         ";xx8=是\r\nno value\r\n"
                         "癮=its second byte is a\r\n"
                         "empty="));
  const SettingsFile settings(file);
  const struct {
    View key, value;
  } cases[] = {
      {"主图标题", "主图 "},   {"nl26", "750"}, {"xx8", "missing"},
      {"no value", "missing"}, {"empty", ""},   {"癮", "its second byte is a"},
      {"癆", "missing"},  // its second byte is "A": another character, not another case
  };
  for (const auto& [key, value] : cases) EXPECT_EQ(settings.read("Kolvane", key, "missing"), value) << key;
}

TEST(SettingsFile, KeepsValuesAndForeignLines) {
  TemporaryFolder folder;
  const Path file = folder / "new" / "qvmo_set.ini";
  ASSERT_TRUE(write_file(
      file, "[Kolvane]\r\nfuture key = 1\r\nxx8=否\r\nxx9=是\r\n\r\n; a note\r\n[Later]\r\na=b\r\n"));
  SettingsFile settings(file);
  // Replaces the value in its old place, whatever the case of the key.
  settings.write("kolvane", "XX8", "是");
  // Saved in a further pair of quotes, of which reading removes just one, so blanks and the
  // value's own quotes survive.
  settings.write("Kolvane", "prefix", " \"新\" ");
  settings.write("Kolvane", "quoted", "\"新\"");
  // Line breaks become blanks, or the value would open a section and change xx8.
  settings.write("Kolvane窗口", "text", "a\n[Kolvane]\nxx8=否");
  ASSERT_TRUE(settings.save());

  EXPECT_EQ(read_text(file),
            "[Kolvane]\r\nfuture key = 1\r\nXX8=是\r\nxx9=是\r\n\r\n; a note\r\nprefix=\" \"新\" "
            "\"\r\nquoted=\"\"新\"\"\r\n"
            "[Later]\r\na=b\r\n[Kolvane窗口]\r\ntext=a [Kolvane] xx8=否\r\n");
  for (const SettingsFile& each : {settings, SettingsFile(file)}) {
    EXPECT_EQ(each.read("Kolvane", "prefix"), " \"新\" ");
    EXPECT_EQ(each.read("Kolvane", "quoted"), "\"新\"");
    EXPECT_EQ(each.read("Kolvane", "xx8"), "是");
  }
}

TEST(SettingsFile, TellsWhenItCouldNotBeSaved) {
  TemporaryFolder folder;
  ASSERT_TRUE(write_file(folder / "no folder", "x"));
  SettingsFile settings(folder / "no folder" / "qvmo_set.ini");
  // Succeeds, as there is nothing to write yet.
  EXPECT_TRUE(settings.save());
  settings.write("Kolvane", "a", "b");
  EXPECT_FALSE(settings.save());
  // Fails again: the unsaved change isn't forgotten after the first failure.
  EXPECT_FALSE(settings.save());
}

TEST(SettingsFile, TakesInWhatTheUserWroteMeanwhile) {
  TemporaryFolder folder;
  const Path file = folder / "qvmo_set.ini";
  ASSERT_TRUE(write_file(file, "[Kolvane]\r\na=1\r\nb=1\r\n"));
  SettingsFile settings(file);
  settings.write("Kolvane", "b", "2");
  // The program's own unsaved change is no edit of the user's.
  EXPECT_FALSE(settings.take_edits());
  // The last line is in GBK, the section above it in UTF-8.
  ASSERT_TRUE(write_file(file, "[Kolvane]\na=3\nb=3\n[网址设置]\n" + file_bytes("d=伪\n")));
  EXPECT_TRUE(settings.take_edits());
  EXPECT_FALSE(settings.take_edits());
  ASSERT_TRUE(settings.save());
  // The user's a=3 is taken over, but b stays 2, as the program's unsaved value goes before his.
  EXPECT_EQ(read_text(file), "[Kolvane]\r\na=3\r\nb=2\r\n[网址设置]\r\nd=伪\r\n");
  EXPECT_FALSE(settings.take_edits());
  // An editor may also save as UTF-16, which the first two bytes tell.
  ASSERT_TRUE(write_file(file, "\xFF\xFE" + converted("[Kolvane]\na=伪", "UTF-8", "UTF-16LE").value()));
  EXPECT_TRUE(settings.take_edits());
  EXPECT_EQ(settings.read("Kolvane", "a"), "伪");
}
