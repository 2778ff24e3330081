// Every way to get links: pages in, links and requests out. tests/README.md tells how to add one.
#include "collect/routes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

#include "tests/collect/world.h"
#include "tests/support/refusing_shop.h"

namespace {

// A site takes part as soon as its folder holds a links.txt, since the suite at the end is built
// from these names.
std::vector<std::string> sites_with_links() {
  std::vector<std::string> names;
  for (const auto& site : std::filesystem::directory_iterator(shops()))
    if (std::filesystem::exists(site.path() / "links.txt")) names.push_back(site.path().filename());
  return names;
}

const std::map<Text, Order> orders{{"sales", &Orders::sales},     {"popular", &Orders::popular},
                                   {"newest", &Orders::newest},   {"favourites", &Orders::favourites},
                                   {"dearest", &Orders::dearest}, {"cheapest", &Orders::cheapest}};

// "shop ADDRESS order=sales", "keyword SITE WORD pages=1-3".
Search search_from(const Text& line) {
  std::istringstream words(line);
  Text kind, subject, word;
  words >> kind >> subject;
  Search search;
  if (kind == "keyword") {
    search.route = route_for_keyword(subject);
    words >> search.wish.keyword;
  } else {
    const Target target = kind == "shop"   ? shop_at(subject)
                          : kind == "list" ? list_at(subject)
                                           : category_at(subject);
    search.route = target.route;
    search.wish.address = target.address;
  }
  while (words >> word) {
    if (word == "one_of_each") search.wish.one_of_each = true;
    // The name is what follows the six characters of "order=". A name that isn't in the table
    // throws, and that fails the test.
    if (word.starts_with("order=")) search.wish.order = orders.at(word.substr(6));
    // "pages=1-3" sets both ends. "pages=2" matches the first number alone and leaves last_page at
    // its default.
    if (word.starts_with("pages="))
      std::sscanf(word.c_str(), "pages=%d-%d", &search.wish.first_page, &search.wish.last_page);
  }
  return search;
}

class Sites : public testing::TestWithParam<std::string> {};

TEST_P(Sites, ListsGiveTheirLinks) {
  // An empty line separates the blocks. The first line of a block is the search, the others are
  // its links in the order in which they must be found.
  const Text list = read_file(shops() / GetParam() / "links.txt").value();
  for (const Text& block : split(list, "\n\n")) {
    const std::vector<Text> expected = lines(block);
    SCOPED_TRACE(expected[0]);
    const TestShop shop(GetParam());
    LinkWorld world;
    const Search search = search_from(expected[0]);
    ASSERT_TRUE(search.route);
    // For a shop the whole chain of fallbacks is checked, so a route that is used just when the
    // ones before it fail can't go unnoticed.
    for (const CrawlRoute* way = search.route; way && expected[0].starts_with("shop "); way = way->otherwise)
      EXPECT_TRUE(way->pages || !way->nothing_more[0].empty())
          << "reads one page, and calls it the whole shop";
    collect_links(world.run(), {search}, "");
    Text links;
    for (std::size_t i = 1; i < expected.size(); ++i) {
      // A line such as "? a.cn/list" is no link: that address must have been requested at least
      // once.
      if (expected[i].starts_with("? "))
        EXPECT_GT(shop.requests_for(expected[i].substr(2)), 0) << expected[i];
      else if (!expected[i].empty())
        links += expected[i] + "\r\n";
    }
    EXPECT_TRUE(world.list == links) << "found:\n" << replace(world.list, "\r\n", "\n");
    EXPECT_EQ(world.last_status, "共获得 " + std::to_string(lines(links).size()) + " 个宝贝链接！");
    EXPECT_EQ(world.refused_pages, std::vector<Text>{});
    if (testing::Test::HasFailure())
      for (const SeenRequest& request : shop.requests()) std::cout << request << "\n";
  }
}

// An undisturbed run first gives all links and the pages it asked for. Then one page at a time is
// refused, in each of the known ways. A shorter list is allowed as long as the status doesn't call
// it whole.
TEST_P(Sites, NeverCallAListWholeThatIsNot) {
  const TestShop shop(GetParam());
  const auto http = std::make_shared<RefusingShop>();
  const auto collect = [&](const Search& search) {
    LinkWorld world;
    // This comes before run(), which hands out the client that the world holds at that moment.
    world.http = http;
    collect_links(world.run(), {search}, "");
    const std::vector<Text> links = lines(world.list);
    const bool is_called_whole =
        world.last_status.ends_with("个宝贝链接！") || world.last_status == "这里没有宝贝！";
    // std::ranges::includes needs sorted ranges, so the links go into a set. Their order plays no
    // part here.
    return std::pair(std::set(links.begin(), links.end()), is_called_whole);
  };
  for (const Text& block : split(read_file(shops() / GetParam() / "links.txt").value(), "\n\n")) {
    const Search search = search_from(lines(block)[0]);
    http->pages.clear(), http->refused.clear();
    const std::set<Text> all = collect(search).first;
    // This is a copy, because the runs below go through the same http object.
    const std::map<Text, int> pages = http->pages;
    // A page that was asked for once is refused at once. One that was asked for five times is also
    // refused after its first answer, as when a list breaks off in the middle.
    for (const auto& [page, times] : pages)
      for (const auto& [name, refusal] : refusals)
        for (int answers = 0; answers < std::min(times, 2); ++answers) {
          http->refused = page, http->refusal = refusal, http->answers_left = answers;
          const auto [links, is_called_whole] = collect(search);
          EXPECT_TRUE(!is_called_whole || std::ranges::includes(links, all))
              << name << " after " << answers << " answers: " << page << "\n"
              << lines(block)[0];
        }
  }
}

INSTANTIATE_TEST_SUITE_P(All, Sites, testing::ValuesIn(sites_with_links()),
                         [](const auto& info) { return "_" + info.param; });

}  // namespace
