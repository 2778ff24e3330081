#include "visit/batch_tables.h"

bool BatchTables::add_row(const Path& file, View head, View row) {
  const Text line = Text(row) + "\r\n";
  if (begun_.contains(file)) return append_file(file, line);
  const bool written = write_file(file, Text(head) + "\r\n" + line);
  if (written) begun_.insert(file);
  return written;
}
