#include "visit/earlier_files.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"
#include "toolkit/digest.h"

namespace {

TEST(EarlierFiles, KnowWhatOlderNotesTellUntilTheUserChangesIt) {
  const TemporaryFolder folder;
  const Path notes = folder / "notes";
  write_file(folder / "1.jpg", "picture");
  write_file(folder / "2.jpg", "edited");
  write_file(folder / "film.mp4", "film");
  // The last one was to be written when the disk was full.
  write_file(notes, "0http://a.cn/1\t" + md5("picture") + "\t0\t0\t1.jpg\n0http://a.cn/2\t" + md5("other") +
                        "\t0\t0\t2.jpg\n-http://a.cn/film\t\t0\t0\tfilm.mp4\n0http://a.cn/3\t" +
                        md5("picture") + "\t0\t0\t3.jpg\t\t\t\n");
  const auto finds = [&](EarlierFiles::Kind kind, View url) {
    EarlierFiles files;
    files.read(notes, folder.path());
    return files.find(kind, url) != nullptr;
  };
  EXPECT_TRUE(finds(PictureKind::main, "https://a.cn/1"));
  EXPECT_FALSE(finds(PictureKind::main, "https://a.cn/2"));
  EXPECT_FALSE(finds(PictureKind::main, "https://a.cn/3"));
  EXPECT_TRUE(finds({}, "https://a.cn/film"));
  write_file(folder / "film.mp4", "cut shorter");
  EXPECT_FALSE(finds({}, "https://a.cn/film"));
}

}  // namespace
