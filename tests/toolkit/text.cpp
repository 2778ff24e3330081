#include "toolkit/text.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/support/test_shop.h"

namespace {

using Texts = std::vector<Text>;

// Second bytes: 乗 81\, 倈 82|, 丂 81@, 乤 81a.
TEST(Text, SearchesNeverMatchInsideACharacter) {
  struct {
    Text text, what;
    std::size_t first, last;
  } const cases[] = {
      {"乗\\b\\", "\\", 2, 4},
      {"倈|倈", "|", 2, 2},
      {"丂丂丂", "@", View::npos, View::npos},
      {"啊啊啊", "啊", 0, 4},
      {"\xB0\xA1\xB0\xA1", "\xA1\xB0", View::npos, View::npos},
      {"abc", "", 0, View::npos},
      {"abc", "abcd", View::npos, View::npos},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(find(c.text, c.what), c.first) << gbk_to_utf8(c.text);
    EXPECT_EQ(find_last(c.text, c.what), c.last) << gbk_to_utf8(c.text);
  }
  EXPECT_EQ(find(Text("aXa"), Text("a"), 1), 2u);
}

TEST(Text, AnyCaseFoldsLettersOnly) {
  const Text far(1000, '-');
  EXPECT_EQ(find(far + "<DIV", "<div", 0, Case::any), 1000u);
  EXPECT_EQ(find("乤", "乁", 0, Case::any), View::npos);  // 81a and 81A
  EXPECT_EQ(find("{", "[", 0, Case::any), View::npos);
  EXPECT_EQ(find_last("aBAb", "ab", View::npos, Case::any), 2u);
  EXPECT_EQ(replace("Map乤mAP", "map", "", Case::any), "乤");
}

TEST(Text, ReplaceSplitAndTrimKeepCharactersWhole) {
  EXPECT_EQ(replace("乗\\乗", "\\", "/"), "乗/乗");
  EXPECT_EQ(replace("aaa", "aa", "a"), "aa");
  EXPECT_EQ(replace("abc", "", "x"), "abc");
  EXPECT_EQ(split("倈|b||", "|"), (Texts{"倈", "b", ""}));
  EXPECT_EQ(split("", "|"), Texts{});
  EXPECT_EQ(lines("a\r\nb\n\rc\r\n"), (Texts{"a", "b", "", "c"}));
  EXPECT_EQ(trim(" 　a b　 　"), "a b");
  EXPECT_EQ(trim("\xC1\xA1\xA1"), "\xC1\xA1\xA1");
  EXPECT_EQ(shorten("a啊啊", 4), "a啊");
  EXPECT_EQ(shorten("a啊啊", 5), "a啊啊");
}

TEST(Text, Cuts) {
  EXPECT_EQ(text_between_markers("a<B>x</b>", "<b>", "</B>"), "x");
  EXPECT_EQ(text_between_markers("</b><b>x", "<b>", "</b>"), "");
  EXPECT_EQ(find_text_from_end("a.mp4 http://x/v.mp4", ".mp4", "http"), "://x/v");
  EXPECT_EQ(piece("x<a>1</a>2", "<a>", "</a>"), "1");
  EXPECT_EQ(piece("x<a>1<a>2</a>", "<a>", "</a>"), "1");
  EXPECT_EQ(piece("x<a>1", "<a>", "</a>"), "1");
  EXPECT_EQ(piece("x<a>1", "<b>", "</a>"), "");
  EXPECT_EQ(before("name-shop", "-"), "name");
  EXPECT_EQ(before("name", "-"), "name");
  EXPECT_EQ(entries("0 src=\"1\" src=\"2", "src=\""), (Texts{"1", "2"}));
}

TEST(Text, CutAllStartsAgainAfterEachBegin) {
  EXPECT_EQ(cut_all_between_markers("<a>1</a><a>2</a><a>3", "<a>", "</a>"), (Texts{"1", "2"}));
  EXPECT_EQ(cut_all_between_markers("<a><a>x</a>", "<a>", "</a>"), (Texts{"<a>x", "x"}));

  Text page;
  for (int i = 0; i < 20'000; ++i) page += "http://picture.example/a.jpg,";
  EXPECT_LT(cut_all_between_markers(page + "\r\n", "://", "\r\n").size(), 200u);
}

TEST(Text, DuplicateLinesGoOnlyWhenWhollyEqual) {
  EXPECT_EQ(remove_duplicate_lines("abc\r\n\r\nab\nabc\r\nAB"), "abc\r\nab\r\nAB");
  EXPECT_EQ(remove_duplicate_lines("  x\r\ny  "), "x\r\ny");
}

TEST(Text, Numbers) {
  struct {
    Text text;
    double value;
  } const cases[] = {{"12.50元", 12.5}, {" -3", -3}, {"+.5", .5}, {"元12", 0},
                     {"nan", 0},        {"", 0},     {"1e5", 1}};
  for (const auto& c : cases) EXPECT_EQ(number(c.text), c.value) << gbk_to_utf8(c.text);
  EXPECT_EQ(number_text(12.5), "12.5");
  EXPECT_EQ(number_text(100), "100");
  EXPECT_EQ(number_text(0.1 + 0.2), "0.3");
  EXPECT_EQ(number_text(-0.00001), "0");
}

TEST(TextCodec, TurnsEveryWayAndMarksWhatGbkLacks) {
  const Text text = "a啊乗—·…€〇";
  const Bytes utf8 = reinterpret_cast<const char*>(u8"a啊乗—·…€〇");
  EXPECT_EQ(gbk_to_utf8(text), utf8);
  EXPECT_EQ(utf8_to_gbk(utf8), text);
  EXPECT_EQ(utf16_to_gbk(gbk_to_utf16(text)), text);
  EXPECT_EQ(gbk_to_utf8("\x80"), gbk_to_utf8("€"));
  EXPECT_EQ(utf8_to_gbk("bj\xC3\xB6rn \xF0\x9F\x98\x80!"), "bj?rn ?!");
  EXPECT_EQ(utf16_to_gbk(u"\U0001F600!"), "?!");
  EXPECT_EQ(utf8_to_gbk("\xC2\xA5\xC2\xA0"
                        "12"),
            "￥ 12");

  EXPECT_TRUE(is_utf8(utf8));
  for (View bad : {"\xC0\x80", "\xE5\x95", "\xED\xA0\x80", "\xF5\x80\x80\x80", "\xB0\xA1", "12345678\xFF"})
    EXPECT_FALSE(is_utf8(bad));
}

// A mark with another one would never be found in a page.
TEST(TextCodec, HasEveryCharacterOfTheSources) {
  const Path root = shops().parent_path().parent_path();
  int sources = 0;
  for (const char* folder : {"platform", "toolkit", "visit", "sites", "collect", "albums", "app"})
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / folder)) {
      if (entry.path().extension() != ".cpp" && entry.path().extension() != ".h") continue;
      ++sources;
      std::ifstream file(entry.path());
      for (std::string line; std::getline(file, line);)
        EXPECT_EQ(gbk_to_utf8(utf8_to_gbk(line)), line) << entry.path();
    }
  EXPECT_GT(sources, 100);
}

}  // namespace
