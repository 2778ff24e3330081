/*
 * Checks both directions of the CSV package: package_of() turns a row into the bytes of a file,
 * and read_csv_file() takes files apart, including those of other tools, and gives their bytes
 * back. A package has a version line and two lines of column names, so its items begin at record
 * 3. The helpers build small rows, put them into a growing package and look up one value by item
 * and column name.
 */
#include "sites/common/csv_package.h"

#include <gtest/gtest.h>

namespace {

PackageRow item(View id, View title) {
  PackageRow row;
  row["title"].text = title;
  row["outer_id"].text = id;
  return row;
}

// The new row goes first, and the rows of the old file follow, except one with the same outer_id.
// With an empty file the result is a package of one item.
Text with_row(const Text& file, const PackageRow& row) {
  Text package = package_of(row);
  for (const View other : other_rows(file, row["outer_id"].text)) package += other;
  return package;
}

Text value(const CsvFile& file, std::size_t item, View column) {
  // Item 0 is record 3. A missing record or an unknown column throws, so a test fails there
  // instead of reading beyond the end.
  return file.records.at(item + 3).values.at(file.column(column).value()).text;
}

TEST(CsvPackage, OneItemGivesOneRowToTheByte) {
  PackageRow row = item("12", "鞋 \"A\"");
  row["cid"].text = "124750015";
  row["seller_cids"] = {"77", true};
  row["price"].text = "13.31";
  // In the expected line the line break is gone, the tab is a space, and the empty alt has got a
  // space between its quotes. Quotes are doubled here, while those of the title and the subtitle
  // become another character.
  row["description"].text = "<img\r\n\tsrc=\"a.jpg\" alt=\"\">\r\n<br>";
  row["user_name"].text = "a,b";
  row["subtitle"].text = "5\" 屏";
  const Text line =
      R"row("鞋 )A)",124750015,"77",0,"","",1,13.31,"0",1000,7,2,0.1,0,0.1,0,0,1,1,"",)row"
      R"row("<img src=""a.jpg"" alt="" ""><br>","",0,0,"","200","",0,"","","","","","12","",0,)row"
      R"row(0,0,2,"a,b",1,20,248,"",,0,-1,,2,,,1,,"",,;,1,"5‘ 屏","")row";
  EXPECT_EQ(package_of(row), file_bytes(Text(package_header) + "\r\n" + line + "\r\n"));
}

TEST(CsvPackage, NoValueBreaksARow) {
  Text all;
  // In GBK the second byte of 乗 is 0x5C, a backslash. Code that looks at single bytes could take
  // it for an escape of the quote behind it.
  const Text hostile[] = {"\"", "a\",\"b", "\",\r\n\"", "\r\n", "\"\"\"", "a=\"\">", "鞋,‘‘|||", "乗\",1"};
  for (const Text& text : hostile) {
    PackageRow row;
    PackageColumn column("title");
    // The same text goes into all 59 columns, outer_id among them, so the rows differ in their key
    // and with_row keeps the earlier ones.
    for (column.index = 0; column.index < 59; ++column.index) row[column].text = text;
    all = with_row(all, row);
    for (const Text& package : {package_of(row), all}) {
      const CsvFile file = read_csv_file(package);
      ASSERT_TRUE(file.is_item(3)) << text;
      for (int line : {1, 2, 3}) EXPECT_EQ(file.records[line].values.size(), 59u);
      // The description is the one column looked at by value. "a=\"\">" must come back as "a=\"
      // \">", and a text that is just a line break comes back empty.
      EXPECT_EQ(value(file, 0, "description"), replace(replace(text, "\r\n", ""), "=\"\"", "=\" \""));
    }
  }
}

TEST(CsvPackage, TheNewestItemComesFirstAndEachOnce) {
  Text file;
  // Leaves the order 3, 2, 1. Adding 1 again moves it to the front and drops its old row, which
  // gives 1, 3, 2.
  for (const char* id : {"1", "2", "3"}) file = with_row(file, item(id, "old"));
  file = with_row(file, item("1", "new"));
  const Text rows = "\r\n" + item("1", "new").line() + "\r\n" + item("3", "old").line() + "\r\n" +
                    item("2", "old").line() + "\r\n";
  EXPECT_EQ(text_from_file(file), Text(package_header) + rows);
}

TEST(CsvPackage, IsForToolsThatKnowOnlyGbk) {
  PackageRow row = item("1", "女鞋 Größe 😀");
  row["subtitle"].text = "€9 㧟—·";  // GB18030 has two bytes for each of them
  row["description"].text = "<p>👍 €9 㧟—·\uFEFF</p>";
  const Bytes package = package_of(row);
  // The letters ö and ß and the emoji aren't in GBK, and each becomes one question mark.
  EXPECT_NE(package.find("\xC5\xAE\xD0\xAC Gr??e ?"), Bytes::npos);
  EXPECT_NE(package.find("\"?9 ?\xA1\xAA\xA1\xA4\""), Bytes::npos);
  // A description is HTML, so there a character that GBK lacks is kept as a numeric reference: €
  // is U+20AC, which is 8364.
  EXPECT_NE(package.find("<p>&#128077; &#8364;9 &#14815;\xA1\xAA\xA1\xA4&#65279;</p>"), Bytes::npos);
  EXPECT_EQ(package_picture_name("http://a.cn/女鞋.jpg"), "97DE3802EDB96428382F9DB7EA20BBCB");
}

// Results are rounded to two places: 3.3 times 1.15 is 3.795 and gives 3.8. The price stays as it
// was when the divisor is 0, when the operation is unknown, or when the result would be 0.00, as
// with 0.01 divided by 1000. An operand of 0 changes nothing, so 0.035 isn't rounded either.
TEST(CsvPackage, PricesFollowTheRule) {
  struct {
    double price;
    Text operation;
    double operand;
    Text result;
  } const cases[] = {
      {10, "加", 2.5, "12.5"},    {10, "减", 2, "8"},        {12.1, "乘", 1.1, "13.31"},
      {8.8, "乘", 1.1, "9.68"},   {10, "除", 4, "2.5"},      {10, "除", 0, "10"},
      {10, "+", 5, "10"},         {10, "乘", 0, "10"},       {10, "减", 10, "10"},
      {0.01, "除", 1000, "0.01"}, {0, "加", 5, "5"},         {38.9, "乘", 1.1, "42.79"},
      {3.3, "乘", 1.15, "3.8"},   {10, "除", 3, "3.33"},     {10, "减", 0.125, "9.88"},
      {0.04, "乘", 0.1, "0.04"},  {0.035, "加", 0, "0.035"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(apply_price_arithmetic(c.price, c.operation, c.operand), c.result)
        << c.price << c.operation << c.operand;
}

TEST(CsvFile, ComesBackInTheFormItWasReadIn) {
  // The lines end in different ways, one value has a quote in its middle, and the record "open"
  // never closes its quote. That quote must end with its line, or it would swallow the record "b".
  const Text text =
      "version 1.00\r\ntitle\tnum\tdescription\r\n宝贝名称\t宝贝数量\t宝贝描述\r\n"
      "\"鞋 \"\"A\"\"\"\t5\" \t\"<p>\r\n\t</p>\"\n\"open\t1\t\r\n\"b\"\t2\t\"\"";
  const Bytes utf8 = replace(text, "open", "open 😀");
  const Bytes gbk = file_bytes(text), utf16 = "\xFF\xFE" + converted(utf8, "UTF-8", "UTF-16LE").value();

  const Bytes broken = replace(utf8, "open", "\xE9"), long_letters = replace(gbk, "open", "\x81\x30\x86\x38");
  // The last form is UTF-16 without its byte order mark, so the encoding must be told from the
  // text itself. Two others hold bytes that aren't valid UTF-8, and these must come back
  // unchanged, too.
  for (const Bytes& bytes : {gbk, replace(gbk, "\t", ","), long_letters, utf8, broken,
                             "\xEF\xBB\xBF" + broken, utf16, utf16.substr(2)}) {
    const CsvFile file = read_csv_file(bytes);
    EXPECT_EQ(file.bytes(), bytes);
    ASSERT_EQ(file.records.size(), 6u);
    EXPECT_EQ(value(file, 0, "title"), "鞋 \"A\"");
    EXPECT_EQ(value(file, 0, "num"), "5\" ");
    EXPECT_FALSE(file.is_item(4));  // its quote stays open
    EXPECT_EQ(value(file, 2, "num"), "2");
  }

  // Some tools cut a long title in the middle of an emoji.
  const Bytes half = converted("😀", "UTF-8", "UTF-16LE").value().substr(2);
  // What remains is the first half of a surrogate pair, which is no valid UTF-16. The record
  // behind it must still be readable.
  EXPECT_EQ(value(read_csv_file(replace(utf16, half, "")), 2, "num"), "2");
}

TEST(CsvFile, TakesTheRowsOfOtherTools) {
  const Text head = "version 1.00\ntitle,cid,description,picture,video,subtitle\nA,B,C,D,E,F\n";
  const Text next = "\"next\",1,\"\",\"N:1:0:|;\",,\n";
  const Text read[] = {
      R"(5",1,"<p class=""a""><img alt="""" src=""b"">",N:1:0:|;)",        // empty values left out
      R"(5",1,"<p class=""a""><img alt="""" src=""b"">",N:1:0:|;,,,)",     // and one too many
      R"("5"",1,"<p class="a"><img alt="" src="b">","N:1:0:|;","","")",    // quotes that aren't doubled
      R"("5"",1,"<p class=""a""><img alt="""" src=""b"">","N:1:0:|;",,)",  // only those of the title
  };
  for (const Text& row : read) {
    // The file is read, written and read again, so a repaired row must also be written in a form
    // that reads the same.
    const CsvFile file = read_csv_file(read_csv_file(head + row + "\n" + next).bytes());
    EXPECT_TRUE(file.is_item(3) && file.is_item(4)) << row;
    EXPECT_EQ(value(file, 0, "title"), "5\"") << row;
    EXPECT_EQ(value(file, 0, "description"), R"(<p class="a"><img alt="" src="b">)") << row;
  }
  const Text left[] = {
      R"(a,5,1,"<p>",N:1:0:|;,,)",                           // a comma in the title
      R"("a",1,"<p class="a">","N:1:0:|;","","b "c","d"")",  // and behind the pictures
      "a\n5,1,\"<p>\",\"1\",N:1:0:|;,,",                     // a line break in the title
      "\"a\",1,\"<p class=\"a\">\n<p>\",\"N:1:0:|;\",,",     // and in a description
  };
  // Here nobody can tell where a value ends, so the row is no item and its bytes stay untouched. A
  // line break may split it into several records, which is why the loop checks all of them up to
  // the last one, the good row.
  for (const Text& row : left) {
    const Text text = head + row + "\n" + next;
    const CsvFile file = read_csv_file(text);
    for (std::size_t i = 3; i < file.records.size(); ++i)
      EXPECT_EQ(file.is_item(i), i + 1 == file.records.size()) << row;
    EXPECT_EQ(file.records.back().values[0].text, "next") << row;
    EXPECT_EQ(file.bytes(), text);
  }
}

TEST(CsvFile, HostileQuotesTakeNoLonger) {
  Bytes text = "version 1.00\r\na,b\r\nA,B\r\n";
  // The second value of each line opens a quote that doesn't close there. A reader that searched
  // the rest of the file for its end would do so 100'000 times.
  for (int line = 0; line < 100'000; ++line) text += "a\",\"b\n";
  EXPECT_EQ(read_csv_file(text).records.size(), 100'003u);
}

}  // namespace
