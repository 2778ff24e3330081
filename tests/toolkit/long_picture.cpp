#include "toolkit/long_picture.h"

#include <gtest/gtest.h>

#include "tests/support/small_disk.h"
#include "tests/support/temporary_folder.h"

namespace {

class LongPictureTest : public testing::Test {
 protected:
  // A picture of one colour, twice as large as it will be drawn.
  StackedPicture stacked(const char* name, QSize size, QColor colour) {
    QImage image(size * 2, QImage::Format_RGB32);
    image.fill(colour);
    const Path file = folder / name;
    image.save(QString::fromStdString(file.native()));
    return {.file = file, .size = size};
  }
  std::vector<Text> saved_files() const {
    std::vector<Text> names;
    for (const auto& entry : std::filesystem::directory_iterator(save))
      names.push_back(entry.path().filename().native());
    std::sort(names.begin(), names.end());
    return names;
  }
  QImage saved(const char* name) const { return QImage(QString::fromStdString((save / name).native())); }

  TemporaryFolder folder;
  Path save = folder / "save";
  LongPicture picture{
      .pictures = {stacked("1.png", {75, 500}, Qt::red), stacked("2.jpg", {75, 500}, Qt::blue)},
      .canvas = {80, 1200},
      .slices = {700, 500},
      .look = {.quality = 95, .fine_colour = true}};
};

bool alike(QRgb a, QRgb b) {
  return std::abs(qRed(a) - qRed(b)) + std::abs(qGreen(a) - qGreen(b)) + std::abs(qBlue(a) - qBlue(b)) < 20;
}

TEST_F(LongPictureTest, SlicesShowWhatStandsThere) {
  std::vector<int> progress;
  const auto note = [&](int percent) { progress.push_back(percent); };
  ASSERT_FALSE(save_long_picture(picture, save, "long", note, {}));
  EXPECT_EQ(saved_files(), (std::vector<Text>{"long.html", "long_01.jpg", "long_02.jpg"}));
  EXPECT_EQ(progress.back(), 100);
  const QImage first = saved("long_01.jpg"), second = saved("long_02.jpg");
  EXPECT_EQ(first.size(), QSize(80, 700));
  EXPECT_EQ(second.size(), QSize(80, 500));
  const struct {
    QRgb found, expected;
  } pixels[] = {{first.pixel(40, 490), qRgb(255, 0, 0)},
                {first.pixel(40, 510), qRgb(0, 0, 255)},
                {second.pixel(40, 290), qRgb(0, 0, 255)},
                {second.pixel(40, 310), qRgb(255, 255, 255)},
                {first.pixel(78, 100), qRgb(255, 255, 255)}};
  for (const auto& pixel : pixels) EXPECT_TRUE(alike(pixel.found, pixel.expected)) << std::hex << pixel.found;
  const Text page = read_text(save / "long.html");
  EXPECT_NE(page.find("<title>Lenticore长图拼接切图</title>"), Text::npos);
  EXPECT_NE(page.find("width=\"80\" height=\"1200\""), Text::npos);
  EXPECT_NE(page.find("<img src=\"long_02.jpg\" width=\"80\""), Text::npos);
}

TEST_F(LongPictureTest, OneGreyPictureNeedsNoPage) {
  picture.slices = {};
  picture.look.grey = true, picture.look.smoothing = 100;
  ASSERT_FALSE(save_long_picture(picture, save, "long", [](int) {}, {}));
  EXPECT_EQ(saved_files(), std::vector<Text>{"long.jpg"});
  EXPECT_TRUE(saved("long.jpg").isGrayscale());
  EXPECT_EQ(free_long_picture_name(save, "long"), "long_2");
  EXPECT_EQ(free_long_picture_name(save, "other"), "other");
}

TEST_F(LongPictureTest, NothingStaysOfWhatIsNotWhole) {
  using enum LongPictureFault::Kind;
  const Bytes good = read_file(folder / "2.jpg").value();
  write_file(folder / "2.jpg", good.substr(0, good.size() / 2));
  auto fault = save_long_picture(picture, save, "long", [](int) {}, {});
  ASSERT_TRUE(fault);
  EXPECT_EQ(fault->kind, unreadable);
  EXPECT_EQ(fault->file, folder / "2.jpg");
  write_file(folder / "2.jpg", good);

  std::stop_source user;
  const auto stop_in_the_second = [&](int percent) { percent > 60 && user.request_stop(); };
  fault = save_long_picture(picture, save, "long", stop_in_the_second, user.get_token());
  ASSERT_TRUE(fault);
  EXPECT_EQ(fault->kind, stopped);
  EXPECT_TRUE(saved_files().empty());

  picture.slices = {100, 1100};
  ASSERT_FALSE(save_long_picture(picture, save, "whole", [](int) {}, {}));
  const std::vector<Text> whole = saved_files();
  {
    const SmallDisk disk(std::filesystem::file_size(save / "whole_01.jpg"));
    fault = save_long_picture(picture, save, "long", [](int) {}, {});
  }
  ASSERT_TRUE(fault);
  EXPECT_EQ(fault->kind, disk_full);
  EXPECT_EQ(fault->file, save / "long_02.jpg");
  EXPECT_EQ(saved_files(), whole);
}

}  // namespace
