#include <gtest/gtest.h>

#include <QApplication>

#include "app/common/manners.h"

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  teach_manners();
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
