#include <QApplication>
#include <QMainWindow>

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  QMainWindow window;
  window.setWindowTitle(QStringLiteral("Kolvane"));
  window.resize(1073, 700);
  window.show();
  return QApplication::exec();
}
