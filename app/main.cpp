#include <QApplication>
#include <QDir>
#include <QLibraryInfo>
#include <QProcess>
#include <QTranslator>
#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <iostream>

#include "app/common/manners.h"
#include "app/main_window.h"
#include "platform/browser/page_service.h"
#include "platform/browser/setup.h"
#include "platform/gui/assistive_tools.h"
#include "platform/gui/desktop_proxy.h"
#include "platform/gui/end_signals.h"
#include "platform/gui/qt_desktop.h"
#include "platform/gui/single_instance.h"
#include "platform/gui/sound.h"
#include "platform/gui/text.h"
#include "toolkit/text.h"

namespace {
// The built-in browser keeps account names in the section of their shop, but never passwords.
PageService::Options browser_options(Preferences& preferences) {
  const double minutes =
      std::clamp(number(preferences.file.read("Kolvane", "网页等待分钟", "10")), 1.0, 1440.0);
  return {.folder = data_folder() / "browser",
          .limits = {.user = std::chrono::minutes(static_cast<int>(minutes))},
          .account = [&](View shop) { return preferences.file.read(shop, "账号"); },
          .save_account =
              [&](View shop, View account) {
                preferences.file.write(shop, "账号", account);
                preferences.save();
              }};
}

// The program speaks Chinese, so the buttons and menus that come from Qt do, too.
void load_translations() {
  for (const char* part : {"qtbase_zh_CN", "qtwebengine_zh_CN"}) {
    auto* translator = new QTranslator(qApp);
    if (translator->load(QLatin1String(part), QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
      QApplication::installTranslator(translator);
  }
}
}  // namespace

int main(int argc, char** argv) {
  if (argc == 2 && View(argv[1]) == sound_argument) return play_sound(argc, argv);
  std::signal(SIGCHLD, SIG_DFL);  // Where it was left ignored, nobody learns how a process has ended.
  use_desktop_proxy();
  prepare_browser();
  welcome_assistive_tools();
  // Wayland itself tells a window what is copied elsewhere only once the window is in front. So the X server
  // that most desktops have beside it comes first, for this program alone: those that it starts choose anew.
  const bool is_free_to_choose = qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM");
  if (is_free_to_choose) qputenv("QT_QPA_PLATFORM", "xcb;wayland");
  QApplication application(argc, argv);
  if (is_free_to_choose) qunsetenv("QT_QPA_PLATFORM");
  start_accessibility_service();
  QApplication::setApplicationName(QStringLiteral("Kolvane"));
  QApplication::setQuitOnLastWindowClosed(false);
  teach_manners();
  load_translations();

  MainWindow* shown = nullptr;
  SingleInstance instance(data_folder());
  if (!instance.claim([&shown] {
        if (shown) shown->show_up();
      })) {
    std::cerr << "Kolvane runs already. Its window comes to the front, maybe on another display.\n";
    return 0;
  }

  Preferences preferences(config_folder(), data_folder());
  const std::unique_ptr<Http> http = make_http({}, browser_name());
  PageService::Options browser = browser_options(preferences);
  browser.waits_for_user = [&shown](bool now) {
    if (shown) shown->wait_for_user(now);
  };
  PageService pages(http->cookies(), std::move(browser));
  QtDesktop desktop;
  const auto show_browser = [&pages](View address) {
    pages.open_browser({.hint = "【内部浏览器】先登录，再下图，可以减少验证。请先访问要下图的网站，再登录！"},
                       address);
  };
  MainWindow window({*http, pages, desktop, preferences, data_folder(), show_browser});
  on_end_asked(
      &window, [&window] { window.save(); }, [&window] { window.end(); });
  QDir::setCurrent(QDir::homePath());  // File dialogs begin there.
  shown = &window;
  window.show();
  const int result = QApplication::exec();
  pages.close();
  const bool ended = window.finish();
  const Path& next = window.next_program();
  if (!ended || !next.empty()) instance.release();  // The next start must not wait for a worker that hangs.
  if (!next.empty()) QProcess::startDetached(path_to_qstring(next), {});
  if (!ended) std::_Exit(result);  // A worker that hangs must not keep the program alive.
  return result;
}
