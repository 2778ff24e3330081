/*
 * Runs the tests without a screen, once the application has learned its manners.
 */
#include <QApplication>

#include "app/common/manners.h"
#include "tests/support/run_tests.h"

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  teach_manners();
  testing::InitGoogleTest(&argc, argv);
  return run_tests();
}
