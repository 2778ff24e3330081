/*
 * Checks that texts copied in quick succession each reach the listeners of the clipboard. A script
 * takes the place of the helper program and writes two texts in one go. QtDesktop reads them and
 * announces them through dataChanged, where the test collects them.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QClipboard>
#include <QDeadlineTimer>

#include "platform/gui/qt_desktop.h"
#include "tests/support/temporary_folder.h"

namespace {
// The desktop's own helper is played by a script, which tells of two texts at once.
TEST(CopiedTexts, AllComeAlsoWhileAnotherProgramIsInFront) {
  const TemporaryFolder folder;
  const Path helper = folder / "wl-paste";
  // A NUL ends each text, so the line break inside the second one doesn't split it. The sleep
  // keeps the helper running.
  write_file(helper, "#!/bin/sh\nprintf 'http://a.cn/1\\0http://a.cn/2\\nhttp://a.cn/3\\0'; exec sleep 60\n");
  std::filesystem::permissions(helper, std::filesystem::perms::owner_all);
  const QByteArray path = qgetenv("PATH");
  // Must be set before QtDesktop is created, with the folder in front so that the script is found
  // first.
  qputenv("PATH", QByteArray(folder.path().c_str()) + ':' + path);
  qputenv("WAYLAND_DISPLAY", "wayland-0");

  QtDesktop desktop;
  std::vector<Text> copied;
  const auto take = [&] { copied.push_back(desktop.clipboard()); };
  const QObject here;
  QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, &here, take);
  EXPECT_EQ(desktop.clipboard(), "");
  for (QDeadlineTimer limit(20000); copied.size() < 2 && !limit.hasExpired();)
    QApplication::processEvents({}, 20);
  EXPECT_EQ(copied, (std::vector<Text>{"http://a.cn/1", "http://a.cn/2\nhttp://a.cn/3"}));
  qputenv("PATH", path);
  qunsetenv("WAYLAND_DISPLAY");
}
}  // namespace
