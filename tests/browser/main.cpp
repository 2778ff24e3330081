#include <QApplication>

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

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  if (testing::GTEST_FLAG(list_tests)) return RUN_ALL_TESTS();  // asked while building, without a display
  shop();
  prepare_browser();
  const QApplication application(argc, argv);
  QApplication::setQuitOnLastWindowClosed(false);
  return run_tests();
}
