#include "platform/gui/single_instance.h"

#include <QLocalSocket>

#include "platform/gui/text.h"

SingleInstance::SingleInstance(const Path& folder)
    : socket_(path_to_qstring(folder / "socket")), lock_(path_to_qstring(folder / "running")) {
  make_private_folder(folder);
  lock_.setStaleLockTime(0);  // a lock is stale only when its process is gone
}

void SingleInstance::release() {
  server_.close();
  lock_.unlock();
}

bool SingleInstance::claim(std::function<void()> show) {
  lock_.tryLock();
  if (lock_.error() == QLockFile::LockFailedError) {
    QLocalSocket other;
    other.connectToServer(socket_);
    constexpr int patience = 2000;
    // When no program answers, the lock file may be one that a full disk left empty, or another computer's.
    // Nobody holds a lock on such a file, so this program takes it over.
    if (other.waitForConnected(patience) || !lock_.removeStaleLockFile() || !lock_.tryLock()) return false;
  }
  QLocalServer::removeServer(socket_);  // a crash may have left the socket's file
  server_.setSocketOptions(QLocalServer::UserAccessOption);
  QObject::connect(&server_, &QLocalServer::newConnection, &server_, [this, show = std::move(show)] {
    while (QLocalSocket* caller = server_.nextPendingConnection()) caller->deleteLater();
    show();
  });
  server_.listen(socket_);
  return true;
}
