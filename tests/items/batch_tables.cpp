/*
 * Checks how tables on disk grow and shrink over several batches, and what happens when another
 * program writes to the same file. One BatchTables object stands for one batch, and the tests read
 * the file after that object is gone. Rows are matched by the link in them, whatever the other
 * columns say.
 */
#include "visit/batch_tables.h"

#include <gtest/gtest.h>

#include "tests/support/small_disk.h"
#include "tests/support/temporary_folder.h"
#include "toolkit/records.h"
#include "toolkit/text.h"

namespace {

struct Row {
  Text link, price;
};

TEST(BatchTables, LaterBatchesAddToTheTableAndReplaceOnlyTheirOwnItems) {
  const TemporaryFolder folder;
  const Path file = folder / "all.xls";
  const auto batch = [&](const std::vector<Row>& items) {
    BatchTables tables;
    for (const auto& [link, price] : items)
      ASSERT_TRUE(tables.add_rows(file, "title\tlink\tprice\tcolour",
                                  table_row({"", link, price, "red"}) + "\r\n\t\t\tblue"));
  };
  // One link begins like another and one has a comma, which puts it in quotes in the file. Neither
  // may confuse the search for an item's rows.
  batch({{"http://a.cn/1", "1"}, {"http://a.cn/2,5", "2"}, {"http://a.cn/12", "3"}});
  write_file(file, replace(*read_file(file), "blue", "blue\r\n"));  // as some tables had it once
  // The item "2,5" loses its old rows together with the empty line behind them and comes back at
  // the end with price 4. The others keep their place and their empty lines.
  batch({{"http://a.cn/2,5", "4"}, {"http://a.cn/3", "5"}});
  EXPECT_EQ(read_text(file),
            "title\tlink\tprice\tcolour\r\n"
            "\thttp://a.cn/1\t1\tred\r\n\t\t\tblue\r\n\r\n"
            "\thttp://a.cn/12\t3\tred\r\n\t\t\tblue\r\n\r\n"
            "\t\"http://a.cn/2,5\"\t4\tred\r\n\t\t\tblue\r\n"
            "\thttp://a.cn/3\t5\tred\r\n\t\t\tblue\r\n");
}

TEST(BatchTables, ARowGoesWhenItsItemIsWholeAndTheTableWithItsLastOne) {
  const TemporaryFolder folder;
  const Path file = folder / "lacking.xls";
  const Text head = "folder\tlink\tproblem";
  const auto row = [](View link) { return table_row({"", Text(link), "one, two"}); };
  ASSERT_TRUE(BatchTables().add_rows(
      file, head, row("http://item.taobao.com/item.htm?id=5&spm=1,2") + "\r\n" + row("http://a.cn/1,2")));
  const Bytes before = *read_file(file);
  {
    BatchTables tables;
    // Destroyed before tables is, so the disk has room again when the batch ends. Even then the
    // old table must stay as it was.
    const SmallDisk full(before.size());
    EXPECT_FALSE(tables.add_rows(file, head, row("http://a.cn/1,2")));
  }
  EXPECT_EQ(read_file(file), before);  // the new row is lost, so the older one stays
  // The link differs in its scheme and lacks the spm part, yet it means the same item.
  BatchTables().drop_rows(file, head, "https://item.taobao.com/item.htm?id=5");
  EXPECT_EQ(read_text(file), head + "\r\n" + row("http://a.cn/1,2") + "\r\n");
  BatchTables().drop_rows(file, head, "https://a.cn/1,2");
  EXPECT_EQ(read_file(file), std::nullopt);
}

TEST(BatchTables, LeaveATableAloneThatAnOfficeProgramSaved) {
  const TemporaryFolder folder;
  const Path file = folder / "links.csv";
  const Bytes other_form = "PK\x03\x04 a workbook";
  const auto add = [&](BatchTables& tables, const Text& row) {
    ASSERT_TRUE(tables.add_rows(file, "title,id,url", row));
  };
  for (int batch = 0; batch < 2; ++batch) {
    BatchTables tables;
    add(tables, "\"Dress, red\",7,http://a.cn/7");
    // Overwritten between two rows of one batch. The first row must then turn up in links_2.csv
    // together with the second.
    if (batch == 0) write_file(file, other_form);
    // The second batch finds the workbook from its start and brings the same two items, which must
    // not appear twice in links_2.csv.
    add(tables, "Shoe,8,http://a.cn/8");
  }
  EXPECT_EQ(read_file(file), other_form);
  EXPECT_EQ(read_text(folder / "links_2.csv"),
            "title,id,url\r\n\"Dress, red\",7,http://a.cn/7\r\nShoe,8,http://a.cn/8\r\n");
}

TEST(BatchTables, LeaveATableAsTheUserSavedItDuringTheBatch) {
  const TemporaryFolder folder;
  const Path file = folder / "links.csv";
  const Text head = "title,id,url\r\n", row = "Dress,7,http://a.cn/7\r\n";
  write_file(file, head + row);
  {
    BatchTables tables;
    ASSERT_TRUE(tables.add_rows(file, "title,id,url", "Dress,7,http://a.cn/7"));
    // The user's note has the same id and address as the item. It must survive the end of the
    // batch, and so must the row below it.
    write_file(file, head + "my note,7,http://a.cn/7\r\n" + row);
  }
  EXPECT_EQ(read_text(file), head + "my note,7,http://a.cn/7\r\n" + row);
}

}  // namespace
