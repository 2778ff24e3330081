#pragma once
#include <cerrno>

// Tests don't wait until the real disk has their files.
void use_test_disk();

// While it lives, the disk takes every file, and loses it, never ends writing it, or can't tell.
class BadDisk {
 public:
  enum Fault { loses = EIO, cannot_tell = EOPNOTSUPP, hangs = -1 };
  explicit BadDisk(Fault);
  ~BadDisk();
  BadDisk(const BadDisk&) = delete;
  BadDisk& operator=(const BadDisk&) = delete;
};
