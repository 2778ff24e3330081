#pragma once
#include <gtest/gtest.h>

#include <iostream>

#include "tests/support/test_disk.h"

// A filter that fits no test is a mistake in the filter, not a success.
inline int run_tests() {
  use_test_disk();
  const int result = RUN_ALL_TESTS();
  if (testing::GTEST_FLAG(list_tests) || testing::UnitTest::GetInstance()->test_to_run_count() > 0)
    return result;
  std::cerr << "No test fits the filter.\n";
  return 1;
}
