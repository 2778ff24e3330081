#include "visit/batch_tables.h"

#include <algorithm>

#include "toolkit/records.h"
#include "toolkit/text.h"

namespace {

// Without the rows of these items. Where a row leaves out what the one above says, it belongs to that one.
Text without_items(View rows, const std::unordered_set<Text>& links) {
  Text others;
  bool leaves = false;
  while (!rows.empty()) {
    const View row = rows.substr(0, std::min(rows.find('\n'), rows.size() - 1) + 1);
    if (!row.starts_with("\t\t\t")) {
      const std::vector<Text> fields = split(row.substr(0, row.find_last_not_of("\r\n") + 1), "\t");
      leaves = std::ranges::any_of(fields, [&](const Text& field) { return links.contains(field); });
    }
    if (!leaves) others += row;
    rows.remove_prefix(row.size());
  }
  return others;
}

}  // namespace

BatchTables::~BatchTables() {
  for (const auto& [file, table] : continued_) {
    const Bytes bytes = table.earlier_size > 0 ? read_file(file).value_or("") : "";
    const View earlier = View(bytes).substr(0, table.earlier_size);
    const Text others = without_items(earlier, table.links);
    if (others.size() < earlier.size()) write_file(file, others + bytes.substr(earlier.size()));
  }
}

bool BatchTables::add_row(const Path& file, View head, View row) {
  const Text line = Text(row) + "\r\n";
  if (begun_.contains(file)) return append_file(file, line);
  const bool written = write_file(file, Text(head) + "\r\n" + line);
  if (written) begun_.insert(file);
  return written;
}

bool BatchTables::add_item(const Path& file, View head, View link, View rows) {
  std::error_code missing;
  const std::uintmax_t size = std::filesystem::file_size(file, missing);
  const auto [table, is_new] = continued_.try_emplace(file);
  if (is_new && !missing) table->second.earlier_size = size;
  table->second.links.insert({Text(link), table_row({Text(link)})});
  return append_file(file, (missing ? Text(head) + "\r\n" : Text()) + Text(rows) + "\r\n");
}
