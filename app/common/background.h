#pragma once
// Runs `work` on a thread beside a window, then calls `then` on the window's thread with what it returned, or
// with `fault` where it has thrown. The window keeps the thread as its last member: so the work ends with the
// window, and nothing reaches a window that is gone.
#include <QObject>
#include <thread>

template <class Work, class Then, class Result = std::invoke_result_t<Work, std::stop_token>>
std::jthread in_background(QObject* owner, Work work, Then then, Result fault = {}) {
  return std::jthread([=](std::stop_token stop) {
    Result result = fault;
    try {
      result = work(stop);
    } catch (...) {  // It would end the program.
    }
    QMetaObject::invokeMethod(
        owner, [then, result = std::move(result)] { then(result); }, Qt::QueuedConnection);
  });
}
