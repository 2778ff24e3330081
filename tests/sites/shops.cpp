// One item of each shop, from its link to the files on disk. tests/README.md tells how to add one.
#include <gtest/gtest.h>

#include <map>
#include <regex>
#include <set>

#include "sites/routes.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"
#include "toolkit/clock.h"

namespace {

namespace fs = std::filesystem;
const fs::path shops = KOLVANE_SHOPS;

std::vector<std::string> shops_with_an_item() {
  std::vector<std::string> names;
  for (const auto& shop : fs::directory_iterator(shops))
    if (fs::exists(shop.path() / "expected.txt")) names.push_back(shop.path().filename());
  return names;
}

// What each address answers, to tell where a saved file came from.
std::map<Bytes, std::string> sources(const TestShop& shop, Http& http) {
  std::map<Bytes, std::string> found;
  for (const SeenRequest& request : shop.requests()) {
    const Text address = (request.secure ? "https://" : "http://") + request.host + request.path;
    found.emplace(http.send({.url = address}, {}).body, gbk_to_utf8(address));
  }
  return found;
}

// Times stand in names where a shop tells no id, and at the end of the names of review pictures.
std::string without_times(std::string path, const std::set<std::string>& times) {
  for (const std::string& time : times)
    if (const auto at = path.find(time); at != std::string::npos) path.replace(at, time.size(), "TIME");
  return std::regex_replace(path, std::regex(gbk_to_utf8("(/（.*_\\d+_\\d+_\\d+)\\d{5}\\.")), "$1TIME.");
}

void expect_local_pictures(const fs::path& page) {
  for (const Text& address : entries(read_file(page).value_or(""), "file://"))
    EXPECT_TRUE(fs::exists(to_path(url_decode(address)))) << gbk_to_utf8(address);
}

class Shops : public testing::TestWithParam<std::string> {};

TEST_P(Shops, ItemComesWhole) {
  std::istringstream expected(read_file(shops / GetParam() / "expected.txt").value());
  std::string link;
  std::getline(expected, link);

  TestShop shop(GetParam());
  ItemWorld world;
  world.wishes.store.naming.文件夹标题 = "商品标题_商品ID或日期_货号_商品编码";
  const Job job = job_for(utf8_to_gbk(link), false);
  ASSERT_TRUE(job.worker) << "no shop takes " << link;
  const std::time_t begin = std::time(nullptr);
  const Outcome outcome = world.run(job.worker, job.link);
  std::set<std::string> times;
  for (std::time_t time = begin; time <= std::time(nullptr); ++time) times.insert(date_digits(time));
  EXPECT_TRUE(outcome.finished());
  EXPECT_EQ(outcome.failed, 0);

  const auto source = sources(shop, *world.http);
  const fs::path save = world.wishes.options.save_folder;
  std::multiset<std::string> files, wanted;
  std::map<std::string, Bytes> texts;
  for (const auto& entry : fs::recursive_directory_iterator(save)) {
    const std::string path = without_times(fs::relative(entry.path(), save), times);
    if (entry.is_directory()) {
      if (fs::is_empty(entry)) files.insert(path + "/");
      continue;
    }
    const Bytes bytes = read_file(entry.path()).value();
    const auto from = source.find(bytes);
    files.insert(from == source.end() ? path : path + " <- " + from->second);
    texts[path] = bytes;
    if (entry.path().extension() == ".html") expect_local_pictures(entry.path());
  }
  for (std::string line; std::getline(expected, line);) {
    const auto text = line.find(" ~ ");
    if (text == std::string::npos) {
      wanted.insert(line);
    } else {
      EXPECT_NE(gbk_to_utf8(texts[line.substr(0, text)]).find(line.substr(text + 3)), std::string::npos)
          << line;
    }
  }
  std::string found;
  for (const std::string& line : files) found += line + "\n";
  EXPECT_TRUE(files == wanted) << found;
}

INSTANTIATE_TEST_SUITE_P(All, Shops, testing::ValuesIn(shops_with_an_item()),
                         [](const auto& info) { return info.param; });

}  // namespace
