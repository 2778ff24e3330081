#pragma once
// Reads CSV data packages of any listing tool and writes them back in the form they had.
#include <optional>
#include <unordered_set>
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

// Takes one record after the other off a text. A line that breaks the rules (a quote that stays open, text
// behind a closing one) comes as a single bare value.
class CsvReader {
 public:
  CsvReader(View text, char separator) : rest_(text), separator_(separator) {}
  CsvRecord take();
  View rest() const { return rest_; }

 private:
  std::optional<CsvRecord> take_sound(View& text);

  View rest_;
  char separator_;
  // Where values begin whose record breaks the rules further on: nothing is read twice in vain.
  std::unordered_set<const char*> broken_{};
};
void append_record(Bytes& text, const CsvRecord&, char separator);

// The values inside are UTF-8, whatever charset the file has. Unlike other texts that come in they keep every
// character.
struct CsvFile {
  View charset = "GB18030";
  bool byte_order_mark = false;
  char separator = ',';
  std::vector<CsvRecord> records{};

  // The second line names the columns; nullopt when the wanted one is not among them.
  std::optional<std::size_t> column(View name) const;
  bool is_item(std::size_t record) const;  // below the header, with its values in the right columns
  Bytes bytes() const;
};
// Quotes that the tool didn't double in an item are doubled in bytes(). Lines that can't be read stay as they
// are.
CsvFile read_csv_file(View bytes);
