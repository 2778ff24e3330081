#include "sites/common/csv_file.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "toolkit/text.h"

namespace {

constexpr std::size_t npos = View::npos;
constexpr std::size_t header_lines = 3, names_line = 1;
constexpr View utf8 = "UTF-8", utf8_mark = "\xEF\xBB\xBF";

std::size_t line_end_length(View text) {
  if (text.starts_with("\r\n")) return 2;
  return text.starts_with('\r') || text.starts_with('\n') ? 1 : 0;
}

// Up to the closing quote, which is where nothing but a separator or a line end follows.
std::optional<CsvValue> take_quoted(View& text) {
  CsvValue value{.quoted = true};
  text.remove_prefix(1);
  while (true) {
    const std::size_t quote = text.find('"');
    if (quote == npos) return std::nullopt;
    value.text += text.substr(0, quote);
    text.remove_prefix(quote + 1);
    if (!text.starts_with('"')) return value;
    value.text += '"';
    text.remove_prefix(1);
  }
}

CsvValue take_bare(View& text, char separator) {
  const char ends[] = {separator, '\r', '\n'};
  const View value = text.substr(0, text.find_first_of(View(ends, sizeof ends)));
  text.remove_prefix(value.size());
  return {.text = Bytes(value)};
}

std::optional<CsvValue> take_value(View& text, char separator) {
  return text.starts_with('"') ? take_quoted(text) : take_bare(text, separator);
}

// The values of a line where quotes inside a quoted value may not be doubled: such a value goes on to the
// first quote in front of a separator. Empty: the line can't be read.
std::vector<CsvValue> loose_values(View line, char separator) {
  const Bytes text = Bytes(line) + separator, end = Bytes("\"") + separator;
  std::vector<CsvValue> values;
  for (View rest = text; !rest.empty(); rest.remove_prefix(1)) {
    View behind = rest;
    std::optional<CsvValue> value = take_value(behind, separator);
    if (!value || !behind.starts_with(separator)) {
      const std::size_t size = rest.find(end, 1);
      if (size == npos) return {};
      value = {.text = Bytes(rest.substr(1, size - 1)), .quoted = true};
      behind = rest.substr(size + 1);
    }
    values.push_back(std::move(*value));
    rest = behind;
  }
  return values;
}

Bytes take_line_end(View& text) {
  const Bytes end(text.substr(0, line_end_length(text)));
  text.remove_prefix(end.size());
  return end;
}

// Spreadsheet programs let their user choose it.
char separator_of(View text) {
  const View below = text.substr(std::min(text.find('\n'), text.size()));
  const View names = below.substr(0, below.find('\n', 1));
  for (const char separator : {'\t', ',', ';', ':', ' '})
    if (names.find(separator) != npos) return separator;
  return ',';
}

}  // namespace

std::optional<CsvRecord> CsvReader::take_sound(View& text) {
  CsvRecord record;
  std::vector<const char*> begins;
  while (true) {
    begins.push_back(text.data());
    const bool known = broken_.contains(text.data());
    std::optional<CsvValue> value = known ? std::nullopt : take_value(text, separator_);
    if (value) record.values.push_back(std::move(*value));
    if (value && (text.empty() || line_end_length(text) > 0)) break;
    if (!value || text[0] != separator_) {
      broken_.insert(begins.begin(), begins.end());
      return std::nullopt;
    }
    text.remove_prefix(1);
  }
  record.line_end = take_line_end(text);
  return record;
}

CsvRecord CsvReader::take() {
  View rest = rest_;
  if (std::optional<CsvRecord> record = take_sound(rest)) {
    rest_ = rest;
    return std::move(*record);
  }
  const View line = rest_.substr(0, rest_.find_first_of("\r\n"));
  rest_.remove_prefix(line.size());
  return {.values = {{.text = Bytes(line)}}, .line_end = take_line_end(rest_)};
}

void append_record(Bytes& text, const CsvRecord& record, char separator) {
  for (std::size_t i = 0; i < record.values.size(); ++i) {
    const auto& [value, quoted] = record.values[i];
    if (i > 0) text += separator;
    text += quoted ? "\"" + replace(value, "\"", "\"\"") + "\"" : value;
  }
  text += record.line_end;
}

std::optional<std::size_t> CsvFile::column(View name) const {
  if (records.size() <= names_line) return std::nullopt;
  const std::vector<CsvValue>& names = records[names_line].values;
  const auto at = std::ranges::find(names, name, &CsvValue::text);
  if (at == names.end()) return std::nullopt;
  return static_cast<std::size_t>(at - names.begin());
}

// Some tools leave out the empty values at the end of a row, or add one. A separator too many, or a line
// break in the middle of a row, changes its length, too, but moves the pictures out of their column.
bool CsvFile::is_item(std::size_t record) const {
  if (record < header_lines) return false;
  const std::vector<CsvValue>& names = records[names_line].values;
  const std::vector<CsvValue>& values = records[record].values;
  if (values.size() == names.size()) return true;
  const auto told = names | std::views::take(values.size());
  const auto picture = std::ranges::find(told, "picture", &CsvValue::text);
  return picture != told.end() && contains(values[picture - told.begin()].text, ":|") &&
         std::ranges::all_of(values | std::views::drop(names.size()), &Bytes::empty, &CsvValue::text);
}

Bytes CsvFile::bytes() const {
  Bytes text(byte_order_mark ? utf8_mark : View{});
  for (const CsvRecord& record : records) append_record(text, record, separator);
  return charset == utf8 ? text : converted(text, utf8, charset).value();
}

CsvFile read_csv_file(View bytes) {
  CsvFile file;
  if (bytes.starts_with("\xFF\xFE") || bytes.find('\0') != npos) {
    file.charset = "UTF-16LE";
  } else if (bytes.starts_with(utf8_mark) || is_utf8(bytes)) {
    file.charset = utf8;
  }
  const Bytes text = file.charset == utf8 ? Bytes(bytes) : converted(bytes, file.charset, utf8).value();

  View rest = text;
  file.byte_order_mark = rest.starts_with(utf8_mark);
  if (file.byte_order_mark) rest.remove_prefix(utf8_mark.size());
  file.separator = separator_of(rest);
  CsvReader reader(rest, file.separator);
  while (!reader.rest().empty()) {
    std::vector<CsvValue>& values = file.records.emplace_back(reader.take()).values;
    if (values.size() > 1 || values[0].quoted) continue;
    std::vector<CsvValue> line = std::exchange(values, loose_values(values[0].text, file.separator));
    if (!file.is_item(file.records.size() - 1)) values = std::move(line);
  }
  return file;
}
