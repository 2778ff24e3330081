#pragma once
// Reads CSV data packages of any listing tool and writes them back in the form they had.
#include <optional>
#include <vector>

#include "platform/text_codec.h"

struct CsvValue {
  Bytes text{};
  bool quoted = false;
};

struct CsvRecord {
  std::vector<CsvValue> values{};
  Bytes line_end{};
};

// Takes the first record off the text. A line that breaks the rules (a quote that stays open, text behind a
// closing one) comes as a single bare value.
CsvRecord take_record(View& text, char separator);
void append_record(Bytes& text, const CsvRecord&, char separator);

// The texts inside are UTF-8 whatever the file has, so that no character is lost.
struct CsvFile {
  enum class Encoding { gbk, utf8, utf16 };
  Encoding encoding = Encoding::gbk;
  bool byte_order_mark = false;
  char separator = ',';
  std::vector<CsvRecord> records{};

  // The second line names the columns; nullopt when the wanted one is not among them.
  std::optional<std::size_t> column(View name) const;
  bool is_item(std::size_t record) const;  // below the header, with a value for each column
  Bytes bytes() const;
};
CsvFile read_csv_file(View bytes);
