#pragma once
// One running program for each user: a second start shows the first one's window.
#include <QLocalServer>
#include <QLockFile>
#include <functional>

#include "platform/files.h"

class SingleInstance {
 public:
  explicit SingleInstance(const Path& folder);  // where the program keeps its data
  // False: another one runs, and was asked to show itself.
  bool claim(std::function<void()> show);
  void release();  // the next program may start while this one still ends

 private:
  QString socket_;  // no other user can take it: it lies in the folder
  QLockFile lock_;
  QLocalServer server_;
};
