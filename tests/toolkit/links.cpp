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

TEST(Links, AnIdIsTheWholeValue) {
  EXPECT_EQ(id_in_link("https://a.com/item/detail?sku_id=5&id=7#top", "id="), "7");
  EXPECT_EQ(id_in_link("https://a.com/product/5.html", "id=", "/product/"), "5");
}

// Whoever decides where the user's login goes must read an address as the client does.
TEST(Links, AHostIsWhereTheClientAsks) {
  const std::pair<View, View> cases[] = {
      {"HTTPS://Item.JD.com/1.html", "item.jd.com"},
      {"//img.test.com:8080?a=/", "img.test.com"},
      {"192.168.1.5:8080", "192.168.1.5"},  // as the user names a server of his own
      {"http://taobao.com:80@test.com/", "test.com"},
      {"http://taobao.com\\@test.com/", "test.com"},
      {"http://127%2E0.0.1/", "127.0.0.1"},
      {"test.com/go?to=//taobao.com/", "test.com"},
      {"http:///a", ""},
      {"", ""},
  };
  for (const auto& [address, host] : cases) EXPECT_EQ(host_of(address), host) << address;
}
