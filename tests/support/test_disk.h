#pragma once
// Tests don't wait until the real disk has their files.
void use_test_disk();

// While it lives, the disk takes every file and loses it. The system tells so only once, as it does with a
// real one.
class FailingDisk {
 public:
  FailingDisk();
  ~FailingDisk();
  FailingDisk(const FailingDisk&) = delete;
  FailingDisk& operator=(const FailingDisk&) = delete;
};
