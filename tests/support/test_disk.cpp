#include "tests/support/test_disk.h"

#include <unistd.h>

#include <atomic>
#include <cerrno>

namespace {
std::atomic<bool> has_news = false;
}

void use_test_disk() {}

FailingDisk::FailingDisk() {
  has_news = true;
}

FailingDisk::~FailingDisk() {
  has_news = false;
}

// The test program has it in place of the system's.
extern "C" int syncfs(int) noexcept {
  if (!has_news.exchange(false)) return 0;
  errno = EIO;
  return -1;
}
