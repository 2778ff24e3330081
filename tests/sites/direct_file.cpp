#include <gtest/gtest.h>

#include "sites/sites.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"

namespace {

using Files = std::set<std::string>;

TEST(DirectFile, GetsAValidNameAndFillsNoDisk) {
  TestShop shop("none");
  shop.answer("img.test.com/endless.jpg", {.body = Bytes(300'000, '\xFF'), .type = "image/jpeg"});
  shop.answer("img.test.com/film.mp4", {.body = Bytes(300'000, '\0')});
  shop.answer("img10.360buyimg.com/popWaterMark/jfs/t1/a.jpg", {.status = 404});
  const std::pair<View, Files> cases[] = {
      {"http://img.test.com/dress.jpg?x=1", {"dress.jpg"}},
      {"http://img.test.com/.jpg", {"1.jpg"}},
      {"http://img.test.com/film.mp4", {"film.mp4"}},
      {"http://img10.360buyimg.com/popWaterMark/jfs/t1/a.jpg", {"a.jpg"}},
      {"http://img.test.com/endless.jpg", {}},
  };
  for (const auto& [link, files] : cases) {
    ItemWorld world;
    world.http = make_http({.body_in_memory = 100'000});
    EXPECT_EQ(world.run(download_direct_file_link, link).new_files, std::ssize(files)) << link;
    EXPECT_EQ(world.files(), files) << link;
  }
}

TEST(DirectFile, TellsThatADamagedPictureHasNoMarks) {
  TestShop shop("none");
  shop.answer("img.test.com/dress.jpg", {.body = "\xFF\xD8 damaged", .type = "image/jpeg"});
  ItemWorld world;
  world.wishes.watermark.text = {.on = true, .main = true};
  for (const auto& [file, undone] : {std::pair("dress.jpg", 1), {"film.mp4", 0}})
    EXPECT_EQ(world.run(download_direct_file_link, "http://img.test.com/" + Text(file)).left_undone, undone);
}

TEST(DirectFile, HasNoTitleThatItsMarksCouldShow) {
  TestShop shop("none");
  ItemWorld world;
  world.batch.batch_subfolder = "共下图1个地址";
  world.wishes.watermark = {.text = {.on = true, .main = true},
                            .text_middle = WatermarkSettings::Middle::title};
  const Text link = "http://img.test.com/dress.jpg";
  world.run(download_direct_file_link, link);
  EXPECT_EQ(read_file(world.wishes.options.save_folder / world.batch.batch_subfolder / "dress.jpg"),
            world.http->send({.url = link}, {}).body);
}

TEST(DirectFile, ComesAgainOnlyWhereTheUserHasChangedIt) {
  TestShop shop("none");
  ItemWorld world;
  const Text link = "http://img.test.com/dress.jpg";
  for (const int new_files : {1, 0})
    EXPECT_EQ(world.run(download_direct_file_link, link).new_files, new_files);
  const Path file = world.wishes.options.save_folder / "dress.jpg";
  write_file(file, "edited");
  for (const int new_files : {1, 0})
    EXPECT_EQ(world.run(download_direct_file_link, link).new_files, new_files);
  EXPECT_EQ(read_file(file), "edited");
  EXPECT_EQ(world.files(), (Files{"dress.jpg", "dress_2.jpg"}));
}

}  // namespace
