#pragma once
#include <QApplication>
#include <QEventLoop>
#include <QTimer>
#include <QVariant>
#include <QWebEnginePage>
#include <QWindow>

#include "platform/browser/page_window.h"
#include "tests/support/test_shop.h"

// One for the whole program: the browser learns only once where the hosts are.
TestShop& shop();

// In a real event loop: QTest's waiting naps between the browser's many small steps.
inline bool wait_until(const std::function<bool()>& done,
                       std::chrono::milliseconds most = std::chrono::seconds(60)) {
  QEventLoop loop;
  QTimer look, limit;
  look.callOnTimeout([&] {
    if (done()) loop.quit();
  });
  limit.callOnTimeout(&loop, &QEventLoop::quit);
  look.start(std::chrono::milliseconds(5));
  limit.start(most);
  loop.exec();
  return done();
}

// What the desktop would show, whatever the window thinks.
inline PageWindow* window_on_screen() {
  for (QWidget* widget : QApplication::topLevelWidgets()) {
    auto* window = dynamic_cast<PageWindow*>(widget);
    if (window && window->windowHandle() && window->windowHandle()->isVisible()) return window;
  }
  return nullptr;
}

// The window on the screen, once the whole page is there. Until then a script or a click reaches whatever the
// window showed before.
inline PageWindow* window_showing(const QString& address) {
  const auto shows = std::make_shared<bool>(false);
  wait_until([&] {
    PageWindow* window = window_on_screen();
    if (window && !window->page().isLoading())
      window->page().runJavaScript(
          QStringLiteral("document.readyState == 'complete' && location.href"),
          [shows, address](const QVariant& page) { *shows |= page.toString() == address; });
    return *shows;
  });
  return *shows ? window_on_screen() : nullptr;
}
