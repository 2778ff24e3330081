#pragma once
// Each user has one running program: a second start shows the window of the first.
#include <QLocalServer>
#include <QLockFile>
#include <functional>

#include "platform/files.h"

class SingleInstance {
 public:
  explicit SingleInstance(const Path& folder);  // the folder where the program keeps its data
  // False: the program runs already, and was asked to show its window.
  bool claim(std::function<void()> show);
  void release();  // the next program may start while this one still ends

 private:
  QString socket_;  // it lies in the program's folder, so no other user can take its name
  QLockFile lock_;
  QLocalServer server_;
};
