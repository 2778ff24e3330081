#pragma once
// One item of a shop, from its link to the files on disk.
#include <gtest/gtest.h>

#include <map>
#include <regex>
#include <set>
#include <span>

#include "sites/routes.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"
#include "toolkit/clock.h"

inline const Path shops = KOLVANE_SHOPS;

// Those whose folder holds such a list.
inline std::vector<std::string> shops_with(const std::string& list) {
  std::vector<std::string> names;
  for (const auto& shop : std::filesystem::directory_iterator(shops))
    if (std::filesystem::exists(shop.path() / list)) names.push_back(shop.path().filename());
  return names;
}

// What each address answers, to tell where a saved file came from.
inline std::map<Bytes, std::string> sources(std::span<const SeenRequest> requests, Http& http) {
  std::map<Bytes, std::string> found;
  for (const SeenRequest& request : requests) {
    const Text address = (request.secure ? "https://" : "http://") + request.host + request.path;
    found.emplace(http.send({.url = address}, {}).body, gbk_to_utf8(address));
  }
  return found;
}

// Times stand in names where a shop tells no id, and at the end of the names of review pictures.
inline std::string without_times(std::string path, const std::set<std::string>& times) {
  for (const std::string& time : times)
    if (const auto at = path.find(time); at != std::string::npos) path.replace(at, time.size(), "TIME");
  return std::regex_replace(path, std::regex(gbk_to_utf8("(/（.*_\\d+_\\d+_\\d+)\\d{5}([._])")), "$1TIME$2");
}

// Those that a page names without a host lie beside it.
inline void expect_local_pictures(const Path& page) {
  for (const Text& address : entries(read_file(page).value_or(""), " src=\""))
    EXPECT_TRUE(contains(address, "//") ||
                std::filesystem::exists(page.parent_path() / to_path(url_decode(address))))
        << gbk_to_utf8(address);
}

struct SavedFiles {
  std::multiset<std::string> lines{};       // as the lists have them; of a folder only when it is empty
  std::map<std::string, Bytes> contents{};  // by path
};

inline SavedFiles saved_files(const Path& save, const std::map<Bytes, std::string>& sources,
                              const std::set<std::string>& times) {
  SavedFiles saved;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(save)) {
    const std::string path = without_times(std::filesystem::relative(entry.path(), save), times);
    if (entry.is_directory()) {
      if (std::filesystem::is_empty(entry)) saved.lines.insert(path + "/");
      continue;
    }
    const Bytes bytes = read_file(entry.path()).value();
    const auto source = sources.find(bytes);
    saved.lines.insert(source == sources.end() ? path : path + " <- " + source->second);
    saved.contents[path] = bytes;
    if (path.ends_with(gbk_to_utf8("/详情.html"))) expect_local_pictures(entry.path());
  }
  return saved;
}

// `list`: a link, then every file that must come of it; tests/README.md tells more.
inline void expect_whole_item(const Path& list, const TestShop& shop, ItemWorld& world,
                              const std::function<Outcome(const Worker&, const Text& link)>& run) {
  std::istringstream expected(read_file(list).value());
  std::string link;
  std::getline(expected, link);
  const std::size_t earlier_requests = shop.requests().size();

  world.wishes.store.naming.文件夹标题 = "商品标题_商品ID或日期_货号_商品编码";
  const Job job = job_for(utf8_to_gbk(link), false);
  ASSERT_TRUE(job.worker) << "no shop takes " << link;
  const std::time_t begin = std::time(nullptr);
  const Outcome outcome = run(job.worker, job.link);
  std::set<std::string> times;
  for (std::time_t time = begin; time <= std::time(nullptr); ++time) times.insert(date_digits(time));
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.failed, 0);

  const auto requests = shop.requests();
  SavedFiles saved = saved_files(world.wishes.options.save_folder,
                                 sources(std::span(requests).subspan(earlier_requests), *world.http), times);
  std::multiset<std::string> wanted;
  for (std::string line; std::getline(expected, line);) {
    const auto mark = line.find(" ~ ");
    if (mark == std::string::npos) {
      wanted.insert(line);
    } else {
      const std::string text = gbk_to_utf8(saved.contents[line.substr(0, mark)]);
      EXPECT_NE(text.find(line.substr(mark + 3)), std::string::npos) << line << "\nin " << text;
    }
  }
  std::string found;
  for (const std::string& line : saved.lines) found += line + "\n";
  EXPECT_TRUE(saved.lines == wanted) << found;
}
