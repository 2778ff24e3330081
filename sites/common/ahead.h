#pragma once
#include <deque>
#include <future>

// Runs work(0) … work(count - 1) on other threads, `at_once` at a time, and hands the results to take(i,
// result) on this one, in order, until it says false.
template <class Work, class Take>
void work_ahead(std::size_t count, std::size_t at_once, Work work, Take take) {
  std::deque<std::future<std::invoke_result_t<Work, std::size_t>>> ahead;
  for (std::size_t i = 0, next = 0; i < count; ++i) {
    for (; next < count && ahead.size() < at_once; ++next)
      ahead.push_back(std::async(std::launch::async, work, next));
    auto result = ahead.front().get();
    ahead.pop_front();
    if (!take(i, std::move(result))) return;
  }
}
