// Of every test program that has none of its own. Fonts and picture formats need an application object.
#include <QGuiApplication>

#include "tests/support/run_tests.h"

int main(int count, char** arguments) {
  if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(count, arguments);
  testing::InitGoogleTest(&count, arguments);
  return run_tests();
}
