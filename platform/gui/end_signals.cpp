#include "platform/gui/end_signals.h"

#include <sys/socket.h>
#include <unistd.h>

#include <QGuiApplication>
#include <QSessionManager>
#include <QSocketNotifier>
#include <csignal>

namespace {
// A signal handler may do little more than write. So it writes into one of these two connected sockets, and
// the window thread reads from the other.
int ends[2] = {-1, -1};

void pass_on(int) {
  const char byte = 1;
  [[maybe_unused]] const auto written = write(ends[0], &byte, 1);
}

// The end of the session comes as an event. Qt would close the windows then, and stay where one of them asks
// the user.
class SessionEnd : public QObject {
 public:
  SessionEnd(QObject* parent, std::function<void()> quit) : QObject(parent), quit_(std::move(quit)) {}

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::Quit) return false;
    quit_();
    return true;
  }
  std::function<void()> quit_;
};
}  // namespace

void on_end_asked(QObject* context, std::function<void()> save, std::function<void()> quit) {
  QObject::connect(
      qApp, &QGuiApplication::commitDataRequest, context, [save] { save(); }, Qt::DirectConnection);
  qApp->installEventFilter(new SessionEnd(context, quit));
  // Qt would send the same event when a task of the desktop's file dialog is done.
  QCoreApplication::setQuitLockEnabled(false);
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0, ends) != 0) return;
  auto* notifier = new QSocketNotifier(ends[1], QSocketNotifier::Read, context);
  QObject::connect(notifier, &QSocketNotifier::activated, context, [quit] {
    char byte = 0;
    if (read(ends[1], &byte, 1) == 1) quit();
  });
  struct sigaction action {};
  action.sa_handler = pass_on;
  action.sa_flags = SA_RESTART;
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &action, nullptr);
}
