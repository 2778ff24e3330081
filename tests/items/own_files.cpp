/*
 * Checks two records kept on disk: OwnFiles, which knows the pictures saved from each address, and
 * FolderBook, which knows the folder given to each item. The tests alter the disk between calls,
 * as a user, a second book or a power cut would, and then ask again. Both classes read what they
 * noted from a file, so several tests open the same file anew to see that the notes outlast the
 * object. Names are compared in full, because a suffix such as _2 shows that a name was held to be
 * taken.
 */
#include "visit/own_files.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"
#include "toolkit/text.h"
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
  // Stands for damaged notes: a line whose fields are all empty, and a last line cut off before
  // its end. Reading must get past both and still know 1.jpg.
  append_file(notes, "\t\t\t\t\t\t\t\nhalf a line");
  // Opening again reads the notes back from the disk, where the edited and the removed file no
  // longer match them.
  files.open(notes, folder.path());
  // Saved with http and found with https: the scheme does not count.
  EXPECT_TRUE(files.find(PictureKind::main, "https://a.cn/1.jpg"));
  // The address alone is not enough; the kind must match too.
  EXPECT_FALSE(files.find({}, "http://a.cn/1.jpg"));
  for (const char* name : {"2.jpg", "3.jpg"})
    EXPECT_FALSE(files.find(PictureKind::main, "http://a.cn/" + Text(name)));
}

// Its names may be on the disk before the files are, and before what was noted of them.
TEST(OwnFiles, TakeThePlaceOfWhatAPowerCutHasEmptied) {
  const TemporaryFolder folder;
  for (const auto names : {OwnFiles::Names::renewed, OwnFiles::Names::kept}) {
    write_file(folder / "1.jpg", "");
    // Nine zero bytes are neither empty nor as long as the new content, so a check for empty files
    // alone would not do.
    write_file(folder / "2.jpg", Bytes(9, '\0'));
    Outcome outcome;
    OwnFiles files(outcome, names);
    // In the second round the notes of the first already list both addresses, while the files have
    // just been emptied again. The names must be reused all the same, without a suffix.
    files.open(folder / "notes", folder.path());
    EXPECT_EQ(files.save(folder / "1.jpg", {.url = "http://a.cn/1.jpg"}, {.bytes = "picture"}).file,
              folder / "1.jpg");
    EXPECT_EQ(files.save(folder / "2.jpg", {.url = "http://a.cn/2.jpg"}, {.bytes = "other"}).file,
              folder / "2.jpg");
  }
}

// Each of two people has a book of his own.
TEST(FolderBook, GivesAFolderToWhoMakesIt) {
  const TemporaryFolder folder;
  FolderBook his(folder / "his"), hers(folder / "hers");
  EXPECT_EQ(his.claim(folder / "Dress", "http://a.cn/1"), folder / "Dress");
  // Her book knows nothing of Dress, but the folder is on the disk, so she gets the next free
  // name.
  EXPECT_EQ(hers.claim(folder / "Dress", "http://a.cn/2"), folder / "Dress_2");
  EXPECT_EQ(his.claim(folder / "Dress", "http://a.cn/3"), folder / "Dress_3");
  // An item that the book knows gets its old folder back, although Dress exists by now.
  EXPECT_EQ(his.claim(folder / "Dress", "http://a.cn/1"), folder / "Dress");
  std::filesystem::remove(folder / "Dress");
  // A book opened anew keeps her at Dress_2, even though the name Dress has become free.
  EXPECT_EQ(FolderBook(folder / "hers").claim(folder / "Dress", "http://a.cn/2"), folder / "Dress_2");
}

TEST(FolderBook, KnowsWhatEarlierVersionsNoted) {
  const TemporaryFolder folder;
  // Makes a folder with a picture in it and returns the line that ties an item to it: the item, a
  // tab, the folder in the form used for comparing, and a line end.
  const auto noted = [&](const Text& item, const char* name) {
    make_folders(folder / name);
    write_file(folder / name / "1.jpg", "picture");
    return item + "\t" + compare_form(folder / name) + "\n";
  };
  // Four ways to name an item: a whole address, a site with a number, a site with shop and item
  // numbers, and the bytes of a file's name. Each must be matched with the address asked for
  // below.
  write_file(folder / "book", noted("http://www.yiwugo.com/product/detail/55.html?spm=1", "Dress") +
                                  noted("dangdang:25", "Book") + noted("shopee.tw:111/222", "Cup") +
                                  noted(file_bytes("http://a.cn/女鞋.csv"), "鞋"));
  // The second round reads the book after the first has added to it, so Cup_2 must then come from
  // its own line and not become Cup_3.
  for (int start = 0; start < 2; ++start) {
    FolderBook book(folder / "book");
    EXPECT_EQ(book.claim(folder / "Dress", "https://www.yiwugo.com/product/detail/55.html?from=list"),
              folder / "Dress");
    EXPECT_EQ(book.claim(folder / "Book", "http://product.dangdang.com/25.html#comment"), folder / "Book");
    EXPECT_EQ(book.claim(folder / "Cup", "https://shopee.tw/cup-i.111.222"), folder / "Cup");
    EXPECT_EQ(book.claim(folder / "鞋", "http://a.cn/女鞋.csv"), folder / "鞋");
    // Only the last number differs, 223 instead of 222, which makes it another item.
    EXPECT_EQ(book.claim(folder / "Cup", "https://shopee.tw/cup-i.111.223?sp_atk=1"), folder / "Cup_2");
  }
  // What this version notes means the same whatever later ones call the item.
  EXPECT_TRUE(contains(*read_file(folder / "book"), "\nhttp://shopee.tw/cup-i.111.223?sp_atk=1\t"));
}

// A folder may stand in several lines: its item was moved away, and another one took the name.
TEST(FolderBook, ForgetsTheNotesOfAFolderWithItsLastLine) {
  const TemporaryFolder folder;
  const auto line = [&](const char* name) { return "http://a.cn/1\t" + compare_form(folder / name) + "\n"; };
  Bytes others;
  // Each line has 21 bytes, so about 4.2 million bytes lie between the two lines of Dress.
  for (int item = 0; item < 200'000; ++item) others += "http://a.cn/2\t/other\n";
  // All three lines name the same item. The last one puts it in Dress, which leaves Cup with an
  // outdated line alone.
  write_file(folder / "book", line("Dress") + line("Cup") + others + line("Dress"));
  FolderBook book(folder / "book");
  // Written after the book was opened, so a file missing later was not removed by the opening.
  for (const char* name : {"Dress", "Cup"}) write_file(book.notes(folder / name), "notes");
  EXPECT_EQ(book.claim(folder / "Dress", "http://a.cn/1"), folder / "Dress");
  EXPECT_TRUE(file_exists(book.notes(folder / "Dress")));
  EXPECT_FALSE(file_exists(book.notes(folder / "Cup")));
}

// The program may die at any time, and must know each folder that it has made.
TEST(FolderBook, MakesNoFolderThatItHasNotNoted) {
  const TemporaryFolder folder;
  write_file(folder / "file", "");
  FolderBook book(folder / "file" / "book");  // there is no such place
  const std::filesystem::file_time_type long_ago{};
  // Set after the file above was made, since a new entry changes the folder's time.
  std::filesystem::last_write_time(folder.path(), long_ago);
  EXPECT_EQ(book.claim(folder / "Dress", "http://a.cn/1"), "");
  // An unchanged time shows that nothing was made in the folder, not even something removed again
  // at once.
  EXPECT_EQ(std::filesystem::last_write_time(folder.path()), long_ago);
}

}  // namespace
