#include "sites/common/csv_file.h"

#include <algorithm>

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

Bytes take_line_end(View& text) {
  const Bytes end(text.substr(0, line_end_length(text)));
  text.remove_prefix(end.size());
  return end;
}

char separator_of(View text) {
  const View names = text.substr(std::min(text.find('\n'), text.size()));
  return names.substr(0, names.find('\n', 1)).find('\t') == npos ? ',' : '\t';
}

}  // namespace

std::optional<CsvRecord> CsvReader::take_sound(View& text) {
  CsvRecord record;
  std::vector<const char*> begins;
  while (true) {
    begins.push_back(text.data());
    const bool known = broken_.contains(text.data());
    std::optional<CsvValue> value = known                   ? std::nullopt
                                    : text.starts_with('"') ? take_quoted(text)
                                                            : take_bare(text, separator_);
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

bool CsvFile::is_item(std::size_t record) const {
  return record >= header_lines && records[record].values.size() == records[names_line].values.size();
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
  while (!reader.rest().empty()) file.records.push_back(reader.take());
  return file;
}
