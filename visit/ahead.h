#pragma once
#include <deque>
#include <future>

inline constexpr std::size_t files_at_once = 4;

// Runs work(0) … work(count - 1) on other threads, `at_once` at a time, and hands the results to take(i,
// result) on this one, in order, until it says false.
template <class Work, class Take>
void work_ahead(std::size_t count, std::size_t at_once, Work work, Take take) {
  std::deque<std::future<std::invoke_result_t<Work, std::size_t>>> ahead;
  std::size_t next = 0;
  const auto start_more = [&] {
    for (; next < count && ahead.size() < at_once; ++next)
      ahead.push_back(std::async(std::launch::async, work, next));
  };
  start_more();
  for (std::size_t i = 0; i < count; ++i) {
    auto result = ahead.front().get();
    ahead.pop_front();
    if (at_once > 1) start_more();  // they run while this one is taken
    if (!take(i, std::move(result))) return;
    start_more();
  }
}
