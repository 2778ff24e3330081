#include "tests/support/test_disk.h"

#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <new>

namespace {
// The process that waits for the disk sees it, too.
std::atomic<int>& fault = *new (::mmap(nullptr, sizeof(std::atomic<int>), PROT_READ | PROT_WRITE,
                                       MAP_SHARED | MAP_ANONYMOUS, -1, 0)) std::atomic<int>(0);
}  // namespace

void use_test_disk() {}

BadDisk::BadDisk(Fault now) {
  fault = now;
}

BadDisk::~BadDisk() {
  fault = 0;
}

// The test program has it in place of the system's.
extern "C" int fsync(int) {
  while (fault == BadDisk::hangs) ::usleep(1000);
  if (fault == 0) return 0;
  errno = EIO;
  return -1;
}
