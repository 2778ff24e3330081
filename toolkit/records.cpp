#include "toolkit/records.h"

#include <algorithm>

#include "toolkit/text.h"

namespace {

bool is_control(char c) {
  return static_cast<unsigned char>(c) < 0x20;
}

// Spreadsheets run a field that begins like a formula. A plain number such as "-5" is no formula.
bool runs_as_formula(View field) {
  if (field.empty() || View("=+-@").find(field[0]) == View::npos) return false;
  return field.find_first_not_of("0123456789.", 1) != View::npos || field.size() == 1;
}

Text plain_field(Text field) {
  std::replace_if(field.begin(), field.end(), is_control, ' ');
  return runs_as_formula(field) ? "'" + field : field;
}

// A field that begins with a quote is put in quotes, or the spreadsheet would read on to the next quote, over
// rows and columns. A field with commas or semicolons is, too, because they can part fields.
Text table_field(const Text& field) {
  const bool needs_quotes = field.starts_with('"') || field.find_first_of(",;") != Text::npos;
  return needs_quotes ? quoted_field(field) : plain_field(field);
}

}  // namespace

Text internet_shortcut(View url) {
  Text address(url);
  std::erase_if(address, is_control);  // a line break would begin an entry of its own
  return "[InternetShortcut]\r\nURL=" + address + "\r\nIconFile=\r\nIconIndex=0\r\n";
}

bool contains_excluded_word(View text, View words) {
  const std::vector<Text> all = lines(words);
  return std::any_of(all.begin(), all.end(),
                     [&](View word) { return !word.empty() && contains(text, word); });
}

Text quoted_field(const Text& field) {
  return "\"" + replace(plain_field(field), "\"", "\"\"") + "\"";
}

Text table_row(const std::vector<Text>& fields) {
  Text row;
  for (const Text& field : fields) row.append(table_field(field)) += '\t';
  return row.substr(0, row.size() - !fields.empty());
}
