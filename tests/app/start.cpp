#include <gtest/gtest.h>

#include <QApplication>

#include "platform/gui/shortcut.h"
#include "platform/gui/single_instance.h"
#include "tests/support/temporary_folder.h"

namespace {
TEST(Start, ASecondProgramShowsTheFirst) {
  const TemporaryFolder home;
  const Path folder = home / "kolvane";
  int shown = 0;
  {
    SingleInstance first(folder), second(folder);
    EXPECT_TRUE(first.claim([&] { ++shown; }));
    EXPECT_FALSE(second.claim([] {}));
    QApplication::processEvents();
    EXPECT_EQ(shown, 1);
    EXPECT_EQ(std::filesystem::status(folder).permissions(), std::filesystem::perms::owner_all);
  }
  EXPECT_TRUE(SingleInstance(folder).claim([] {}));
}

TEST(Start, WhatAnEarlierProgramLeftNeverKeepsTheNextAway) {
  const TemporaryFolder folder;
  for (View left : {"", "1\nKolvane\nold-computer\n0123456789abcdef\nfedcba9876543210\n"}) {
    write_file(folder / "running", left);
    EXPECT_TRUE(SingleInstance(folder.path()).claim([] {})) << left;
  }
}

TEST(Start, LauncherRunsTheProgramWhateverItsFolderIsCalled) {
  const Bytes text = launcher("Kolvane", "正式版", R"(/opt/my "100%" $tools/kolvane)", "/i.png");
  EXPECT_NE(text.find(R"(Exec="/opt/my \\"100%%\\" \\$tools/kolvane")"), Bytes::npos) << text;
  EXPECT_NE(text.find("Comment=" + gbk_to_utf8("正式版") + "\n"), Bytes::npos);
}
}  // namespace
