/*
 * Checks searching, cutting, shortening and converting of texts. Texts are UTF-8 and positions are
 * counted in bytes, while lengths for shortening go by what a character takes in GBK. The codec
 * tests compare the bytes for files with those for programs that know GBK alone, and the last one
 * runs the project's own sources through clean_text.
 */
#include "toolkit/text.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/support/test_shop.h"

namespace {

using Texts = std::vector<Text>;

TEST(Text, SearchesTellWhereATextStands) {
  struct {
    Text text, what;
    // Byte positions: 乗 takes three bytes, so the second bar is at 5. An empty text is found at
    // the start, but not from the end.
    std::size_t first, last;
  } const cases[] = {
      {"a|乗|b", "|", 1, 5},
      {"啊啊啊", "啊", 0, 6},
      {"abc", "", 0, View::npos},
      {"abc", "abcd", View::npos, View::npos},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(find(c.text, c.what), c.first) << c.text;
    EXPECT_EQ(find_last(c.text, c.what), c.last) << c.text;
  }
  EXPECT_EQ(find(Text("aXa"), Text("a"), 1), 2u);
}

TEST(Text, AnyCaseFoldsLettersOnly) {
  const Text far(1000, '-');
  EXPECT_EQ(find(far + "<DIV", "<div", 0, Case::any), 1000u);
  // These two differ by the same bit as a small and a capital letter, so folding by that bit alone
  // would take them for equal.
  EXPECT_EQ(find("{", "[", 0, Case::any), View::npos);
  EXPECT_EQ(find_last("aBAb", "ab", View::npos, Case::any), 2u);
  EXPECT_EQ(replace("Map乤mAP", "map", "", Case::any), "乤");
}

TEST(Text, ReplaceSplitTrimAndShorten) {
  // The second byte of 乗 in GBK is that of a backslash, which must not be replaced.
  EXPECT_EQ(replace("乗\\乗", "\\", "/"), "乗/乗");
  // What was put in isn't searched again: the first two letters become one, and the third stays.
  EXPECT_EQ(replace("aaa", "aa", "a"), "aa");
  EXPECT_EQ(replace("abc", "", "x"), "abc");
  // The empty piece after the last separator is dropped, one between two separators is kept.
  EXPECT_EQ(split("倈|b||", "|"), (Texts{"倈", "b", ""}));
  EXPECT_EQ(split("", "|"), Texts{});
  EXPECT_EQ(lines("a\r\nb\n\rc\r\n"), (Texts{"a", "b", "", "c"}));
  EXPECT_EQ(trim(" 　a b　 　"), "a b");
  // Each 啊 counts as 2, so the whole is 5 long and only one of them fits into 4.
  EXPECT_EQ(shorten("a啊啊", 4), "a啊");
  EXPECT_EQ(shorten("a啊啊", 5), "a啊啊");
  EXPECT_EQ(shorten("Đỏ😀😀", 9), "Đỏ😀");
  // A family is three figures of 4 and two joiners of 2, together 16. With 裙 one makes 18 and two
  // make 34, and the second goes as a whole.
  EXPECT_EQ(shorten("裙👨‍👩‍👧👨‍👩‍👧", 30),
            "裙👨‍👩‍👧");                             // a whole family
  // Letter and marks count 1 + 2 + 2 + 2 = 7. Leaving out the whole letter would leave nothing, so
  // here alone the marks are cut.
  EXPECT_EQ(shorten("a\u0323\u0302\u0302", 5), "a\u0323\u0302");  // nothing but one letter
  EXPECT_EQ(shorten("xe\u0323\u0302", 5), "x");
}

TEST(Text, Cuts) {
  EXPECT_EQ(text_between_markers("a<B>x</b>", "<b>", "</B>"), "x");
  EXPECT_EQ(text_between_markers("</b><b>x", "<b>", "</b>"), "");
  // Goes to the last end mark and from there back to the nearest begin.
  EXPECT_EQ(find_text_from_end("a.mp4 http://x/v.mp4", ".mp4", "http"), "://x/v");
  EXPECT_EQ(piece("x<a>1</a>2", "<a>", "</a>"), "1");
  // Another begin ends a piece just as the end mark does, and so does the end of the text.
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
  // The one line end is shared by 20,000 begins. Copying the rest of the page for each would take
  // several gigabytes.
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
  for (const auto& c : cases) EXPECT_EQ(number(c.text), c.value) << c.text;
  EXPECT_EQ(number_text(12.5), "12.5");
  EXPECT_EQ(number_text(100), "100");
  EXPECT_EQ(number_text(0.1 + 0.2), "0.3");
  EXPECT_EQ(number_text(-0.00001), "0");
}

// Files that earlier versions wrote, and programs that read nothing but GBK, know a text by these bytes.
TEST(TextCodec, FilesAndPackagesHaveTheirOwnBytes) {
  struct {
    Text text;
    // In files a character outside GBK takes four bytes and can be read back; in plain GBK it
    // becomes a question mark. Where that would happen, gbk_or_utf8 keeps the UTF-8.
    Bytes file, gbk;
    std::size_t length;
  } const cases[] = {
      {"a啊—·€", "a\xB0\xA1\xA1\xAA\xA1\xA4\xA2\xE3", "a\xB0\xA1\xA1\xAA\xA1\xA4\xA2\xE3", 9},
      {"Größe",
       "Gr\x81\x30\x8B\x32\x81\x30\x89\x38"
       "e",
       "Gr??e", 7},
      {"鞋😀!", "\xD0\xAC\x94\x39\xFC\x36!", "\xD0\xAC?!", 7},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(file_bytes(c.text), c.file) << c.text;
    EXPECT_EQ(text_from_file(c.file), c.text);
    EXPECT_EQ(gbk_bytes(c.text), c.gbk);
    EXPECT_EQ(gbk_or_utf8(c.text), c.file == c.gbk ? c.gbk : c.text);
    EXPECT_EQ(gbk_length(c.text), c.length);
  }
  EXPECT_EQ(text_from_file("\x80 \xFF"), "€ ?");
}

TEST(TextCodec, WhatComesInIsSoundAndHasTheUsualSigns) {
  // The stray byte gives one question mark, and the broken start of a character gives one for its
  // three bytes together.
  EXPECT_EQ(clean_text("björn\xA0\xF0\x9F\x98 😀"), "björn?? 😀");
  EXPECT_EQ(clean_text("\u00A5\u00A012 \u00A3\u00A2\uFFFD"), "￥ 12 ￡￠?");
  EXPECT_TRUE(is_utf8("a啊乗—·…€〇"));
  for (View bad : {"\xC0\x80", "\xE5\x95", "\xED\xA0\x80", "\xF5\x80\x80\x80", "\xB0\xA1", "12345678\xFF"})
    EXPECT_FALSE(is_utf8(bad));
}

// A mark with a character that texts lose when they come in would never be found in a page.
TEST(TextCodec, KeepsEveryCharacterOfTheSources) {
  const Path root = shops().parent_path().parent_path();
  int sources = 0;
  for (const char* folder : {"platform", "toolkit", "visit", "sites", "collect", "albums", "app"})
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / folder)) {
      if (entry.path().extension() != ".cpp" && entry.path().extension() != ".h") continue;
      ++sources;
      std::ifstream file(entry.path());
      for (std::string line; std::getline(file, line);) EXPECT_EQ(clean_text(line), line) << entry.path();
    }
  // Keeps the test from passing because hardly any sources were found.
  EXPECT_GT(sources, 100);
}

}  // namespace
