#include "visit/earlier_files.h"

#include <set>

#include "toolkit/links.h"

namespace {

Text key(EarlierFiles::Kind kind, View url) {
  return (kind ? std::to_string(static_cast<int>(*kind)) : Text("-")) + http_form(url);
}

}  // namespace

// Each line: kind and address, digest, width, height, file within the folder.
void EarlierFiles::read(const Path& notes, const Path& item_folder) {
  notes_ = notes;
  folder_ = item_folder;
  for (const Text& line : lines(read_file(notes).value_or(""))) {
    const std::vector<Text> parts = split(line, "\t");
    if (parts.size() < 4) continue;
    EarlierFile& known = earlier_[parts[0]];
    known = {.digest = parts[1],
             .width = static_cast<int>(number(parts[2])),
             .height = static_cast<int>(number(parts[3]))};
    if (parts.size() > 4) known.file = folder_ / to_path(parts[4]);
  }
}

const EarlierFile* EarlierFiles::find(Kind kind, View url) const {
  const auto known = earlier_.find(key(kind, url));
  std::error_code error;
  const bool there = known != earlier_.end() && (known->second.file.empty() ||
                                                 std::filesystem::file_size(known->second.file, error) > 0);
  return there && !error ? &known->second : nullptr;
}

void EarlierFiles::add(Kind kind, View url, EarlierFile file) {
  now_[key(kind, url)] = std::move(file);
}

void EarlierFiles::write() const {
  if (notes_.empty() || now_.empty()) return;
  std::set<Path> taken;
  for (const auto& [address, known] : now_)
    if (!known.file.empty()) taken.insert(known.file);
  // What this run wrote over is known no more; what it didn't come to stays.
  std::map<Text, EarlierFile> all = now_;
  for (const auto& [address, known] : earlier_)
    if (!taken.contains(known.file)) all.emplace(address, known);
  Text text;
  for (const auto& [address, known] : all)
    text += address + "\t" + known.digest + "\t" + std::to_string(known.width) + "\t" +
            std::to_string(known.height) + "\t" +
            (known.file.empty() ? Text{} : to_text(known.file.lexically_relative(folder_))) + "\n";
  write_file(notes_, text);
}
