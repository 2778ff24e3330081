#include "toolkit/encoding.h"

#include <gtest/gtest.h>

#include "toolkit/json.h"

namespace {

using Texts = std::vector<Text>;

TEST(Encoding, PagesComeInAnyCharset) {
  const Text utf8 = "价格€";
  const Bytes gbk = file_bytes("价格");
  struct {
    Bytes body;
    Text charset, text;
  } const cases[] = {
      {utf8, "", "价格€"},
      {"\xEF\xBB\xBF" + utf8, "text/html", "价格€"},
      {utf8 + "\xE4\xBB", "", "价格€?"},  // broken off inside a character
      {"<meta charset=\"utf-8\">" + utf8 + "\xFF", "", "<meta charset=\"utf-8\">价格€?"},  // one bad byte
      {utf8 + "\xFF" + utf8, "", "价格€?价格€"},
      {gbk, "", "价格"},
      {gbk + "\x81\x01\x81", "gbk", "价格?\x01?"},
      {gbk, "text/html; charset=GB2312", "价格"},
      {"a\x81\x30\x81\x30" + gbk, "gb18030", "a\u0080价格"},
      {"\x89\xBF\x8A\x69", "text/html;charset=\"Shift_JIS\"", "価格"},
      {"caf\xE9", "iso-8859-1", "café"},
      {gbk, "no-such-thing", "价格"},
      {"", "utf-8", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(page_bytes_to_text(c.body, c.charset), c.text) << c.text;
}

TEST(Encoding, ScriptStringsAndReferencesAreDecoded) {
  struct {
    Text text, decoded;
  } const scripts[] = {
      {"\\u4e2d%u6587%41\\x3C\\/\\\"", "中文A</\""}, {"\\\\u4e2d", "中"},
      {"\\ud83d\\ude00 \\ud83d!", "😀 ?!"},           {"a\r\nb'c’乗\\n", "a\r\nb'c’乗\n"},
      {"100% \\u12 %u12 \\", "100% u12 %u12 \\"},
  };
  for (const auto& c : scripts) EXPECT_EQ(script_unescape(c.text), c.decoded) << c.text;

  EXPECT_EQ(decode_numeric_entities("a&#20013;&#x6587;&#65b&#;&#128512;&#99999999;"), "a中文Ab&#;😀?");
  EXPECT_EQ(decode_entities("&lt;A&amp;B&gt; &quot;1&#39;&quot; &amp;lt; R&D &copy"),
            "<A&B> \"1'\" &lt; R&D &copy");
  EXPECT_EQ(decode_entities("&ldquo;caf&eacute;&rdquo;&mdash;&nbsp;&ensp;&nothing; &;&thetasym;"),
            "“café”—  &nothing; &;ϑ");
}

TEST(Encoding, HtmlBecomesPlainText) {
  EXPECT_EQ(strip_html_to_text("<p class=a> two  \r\n\twords&nbsp;</p> "), "two words");
  EXPECT_EQ(strip_html_to_text("a<br>b 1 < 2"), "ab 1 < 2");
  EXPECT_EQ(strip_html_to_text("\n good \n<b>\nfast\n</b>"), "good\nfast");
}

TEST(Encoding, AddressesAreCoded) {
  EXPECT_EQ(url_encode("a_b.c-d/啊"), "a_b.c-d%2F%E5%95%8A");
  EXPECT_EQ(percent_encode("a b"), "%61%20%62");
  EXPECT_EQ(url_decode("%41%42c%E5%95%8a 100%"), "ABc啊 100%");
}

TEST(Json, ReadsValuesOutOfAPage) {
  const Text page =
      "var data = {\"kind\":\"title\", \"title\" : \"a \\\"b\\\" 乗\\/\\u4e2d %20\",\"price\":12.50,"
      "\"none\":null,\"skus\":[{\"name\":\"x]\"}, {\"name\":\"倈\"}],\"last\":\"open";
  EXPECT_EQ(json_value(page, "title"), "a \"b\" 乗/中 %20");
  EXPECT_EQ(json_value(page, "price"), "12.50");
  EXPECT_EQ(json_value(page, "none"), "");
  EXPECT_EQ(json_value(page, "x]"), "");
  EXPECT_EQ(json_value(page, "skus"), "[{\"name\":\"x]\"}, {\"name\":\"倈\"}]");
  EXPECT_EQ(json_value(page, "last"), "open");
  EXPECT_EQ(json_value(" {\"shop\": {\"name\":\"a\",\"id\":5}, \"name\" : \"b\"}", "name"), "b");
  EXPECT_EQ(json_value("{\"shop\":{\"id\":5},\"name\":\"id\"}", "id"), "5");
}

TEST(Json, ValuesThatLieInEachOtherDontFillTheMemory) {
  EXPECT_EQ(json_values("{\"a\":{\"a\":[1]}}", "a"), (Texts{"{\"a\":[1]}", "[1]"}));
  Text hostile;
  for (int i = 0; i < 2000; ++i) hostile += "{\"a\":";
  std::size_t size = 0;
  for (const Text& value : json_values(hostile, "a")) size += value.size();
  EXPECT_LT(size, 20 * hostile.size());
}

TEST(Json, ListsItemsAndMembers) {
  EXPECT_EQ(json_items("callback([\"a,b\", 1 , {\"c\":[2]},[] ]);"),
            (Texts{"a,b", "1", "{\"c\":[2]}", "[]"}));
  EXPECT_EQ(json_items("{\"a\":[1],\"b\":\"2\"}"), (Texts{"[1]", "2"}));
  for (View none : {"", "null", "[]", "{}", "[", "{\"a\"", "{\"a\" 1}"})
    EXPECT_EQ(json_items(none), Texts{}) << none;

  const std::vector<JsonMember> members = json_members("[{\"1:2\":{\"price\":3}, plain:4}]");
  ASSERT_EQ(members.size(), 2u);
  EXPECT_EQ(members[0].key + "=" + members[0].value, "1:2={\"price\":3}");
  EXPECT_EQ(members[1].key + "=" + members[1].value, "plain=4");
}

}  // namespace
