#include "tests/support/test_disk.h"

#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <filesystem>
#include <new>
#include <string>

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

// The test program has these two in place of the system's.
extern "C" int fsync(int) {
  while (fault == BadDisk::hangs) ::usleep(1000);
  errno = fault;
  return fault == 0 ? 0 : -1;
}

// Whoever replaces a file waits for the same disk. What is added to the program's own lists lies on another.
extern "C" int fdatasync(int file) {
  const auto place = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file));
  return place.extension() == ".kolvane-part" ? ::fsync(file) : 0;
}
