#include "toolkit/names.h"

#include <gtest/gtest.h>

#include "toolkit/html.h"

namespace {

struct Change {
  Text from, to;
};

TEST(Names, TitlesLoseSlogansAndForbiddenCharacters) {
  const Change cases[] = {
      {"新款女鞋-淘宝网", "新款女鞋"},
      {"A/B*C &amp;\\u0026lt;(红)", "A-BXC 《 红"},
      {"Women&#39;s \"50%20cotton\" 100%", "Women’s 50_cotton 100"},
      {"caf&eacute; &middot; &ldquo;新款&rdquo; 2&times;1&hellip;", "café · “新款” 2×1…"},
      {"尽在阿里巴巴", ""},
      {"乗\\x…..倈|", "乗＼x…倈"},
      {Text(100, 'a'), Text(70, 'a')},
      {Text(69, 'a') + "啊", Text(69, 'a')},
  };
  for (const auto& c : cases) EXPECT_EQ(title_to_file_name(c.from), c.to) << c.from;
}

TEST(Names, TheLastGuardGivesValidNamesOnly) {
  const Change cases[] = {
      {"../../etc/passwd", "etcpasswd"},
      {" .a.jpg. ", "a.jpg"},
      {"..", "7"},
      {"..jpg", "7.jpg"},
      {".NET", "NET"},
      {"Đỏ\u200B\u202E\u2003.\uFEFF", "Đỏ"},  // marks and blanks that nobody sees
      {"裙\u200D红\uFE0F👨‍👩‍👧", "裙红👨‍👩‍👧"},  // a mark that joins emoji
      {"A\xE4\xB9:\x97"
       "B",
       "AB"},
      {"\x01\n", "7"},
      {"乗倈", "乗倈"},
      {"CON", "_CON"},
      {"lpt1.txt", "_lpt1.txt"},
      {"console", "console"},
  };
  for (const auto& c : cases) EXPECT_EQ(safe_name(c.from, "7"), c.to) << c.from;
  EXPECT_EQ(safe_name("", "../x"), "x");

  EXPECT_EQ(safe_name(Text(149, 'a') + " b", "7"), Text(149, 'a'));
  const Text name = safe_name(Text(300, 'a') + ".jpg", "7");
  EXPECT_EQ(name, Text(146, 'a') + ".jpg");
  for (const Text letter : {"鞋", "Đ", "😀"}) {
    Text title;
    for (int i = 0; i < 300; ++i) title += letter;
    EXPECT_LE(safe_name(title, "7").size(), 225u) << letter;  // some bytes are left for "_2" and an ending
    const Text shorter = title.substr(0, 36 * letter.size()) + ".jpg";
    EXPECT_EQ(safe_name(shorter, "7"), shorter);
  }
}

TEST(Names, ExtensionsComeFromTheAddressWithoutItsQuery) {
  const Change cases[] = {
      {"http://a/b.jpg_400x400.jpg", ".jpg"},
      {"http://a/b.png?x=1.gif", ".png"},
      {"http://a/b.webp", ".webp"},
      {"http://a.com/b", ".jpg"},
      {"http://a/b.SS2", ".jpg"},
      {"http://a/b.png.dpg", ".png"},
      {"http://a/mmbiz_gif/0?wx=1", ".gif"},
      {"http://a/sz_mmbiz_png/0?wx=1", ".png"},
      {"http://a/b?f=x.gif&y", ".gif"},
      {"http://a/b.php", ".jpg"},
      {"http://a/b.mp4", ".mp4"},
  };
  for (const auto& c : cases) EXPECT_EQ(picture_extension_from_url(c.from), c.to) << c.from;
}

TEST(Html, DescriptionsLoseTheirLinks) {
  const Change cases[] = {
      {"<b>x</b><A href=\"x/1\">one</A><a\nhref=x/12>two</a>", "<b>x</b>onetwo"},
      {"<a b>abba</a><abbr>", "abba<abbr>"},
      {"MAP <MAP name=m><area href=x></MAP>!<img usemap=\"#m\">", "MAP !<img usemap=\"#m\">"},
      {"x<a href=1", "x<a href=1"},
      {"x<map>1", "x<map>1"},
  };
  for (const auto& c : cases) EXPECT_EQ(remove_description_links(c.from), c.to);
}

TEST(Html, PicturesWithALinkOrAMapLeaveTheDescription) {
  const Change cases[] = {
      {"<p></p><img src=1><img src=2 usemap=#m>\\ <map name=m>m</map><img src=3>", "<img src=1><img src=3>"},
      {"<img src=1><a href=x><img src=2></A>!", "<img src=1>!"},
      {"1<map >a</map>2<img src=1>3<map >b</map>4<map >c</map>5", "1245"},
  };
  for (const auto& c : cases) EXPECT_EQ(rework_description_maps(c.from), c.to);
}

}  // namespace
