#include "visit/batch_tables.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"
#include "toolkit/records.h"

TEST(BatchTables, LaterBatchesAddToTheTableAndReplaceOnlyTheirOwnItems) {
  const TemporaryFolder folder;
  const Path file = folder / "all.xls";
  const auto batch = [&](const std::vector<std::pair<Text, Text>>& items) {
    BatchTables tables;
    for (const auto& [link, price] : items)
      ASSERT_TRUE(tables.add_item(file, "title\tlink\tprice\tcolour", link,
                                  table_row({"", link, price, "red"}) + "\r\n\t\t\tblue"));
  };
  batch({{"http://a.cn/1", "1"}, {"http://a.cn/2,5", "2"}, {"http://a.cn/12", "3"}});
  batch({{"http://a.cn/2,5", "4"}, {"http://a.cn/3", "5"}});
  EXPECT_EQ(*read_file(file),
            "title\tlink\tprice\tcolour\r\n"
            "\thttp://a.cn/1\t1\tred\r\n\t\t\tblue\r\n"
            "\thttp://a.cn/12\t3\tred\r\n\t\t\tblue\r\n"
            "\t\"http://a.cn/2,5\"\t4\tred\r\n\t\t\tblue\r\n"
            "\thttp://a.cn/3\t5\tred\r\n\t\t\tblue\r\n");
}
