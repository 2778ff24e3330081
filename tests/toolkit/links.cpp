#include "toolkit/links.h"

#include <gtest/gtest.h>

TEST(Links, AddressesAreCompletedAsBrowsersDo) {
  const View page = "https://www.test.com/a/item.html?id=1/2#top";
  const std::pair<View, View> cases[] = {
      {"http://i.com/a.jpg", "http://i.com/a.jpg"},
      {"//i.com/a.jpg", "https://i.com/a.jpg"},
      {" //i.com/a\t b.jpg?x=1&amp;y=2\n", "https://i.com/a b.jpg?x=1&y=2"},
      {"/b.jpg", "https://www.test.com/b.jpg"},
      {"b.jpg", "https://www.test.com/a/b.jpg"},
      {"http:\\/\\/i.com\\/a.jpg", "http://i.com/a.jpg"},
      {"?id=2", "https://www.test.com/a/item.html?id=2"},
      {"// a comment", ""},
      {"data:image/png;base64,AA//BB", ""},
      {"javascript:void(0)", ""},
      {"#", ""},
      {"", ""},
  };
  for (const auto& [address, whole] : cases) EXPECT_EQ(complete_address(page, address), whole) << address;
  EXPECT_EQ(complete_address("http://www.test.com", "b.jpg"), "http://www.test.com/b.jpg");
}
