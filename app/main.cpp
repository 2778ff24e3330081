#include <QApplication>
#include <QLibraryInfo>
#include <QProcess>
#include <QTranslator>
#include <cstdlib>

#include "app/main_window.h"
#include "platform/gui/end_signals.h"
#include "platform/gui/qt_desktop.h"
#include "platform/gui/single_instance.h"
#include "platform/gui/text.h"

namespace {
struct NoPages : Pages {
  BrowserPage get(const PageRequest&, std::stop_token) override { return {}; }
  void forget() override {}
};

// The program speaks Chinese, so the buttons and menus that come from Qt do, too.
void load_translation(QTranslator& translator) {
  if (translator.load(QStringLiteral("qtbase_zh_CN"), QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
    QApplication::installTranslator(&translator);
}
}  // namespace

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  QApplication::setApplicationName(QStringLiteral("Kolvane"));
  QApplication::setQuitOnLastWindowClosed(false);
  QTranslator translator;
  load_translation(translator);

  MainWindow* shown = nullptr;
  SingleInstance instance(data_folder());
  if (!instance.claim([&shown] {
        if (shown) shown->show_up();
      }))
    return 0;

  Preferences preferences(config_folder(), data_folder());
  const std::unique_ptr<Http> http = make_http();
  NoPages pages;
  QtDesktop desktop;
  MainWindow window({*http, pages, desktop, preferences, data_folder()});
  on_end_asked(&window, [&window] { window.quit(); });
  shown = &window;
  window.show();
  const int result = QApplication::exec();
  const bool ended = window.finish();
  if (!window.next_program().empty()) {
    instance.release();
    QProcess::startDetached(path_to_qstring(window.next_program()), {});
  }
  if (!ended) std::_Exit(result);  // a worker that hangs must not keep the program alive
  return result;
}
