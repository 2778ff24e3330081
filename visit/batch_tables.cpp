#include "visit/batch_tables.h"

#include <algorithm>
#include <functional>

#include "toolkit/item_links.h"
#include "visit/folder_book.h"

namespace {

// An item is known by its link, which is the first one in its row. Tables are searched as they lie on the
// disk, so that what users have written there stays as it is.
Text item_of(View row, char separator) {
  const Text fields = Text(row) + separator;
  for (View rest = fields; !rest.empty();) {
    const bool quoted = rest.starts_with('"');
    rest.remove_prefix(quoted);
    const Text end = (quoted ? "\"" : "") + Text(1, separator);
    const View field = rest.substr(0, rest.find(end));
    if (field.starts_with("http")) return item_name(field);
    rest.remove_prefix(std::min(field.size() + end.size(), rest.size()));
  }
  return Text(row);
}

// Where a row leaves out what the one above says, it belongs to that one.
void each_row(View rows, char separator, const std::function<void(View row, const Text& item)>& take) {
  Text item;
  while (!rows.empty()) {
    const View row = rows.substr(0, std::min(rows.find('\n'), rows.size() - 1) + 1);
    if (!row.starts_with("\t\t\t") && row != "\r\n")
      item = item_of(row.substr(0, row.find_last_not_of("\r\n") + 1), separator);
    take(row, item);
    rows.remove_prefix(row.size());
  }
}

bool is_new(const Path& file) {
  std::error_code missing;
  return std::filesystem::file_size(file, missing) == 0 || missing;
}

}  // namespace

Path own_table(const Path& wanted, View head) {
  const Bytes begin = file_bytes(head);
  int number = 1;
  while (!is_new(numbered(wanted, number)) && read_beginning(numbered(wanted, number), begin.size()) != begin)
    ++number;
  return numbered(wanted, number);
}

BatchTables::~BatchTables() {
  for (const auto& entry : tables_) {
    const Path& file = entry.first;
    const Table& table = entry.second;  // clang captures no binding
    const Bytes bytes = table.earlier.empty() ? "" : read_file(file).value_or("");
    if (!bytes.starts_with(table.earlier)) continue;  // the user has changed it meanwhile
    Bytes others;
    each_row(table.earlier, table.separator, [&](View row, const Text& item) {
      if (!table.items.contains(item)) others += row;
    });
    if (others.size() == table.earlier.size()) continue;
    others += bytes.substr(table.earlier.size());
    lines(others).size() > 1 ? write_file(file, others) : remove_file(file);  // its head is no news
  }
}

BatchTables::Table& BatchTables::table(const Path& file, View head) {
  const auto [entry, is_first] = tables_.try_emplace(file);
  if (is_first) entry->second = {contains(head, "\t") ? '\t' : ',', read_file(file).value_or("")};
  return entry->second;
}

std::set<Path> BatchTables::files() const {
  std::set<Path> files;
  for (const auto& entry : tables_) files.insert(entry.first);
  return files;
}

OwnFiles& BatchTables::package(Outcome& outcome) {
  if (!package_) package_.emplace(outcome, OwnFiles::Names::kept);
  package_->begin(outcome);
  return *package_;
}

void BatchTables::drop_rows(const Path& wanted, View head, View link) {
  table(own_table(wanted, head), head).items.insert(file_bytes(item_name(link)));
}

bool BatchTables::add_rows(const Path& wanted, View head, View rows) {
  const Path file = own_table(wanted, head);
  Table& table = this->table(file, head);
  const Bytes bytes = file_bytes(rows) + "\r\n";
  if (!append_note(file, (is_new(file) ? Text(head) + "\r\n" : "") + Text(rows) + "\r\n")) return false;
  each_row(bytes, table.separator, [&](View, const Text& item) { table.items.insert(item); });
  return true;
}
