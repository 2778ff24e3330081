#pragma once
// One item of a shop, from its link to the files on disk.
#include <gtest/gtest.h>

#include "sites/routes.h"
#include "tests/support/item_world.h"
#include "tests/support/saved_files.h"

// Those whose folder holds such a list.
inline std::vector<std::string> shops_with(const std::string& list) {
  std::vector<std::string> names;
  for (const auto& shop : std::filesystem::directory_iterator(shops()))
    if (std::filesystem::exists(shop.path() / list)) names.push_back(shop.path().filename());
  return names;
}

// `list`: a link, then every file that must come of it; tests/README.md tells more.
inline void expect_whole_item(const Path& list, const TestShop& shop, ItemWorld& world,
                              const std::function<Outcome(const Worker&, const Text& link)>& run) {
  std::istringstream expected(read_file(list).value());
  std::string link;
  std::getline(expected, link);
  const std::size_t earlier_requests = shop.requests().size();

  world.wishes.store.naming.文件夹标题 = "商品标题_商品ID或日期_货号_商品编码";
  const Job job = job_for(link, false);
  ASSERT_TRUE(job.worker) << "no shop takes " << link;
  const std::time_t begin = std::time(nullptr);
  const Outcome outcome = run(job.worker, job.link);
  std::set<std::string> times;
  for (std::time_t time = begin; time <= std::time(nullptr); ++time) times.insert(date_digits(time));
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.failed, 0);

  const auto requests = shop.requests();
  const SavedFiles saved =
      saved_files(world.wishes.options.save_folder,
                  sources(std::span(requests).subspan(earlier_requests), *world.http), times);
  expect_saved(expected, saved);
  if (!testing::Test::HasFailure()) return;
  std::cout << "Taken for: " << job.route.platform
            << "\nLast status line: " << (world.status_lines.empty() ? "" : world.status_lines.back())
            << "\nRequests:\n";
  for (const SeenRequest& request : std::span(requests).subspan(earlier_requests))
    std::cout << request << "\n";
}
