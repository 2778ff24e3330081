/*
 * Checks how pictures() cuts addresses out of a piece of a page and finds the name that belongs to
 * each. A case gives the text, the cuts and the expected result, written as one string of
 * address=name pairs so that order and missing names count, too.
 */
#include <gtest/gtest.h>

#include "sites/common/site.h"

namespace {

TEST(Cuts, PicturesComeWithTheNamesBesideThem) {
  using Where = PictureCuts::Name::Where;
  struct Case {
    View block;
    PictureCuts cuts;
    std::string found;  // address=name, each
  };
  // With "nearest" the last name before a picture wins, with "before" the first one since the
  // picture before it. A rewrite without a second part deletes its text. without_size takes away
  // what follows a picture's ending, so a.png_60x60.jpg becomes a.png, while c_d.jpg stays.
  const Case cases[] = {
      {R"(<img src="//i.com/a.jpg" title="red"><img src="https://i.com//b.jpg">)",
       {.name = {"title=\""}},
       "//i.com/a.jpg=red https://i.com//b.jpg= "},
      {R"(["http:\/\/i.com\/a.jpg","\/\/i.com\/b.jpg"])", {}, "http://i.com/a.jpg= //i.com/b.jpg= "},
      {R"(<i t="x" t="red"><img src="//i.com/a.jpg"><i t="blue"><img src="//i.com/b.jpg">)",
       {.each = "src=\"//", .name = {"t=\"", "\"", Where::nearest}},
       "//i.com/a.jpg=red //i.com/b.jpg=blue "},
      {R"(<i t="red" t="x"><img src="//i.com/a.jpg"><i t="blue"><img src="//i.com/b.jpg">)",
       {.each = "src=\"//", .name = {"t=\"", "\"", Where::before}},
       "//i.com/a.jpg=red //i.com/b.jpg=blue "},
      {R"(a url(//i.com/a_60x60.jpg?x) href="//i.com/")",
       {.each = "url(//", .end = ")", .rewrites = {{"_60x60"}}, .cut_at = {"?"}},
       "//i.com/a.jpg= "},
      {R"(big="http:\/\/i.com\/small\/a.jpg")",
       {.each = "big=\"", .rewrites = {{"/small/", "/large/"}}},
       "http://i.com/large/a.jpg= "},
      {R"(src="//i.com/a.png_60x60.jpg" src="//i.com/b.jpeg_380.jpg" src="//i.com/c_d.jpg" src="//i.com/e.bmp_60x60.jpg")",
       {.each = "src=\"", .without_size = true},
       "//i.com/a.png= //i.com/b.jpeg= //i.com/c_d.jpg= //i.com/e.bmp= "},
      {R"({"url":"i.com\/a\u002Ejpg"})", {.each = "\"url\":\"", .prefix = "http://"}, "http://i.com/a.jpg= "},
      {"nothing", {}, ""},
  };
  for (const Case& c : cases) {
    std::string found;
    for (const RemotePicture& picture : pictures(c.block, c.cuts))
      found += picture.url + "=" + picture.name + " ";
    EXPECT_EQ(found, c.found);
  }
}

// An item's thread can't be stopped while it searches.
TEST(Cuts, ManyCommentsTakeNoTime) {
  // Each "//" could begin an address, and none leads to a picture. Searching from each one to the
  // end of the block would take quadratic time.
  Text block;
  for (int i = 0; i < 50'000; ++i) block += "//中";
  const auto begin = std::chrono::steady_clock::now();
  pictures(block);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(3));
}

}  // namespace
