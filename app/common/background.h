#pragma once
// Runs `work` on a thread beside a window, then calls `then` on the window's thread. The window keeps the
// thread as its last member: so the work ends with the window, and nothing reaches a window that is gone.
#include <QObject>
#include <thread>

template <class Work, class Then>
std::jthread in_background(QObject* owner, Work work, Then then) {
  return std::jthread([=](std::stop_token stop) {
    auto result = work(stop);
    QMetaObject::invokeMethod(
        owner, [then, result = std::move(result)] { then(result); }, Qt::QueuedConnection);
  });
}
