#include "visit/own_files.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"
#include "visit/folder_book.h"

namespace {

TEST(OwnFiles, AreKnownUntilTheUserChangesThem) {
  const TemporaryFolder folder;
  const Path notes = folder / "notes";
  Outcome outcome;
  OwnFiles files(outcome, OwnFiles::Names::renewed);
  files.open(notes, folder.path());
  for (const char* name : {"1.jpg", "2.jpg", "3.jpg"})
    EXPECT_EQ(files
                  .save(folder / name, {.kind = PictureKind::main, .url = "http://a.cn/" + Text(name)},
                        {.bytes = "picture"})
                  .file,
              folder / name);
  write_file(folder / "2.jpg", "edited");
  remove_file(folder / "3.jpg");
  append_file(notes, "\t\t\t\t\t\t\t\nhalf a line");
  files.open(notes, folder.path());
  EXPECT_TRUE(files.find(PictureKind::main, "https://a.cn/1.jpg"));
  EXPECT_FALSE(files.find({}, "http://a.cn/1.jpg"));
  for (const char* name : {"2.jpg", "3.jpg"})
    EXPECT_FALSE(files.find(PictureKind::main, "http://a.cn/" + Text(name)));
}

// Each of two people has a book of his own.
TEST(FolderBook, GivesAFolderToWhoMakesIt) {
  const TemporaryFolder folder;
  FolderBook his(folder / "his"), hers(folder / "hers");
  EXPECT_EQ(his.claim(folder / "Dress", "http://a.cn/1"), folder / "Dress");
  EXPECT_EQ(hers.claim(folder / "Dress", "http://a.cn/2"), folder / "Dress_2");
  EXPECT_EQ(his.claim(folder / "Dress", "http://a.cn/1"), folder / "Dress");
}

}  // namespace
