/*
 * Checks that a downloaded picture is found again by its kind and address after the notes are read
 * anew, but just while the file on disk still has the noted digest. A changed or missing file
 * counts as unknown.
 */
#include "visit/earlier_files.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"
#include "toolkit/digest.h"

namespace {

TEST(EarlierFiles, AreKnownUntilTheUserChangesThem) {
  const TemporaryFolder folder;
  const Path notes = folder / "notes";
  EarlierFiles files;
  files.read(notes, folder.path());
  // The last one was to be written when the disk was full.
  for (const char* name : {"1.jpg", "2.jpg", "3.jpg"})
    EXPECT_TRUE(files.add({.kind = PictureKind::main,
                           .url = "http://a.cn/" + Text(name),
                           .file = folder / name,
                           .written = md5("picture")}));
  write_file(folder / "1.jpg", "picture");
  write_file(folder / "2.jpg", "edited");
  // A line without values and one that breaks off must not spoil the good lines before them.
  append_file(notes, "\t\t\t\t\t\t\t\nhalf a line");
  files.read(notes, folder.path());
  EXPECT_TRUE(files.find(PictureKind::main, "https://a.cn/1.jpg"));
  EXPECT_FALSE(files.find({}, "http://a.cn/1.jpg"));
  for (const char* name : {"2.jpg", "3.jpg"})
    EXPECT_FALSE(files.find(PictureKind::main, "http://a.cn/" + Text(name)));
}

}  // namespace
