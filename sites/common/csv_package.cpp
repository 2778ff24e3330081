#include "sites/common/csv_package.h"

#include <cctype>
#include <cmath>

#include "toolkit/digest.h"
#include "toolkit/encoding.h"

namespace {

constexpr View line_end = "\r\n";
constexpr View common_values =
    R"("",0,0,0,"","",1,0,"0",1000,7,2,0.1,0,0.1,0,0,1,1,"","","",0,0,"","200","",0,"","","","","","","",0,)"
    R"(0,0,2,,1,20,248,"",,0,-1,,2,,,1,,"",,;,1,"","")";

// A row has no line breaks and tabs. Inside an HTML tag they part two words, so a blank takes their place.
Text on_one_line(View text) {
  Text line;
  bool in_tag = false;
  for (const char c : text) {
    if (c == '<' || c == '>') in_tag = c == '<';
    const bool breaks = c == '\r' || c == '\n' || c == '\t';
    if (!breaks) line += c;
    if (breaks && in_tag && !line.ends_with(' ')) line += ' ';
  }
  return line;
}

// An importing tool reads a doubled quote as one, and trips over two of them in a row.
Text without_empty_attributes(View html) {
  return replace(html, "=\"\"", "=\" \"");
}

bool is_row_of(View item_id, const CsvRecord& record) {
  constexpr std::size_t column = PackageColumn("outer_id").index;
  return record.values.size() > column && record.values[column].text == item_id;
}

}  // namespace

PackageRow::PackageRow() {
  values_ = CsvReader(common_values, ',').take().values;
}

Text PackageRow::line() const {
  CsvRecord row{.values = values_};
  for (CsvValue& value : row.values) {
    value.quoted = value.quoted || value.text.find_first_of(",\"\r\n") != View::npos;
    value.text = on_one_line(value.text);
  }
  for (std::size_t i = 0; i < row.values.size(); ++i) {
    Text& text = row.values[i].text;
    if (i == PackageColumn("description").index) {
      text = in_gbk(without_empty_attributes(text), numeric_entity);
    } else {
      text = replace(text, "\"", i == PackageColumn("title").index ? ")" : "‘");
      text = in_gbk(text, [](View) { return Text("?"); });
    }
  }
  Text line;
  append_record(line, row, ',');
  return line;
}

Text in_gbk(View text, Text (*instead)(View character)) {
  return change_characters(text, [&](View c) { return is_in_gbk(c) ? Text(c) : instead(c); });
}

Text apply_price_arithmetic(double price, View operation, double operand) {
  constexpr double smallest = 0.0000001;
  double changed = price;
  if (operation == "加") changed = price + operand;
  if (operation == "减") changed = price - operand;
  if (operation == "乘") changed = price * operand;
  if (operation == "除" && price > smallest && operand > smallest) changed = price / operand;
  // Half a cent goes up, also where the computer's number lies right below it.
  const Text text = number_text(std::round((changed + smallest) * 100) / 100);
  return changed != price && number(text) > 0 ? text : number_text(price);
}

Text package_picture_name(View url) {
  Text name = md5_of_text(url.substr(url.rfind('/') + 1));
  for (char& c : name) c = static_cast<char>(std::toupper(c));
  return name;
}

Bytes package_of(const PackageRow& row) {
  return gbk_bytes(Text(package_header).append(line_end).append(row.line()).append(line_end));
}

std::vector<View> other_rows(View file, View item_id) {
  CsvReader reader(file, ',');
  for (int header_line = 0; header_line < 3; ++header_line) reader.take();
  const Text written_id = "\"" + Text(item_id) + "\"";
  if (item_id.empty() || reader.rest().find(written_id) == View::npos) return {reader.rest()};
  std::vector<View> rows;
  while (!reader.rest().empty()) {
    const View from = reader.rest();
    if (!is_row_of(item_id, reader.take()))
      rows.push_back(from.substr(0, from.size() - reader.rest().size()));
  }
  return rows;
}

bool has_row(View file, View item_id) {
  std::size_t size = gbk_length(package_header) + line_end.size();
  for (const View rows : other_rows(file, item_id)) size += rows.size();
  return size < file.size();
}
