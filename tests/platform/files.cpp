#include "platform/files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/fiemap.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <array>
#include <fstream>

#include "tests/support/small_disk.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_disk.h"

namespace {

std::vector<Path> names_in(const Path& folder) {
  std::vector<Path> names;
  for (const auto& entry : std::filesystem::directory_iterator(folder))
    names.push_back(entry.path().filename());
  return names;
}

bool has_its_place(const Path& place) {
  const int file = ::open(place.c_str(), O_RDONLY | O_CLOEXEC);
  std::array<fiemap_extent, 2> answer{};  // The first one's bytes are those of the question.
  auto* map = reinterpret_cast<fiemap*>(answer.data());
  map->fm_length = FIEMAP_MAX_OFFSET;
  map->fm_extent_count = 1;
  const bool is_told = ::ioctl(file, FS_IOC_FIEMAP, map) == 0;
  ::close(file);
  return is_told && map->fm_mapped_extents == 1 && !(map->fm_extents[0].fe_flags & FIEMAP_EXTENT_DELALLOC);
}

}  // namespace

TEST(Files, NamesAreMappedCharacterByCharacter) {
  // The second byte of 誠 is a backslash.
  EXPECT_EQ(to_path("主图\\誠.jpg"), Path(u8"主图/誠.jpg"));
  EXPECT_EQ(to_text(Path(u8"主图/誠.jpg")), "主图/誠.jpg");
}

TEST(Files, AreWrittenWholeOrNotAtAll) {
  TemporaryFolder folder;
  const Path file = folder / "a" / "b" / Path(std::string(250, 'n'));
  EXPECT_TRUE(write_file(file, "old"));
  EXPECT_TRUE(append_file(file, " text"));
  {
    SmallDisk disk(10);
    EXPECT_FALSE(write_file(file, "a longer text"));
    EXPECT_FALSE(append_file(file, "more"));
    NewFile full(file);
    EXPECT_FALSE(full.write("a longer text"));
    EXPECT_TRUE(full.disk_full());
  }
  EXPECT_EQ(read_file(file), "old text");
  EXPECT_TRUE(write_file(file, "new"));
  EXPECT_EQ(read_file(file), "new");
  EXPECT_EQ(names_in(file.parent_path()).size(), 1u);

  EXPECT_FALSE(write_file(folder / "a", "a folder is there"));
  EXPECT_FALSE(write_file(file / "below a file", "x"));
  EXPECT_FALSE(make_folders(file / "below a file"));
  EXPECT_EQ(read_file(folder / "a"), std::nullopt);
}

TEST(Files, ReplaceNothingThatSomebodyElseHasPutThereMeanwhile) {
  const TemporaryFolder folder;
  NewFile file(folder / "1.jpg");
  write_file(folder / "1.jpg", "another picture");
  EXPECT_FALSE(file.write("picture") && file.finish());
  EXPECT_EQ(read_file(folder / "1.jpg"), "another picture");
}

// The user may move a file away as soon as he sees it, or pull out the disk.
TEST(Files, AreLostOnlyWithTheirDisk) {
  const TemporaryFolder folder;
  write_file(folder / "1.jpg", "picture");
  const std::vector<Path> files{folder / "1.jpg", folder / "moved away.jpg"};
  const auto note_loss = [&] { append_note(folder / "lost", "?"); };
  EXPECT_TRUE(disk_has(files, folder.path(), note_loss, {}));
  const BadDisk simple_server(BadDisk::cannot_tell);
  EXPECT_TRUE(disk_has(files, folder.path(), note_loss, {}));
  EXPECT_FALSE(file_exists(folder / "lost"));
  EXPECT_FALSE(disk_has(files, folder / "pulled out", note_loss, {}));
  EXPECT_TRUE(file_exists(folder / "lost"));
}

// A file system finds a file its place on the disk when it begins to write it. Left alone, that is half a
// minute later, and what was noted of files that are on a quicker disk is lost in a power cut.
TEST(Files, NotesAreOnTheirWayToTheDiskAtOnce) {
  const TemporaryFolder folder;
  ASSERT_TRUE(append_note(folder / "notes", "1.jpg"));
  const Path asked = folder / "asked";
  std::ofstream(asked) << "2.jpg";
  const int file = ::open(asked.c_str(), O_WRONLY | O_CLOEXEC);
  ::sync_file_range(file, 0, 0, SYNC_FILE_RANGE_WRITE);
  ::close(file);
  if (!has_its_place(asked)) GTEST_SKIP() << "this file system can't be asked to begin, or tells nothing";
  EXPECT_TRUE(has_its_place(folder / "notes"));
}

TEST(Files, OnlyWhatACrashLeftBehindIsCleared) {
  TemporaryFolder folder;
  NewFile being_written(folder / "video.mp4");
  const Path left = folder / "主图" / ".999999999-1.kolvane-part";
  ASSERT_TRUE(being_written.write("x") && write_file(left, "half") && write_file(folder / "a.jpg", "whole"));
  remove_temporary_files(folder.path());
  EXPECT_FALSE(std::filesystem::exists(left));
  EXPECT_TRUE(being_written.finish());
  EXPECT_EQ(read_file(folder / "a.jpg"), "whole");
}
