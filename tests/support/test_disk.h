#pragma once
// Tests don't wait until the real disk has their files.
void use_test_disk();

// While it lives, the disk takes every file, and loses it or never ends writing it.
class BadDisk {
 public:
  enum Fault { loses = 1, hangs };
  explicit BadDisk(Fault);
  ~BadDisk();
  BadDisk(const BadDisk&) = delete;
  BadDisk& operator=(const BadDisk&) = delete;
};
