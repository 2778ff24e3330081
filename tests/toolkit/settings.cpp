/*
 * Checks which values come out of a settings file when keys are missing, unusable or stored by the
 * program itself. The first tests fill a SettingsFile in memory, the last one goes through a real
 * file, and load_settings and load_options then read from it.
 */
#include "toolkit/settings.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"

namespace {

const Path no_words;

TEST(Settings, MissingFileGivesTheDefaults) {
  const SettingsFile file("/missing.ini");
  const SettingsStore store = load_settings(file, no_words);
  EXPECT_TRUE(store.batch.frees_memory);
  EXPECT_TRUE(store.batch.old_aliexpress_mode);
  EXPECT_EQ(store.naming.主图标题, "主图");
  EXPECT_EQ(store.comments.评论结束页, 99);
  EXPECT_TRUE(load_options(file).main_pictures);
  EXPECT_FALSE(load_options(file).videos);
}

TEST(Settings, UnusableValuesFallBack) {
  SettingsFile file("/missing.ini");
  const struct {
    View stored;
    int limit;
  } cases[] = {{"0", 750}, {"-3", 750}, {"abc", 750}, {"1", 1}, {"640", 640}};
  // Zero, negative numbers and words give the default of 750, while 1 is the smallest width that
  // counts.
  for (const auto& [stored, limit] : cases) {
    file.write("Kolvane", "nl26", stored);
    EXPECT_EQ(load_settings(file, no_words).pictures.description_width, limit) << stored;
  }
  // Two dots mean the parent folder, so they can't serve as a name and the default returns.
  file.write("Kolvane", "主图标题", "..");
  file.write("Kolvane", "xx9", "1");
  file.write("Kolvane", "评论长度", "-7");
  file.write("Kolvane", "位置编号", "真");
  const SettingsStore store = load_settings(file, no_words);
  EXPECT_EQ(store.naming.主图标题, "主图");
  EXPECT_FALSE(store.records.title_and_link);
  EXPECT_EQ(store.comments.评论长度, 5);
  EXPECT_TRUE(store.naming.位置编号);
}

TEST(Settings, ComeBackAsTheyWereStored) {
  const TemporaryFolder folder;
  SettingsStore store;
  store.naming.文件夹标题 = "货号_商品标题";
  store.naming.位置编号 = true;
  store.batch.old_aliexpress_mode = false;
  Options options;
  options.price_operand = 1.5;
  options.save_folder = Path(u8"/home/björn/图片 100%");
  {
    // The block ends the life of the writing object, so the values below must come from the disk.
    SettingsFile file(folder / "a.ini");
    store_settings(store, file);
    store_options(options, file);
    ASSERT_TRUE(file.save());
  }
  const SettingsFile file(folder / "a.ini");
  const SettingsStore again = load_settings(file, no_words);
  EXPECT_EQ(again.naming.文件夹标题, store.naming.文件夹标题);
  EXPECT_TRUE(again.naming.位置编号);
  EXPECT_FALSE(again.batch.old_aliexpress_mode);
  EXPECT_EQ(load_options(file).price_operand, 1.5);
  EXPECT_EQ(load_options(file).save_folder, options.save_folder);
  // Earlier versions read it, too.
  EXPECT_EQ(file.read("Kolvane", "保存位置"), "file:///home/bj%C3%B6rn/图片 100%25");
}

}  // namespace
