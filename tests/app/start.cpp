/*
 * Checks what surrounds a program's work: that a second start calls the first one, which proxy it
 * uses, when it is told to end, and what its launchers contain. Files go to temporary folders.
 * Environment variables and signal handlers belong to the whole process, so the tests put them
 * back or clear them for those that follow.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <QApplication>
#include <QCloseEvent>
#include <QEventLoopLocker>
#include <QTimer>
#include <QWidget>
#include <csignal>
#include <map>

#include "platform/gui/desktop_proxy.h"
#include "platform/gui/end_signals.h"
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
    // The second claim fails at once, but the first hears of it only when events are processed.
    EXPECT_FALSE(second.claim([] {}));
    QApplication::processEvents();
    EXPECT_EQ(shown, 1);
    EXPECT_EQ(std::filesystem::status(folder).permissions(), std::filesystem::perms::owner_all);
  }
  // Both instances are gone after the block, so the same folder can be claimed again.
  EXPECT_TRUE(SingleInstance(folder).claim([] {}));
}

TEST(Start, WhatAnEarlierProgramLeftNeverKeepsTheNextAway) {
  const TemporaryFolder folder;
  for (View left : {"", "1\nKolvane\nold-computer\n0123456789abcdef\nfedcba9876543210\n"}) {
    write_file(folder / "running", left);
    EXPECT_TRUE(SingleInstance(folder.path()).claim([] {})) << left;
  }
}

TEST(Start, TheDesktopsProxyIsUsedUnlessTheUserNamesOne) {
  const TemporaryFolder home;
  // The desktop's file separates host and port by a space, while the variable is expected to hold
  // them with a colon.
  write_file(home / "kioslaverc", "[Proxy Settings]\nProxyType=1\nhttpsProxy=http://proxy.firm 8080\n");
  const std::pair<const char*, QByteArray> variables[] = {{"XDG_CONFIG_HOME", home.path().c_str()},
                                                          {"XDG_CURRENT_DESKTOP", "KDE"}};
  for (const auto& [name, value] : variables) qputenv(name, value);
  // In the first round the variable is missing and gets the desktop's proxy; in the second it is
  // set and must stay as it is.
  for (const QByteArray own : {"", "http://own:80"}) {
    own.isEmpty() ? qunsetenv("https_proxy") : qputenv("https_proxy", own);
    use_desktop_proxy();
    EXPECT_EQ(qgetenv("https_proxy"), own.isEmpty() ? "http://proxy.firm:8080" : own);
  }
  for (const char* name : {"XDG_CONFIG_HOME", "XDG_CURRENT_DESKTOP", "https_proxy"}) qunsetenv(name);
}

// Who is asked to save his work may still be told to go on.
TEST(End, ComesWithTheSessionsEndAndNotBefore) {
  struct : QWidget {
    void closeEvent(QCloseEvent* event) override { event->ignore(); }  // It asks the user first.
  } window;
  window.show();
  int saved = 0, ended = 0;
  on_end_asked(
      &window, [&] { ++saved; }, [&] { ++ended; });
  QObject session;  // Only the desktop can make a real one, and nobody looks at it.
  emit qApp->commitDataRequest(reinterpret_cast<QSessionManager&>(session));
  EXPECT_EQ(std::pair(saved, ended), std::pair(1, 0));
  QApplication::setQuitOnLastWindowClosed(false);
  // When the last such lock goes, Qt may ask the application to quit by itself. That isn't the
  // session's end, so the counts must stay at 1 and 0.
  QTimer::singleShot(0, [] { const QEventLoopLocker task; });  // as tasks of the desktop's file dialog end
  // Leaves the loop by exit, because quit could send the very event that this test sends by hand
  // further down.
  QTimer::singleShot(100, [] { QApplication::exit(); });
  QApplication::exec();
  EXPECT_EQ(std::pair(saved, ended), std::pair(1, 0));
  QEvent quit(QEvent::Quit);
  QCoreApplication::sendEvent(qApp, &quit);
  EXPECT_EQ(std::pair(saved, ended), std::pair(1, 1));
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
    std::raise(signal);
    // The raised signal has its effect on the counter only by way of the event loop.
    QApplication::processEvents();
    // Gives the signal its usual effect back, so that the test program itself can be stopped
    // again.
    std::signal(signal, SIG_DFL);
  }
  // One end came from the quit event and three from the signals.
  EXPECT_EQ(ended, 4);
}

TEST(Start, LauncherRunsTheProgramWhateverItsFolderIsCalled) {
  const Bytes text = launcher("Kolvane", "正式版", R"(/opt/my "100%" $tools/kolvane)", "/i.png");
  // The path is escaped twice: a quote or dollar sign gets a backslash, which is doubled in turn
  // because the whole value is a string with escapes of its own. A percent sign is doubled, since
  // a single one would begin a placeholder.
  EXPECT_NE(text.find(R"(Exec="/opt/my \\"100%%\\" \\$tools/kolvane")"), Bytes::npos) << text;
  EXPECT_NE(text.find("Comment=正式版\n"), Bytes::npos);
}

TEST(Start, LaunchersLieOnTheDesktopAndInTheMenuOfPrograms) {
  const TemporaryFolder home;
  std::map<const char*, QByteArray> before;
  // All three lead into the temporary folder, so no launcher lands on the real desktop or in the
  // real menu.
  for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME"}) {
    before[name] = qgetenv(name);
    qputenv(name, home.path().c_str());
  }
  EXPECT_TRUE(make_shortcuts("Kolvane", "正式版", "/i.png"));
  for (const auto& [name, value] : before) qputenv(name, value);
  for (const char* place : {"Desktop", "applications"})
    EXPECT_EQ(::access((home / place / "Kolvane.desktop").c_str(), X_OK), 0) << place;
}
}  // namespace
