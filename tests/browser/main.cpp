#include <QApplication>
#include <QEventLoop>
#include <QWebEnginePage>

#include "platform/browser/setup.h"
#include "tests/browser/shop.h"
#include "tests/support/run_tests.h"

TestShop& shop() {
  static TestShop shop;
  return shop;
}

// The browser engine frees a few of its objects in its own way, and others never.
extern "C" const char* __asan_default_options() {
  return "new_delete_type_mismatch=0:detect_leaks=0";
}

// On a busy machine this takes longer than some tests give a page.
static void start_browser() {
  QWebEnginePage page;
  QEventLoop loop;
  QObject::connect(&page, &QWebEnginePage::loadFinished, &loop, &QEventLoop::quit);
  page.setUrl(QUrl(QStringLiteral("about:blank")));
  loop.exec();
}

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  if (testing::GTEST_FLAG(list_tests)) return RUN_ALL_TESTS();  // asked while building, without a display
  shop();
  prepare_browser();
  const QApplication application(argc, argv);
  QApplication::setQuitOnLastWindowClosed(false);
  start_browser();
  return run_tests();
}
