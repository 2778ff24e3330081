/*
 * Checks how records are written as shortcuts and table rows, how excluded words are matched, and
 * how times become text.
 */
#include "toolkit/records.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"
#include "toolkit/clock.h"

namespace {

TEST(Records, ShortcutsHoldOneAddress) {
  // Without its line break, the second IconFile can't become an entry of its own.
  EXPECT_EQ(internet_shortcut("http://a/1\r\nIconFile=\\\\evil"),
            "[InternetShortcut]\r\nURL=http://a/1IconFile=\\\\evil\r\nIconFile=\r\nIconIndex=0\r\n");
}

TEST(Records, ExcludedWordsAreWholeLines) {
  EXPECT_TRUE(contains_excluded_word("not good", "bad\r\n\r\ngood"));
  EXPECT_FALSE(contains_excluded_word("fine", "bad\r\n\r\ngood\r\n"));
  // In GBK the second byte of 丂 is that of @, so comparing bytes there would match.
  EXPECT_FALSE(contains_excluded_word("丂", "@"));
}

TEST(Records, RowsKeepTheirColumnsAndRunNothing) {
  EXPECT_EQ(table_row({"", "a\tb\r\nc", "1,5", "=1+1", "-3.5", "@x", "\"q\" w", ""}),
            "\ta b  c\t\"1,5\"\t'=1+1\t-3.5\t'@x\t\"\"\"q\"\" w\"\t");
}

TEST(Clock, TimesAreWrittenWithoutLeadingZeros) {
  std::tm t{};
  t.tm_year = 124, t.tm_mon = 2, t.tm_mday = 5, t.tm_hour = 7, t.tm_min = 4, t.tm_sec = 9, t.tm_isdst = -1;
  const std::time_t time = std::mktime(&t);
  EXPECT_EQ(datetime_to_text(time), "2024-3-5 7:4:9");
  EXPECT_EQ(date_digits(time), "202435749");
  // The same moment in seconds, milliseconds and ten-millionths of a second.
  for (const std::int64_t stamp : {1L, 1000L, 10'000'000L})
    EXPECT_EQ(unix_time_to_local_text(time * stamp), "2024-3-5 7:4:9");
  EXPECT_EQ(unix_time_to_local_text(999'999'999), datetime_to_text(999'999'999));
}

}  // namespace
