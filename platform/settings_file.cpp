#include "platform/settings_file.h"

#include <algorithm>

#include "platform/trimmed.h"

namespace {

bool in_quotes(View value) {
  return value.size() >= 2 && value.front() == value.back() &&
         (value.front() == '"' || value.front() == '\'');
}

// Compares names in any letter case.
bool same_name(View a, View b) {
  return std::ranges::equal(a, b, {}, small_letter, small_letter);
}

// The value as the file has it. A pair of quotes keeps blanks and quotes that reading would drop.
Text stored_form(View value) {
  Text one_line(value);
  std::replace_if(
      one_line.begin(), one_line.end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
  return in_quotes(one_line) || trimmed(one_line) != one_line ? '"' + one_line + '"' : one_line;
}

View value_of(View stored) {
  const View value = trimmed(stored);
  return in_quotes(value) ? value.substr(1, value.size() - 2) : value;
}

}  // namespace

SettingsFile::SettingsFile(Path file) : file_(std::move(file)) {
  std::error_code error;
  readable_ = take_edits() || read_file(file_) || !std::filesystem::exists(file_, error);
}

bool SettingsFile::take_edits() {
  const std::optional<Bytes> bytes = read_file(file_);
  if (!bytes || *bytes == on_disk_) return false;
  readable_ = true;
  on_disk_ = *bytes;
  read_lines(text_from_edited_file(on_disk_));
  for (const Change& change : unsaved_) apply(change);
  return true;
}

void SettingsFile::read_lines(View rest) {
  lines_.clear();
  Text section;
  while (!rest.empty()) {
    const auto end = std::min(rest.find('\n'), rest.size());
    View raw = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    if (raw.ends_with('\r')) raw.remove_suffix(1);

    const View line = trimmed(raw);
    const auto equals = line.find('=');
    if (line.starts_with('[') && line.rfind(']') != View::npos) {
      section = trimmed(line.substr(1, line.rfind(']') - 1));
      lines_.push_back({.section = section, .raw = Text(raw)});
    } else if (line.starts_with(';') || equals == View::npos) {
      lines_.push_back({.section = section, .raw = Text(raw)});
    } else {
      lines_.push_back({.section = section,
                        .key = Text(trimmed(line.substr(0, equals))),
                        .value = Text(value_of(line.substr(equals + 1))),
                        .raw = Text(raw)});
    }
  }
}

std::vector<SettingsFile::Line>::const_iterator SettingsFile::find(View section, View key) const {
  return std::find_if(lines_.begin(), lines_.end(), [&](const Line& line) {
    return !line.key.empty() && same_name(line.key, key) && same_name(line.section, section);
  });
}

Text SettingsFile::read(View section, View key, View when_missing) const {
  const auto line = find(section, key);
  return line == lines_.end() ? Text(when_missing) : line->value;
}

std::map<Text, Text> SettingsFile::section(View name) const {
  std::map<Text, Text> values;
  for (const Line& line : lines_)
    if (!line.key.empty() && same_name(line.section, name)) values.emplace(line.key, line.value);
  return values;
}

void SettingsFile::write(View section, View key, View value) {
  Change change{Text(section), Text(key), Text(value)};
  if (apply(change)) unsaved_.push_back(std::move(change));
}

bool SettingsFile::apply(const Change& change) {
  const auto old = find(change.section, change.key);
  const Text stored = stored_form(change.value);
  Line line{.section = change.section, .key = change.key, .value = Text(value_of(stored))};
  line.raw = line.key + "=" + stored;
  if (old != lines_.end() && old->value == line.value) return false;
  if (old != lines_.end()) {
    lines_[static_cast<std::size_t>(old - lines_.begin())] = std::move(line);
    return true;
  }
  // The new line goes below the last one of its section that isn't empty. A new section goes to the end.
  const auto last = std::find_if(lines_.rbegin(), lines_.rend(), [&](const Line& other) {
    return same_name(other.section, line.section) && !trimmed(other.raw).empty();
  });
  if (last == lines_.rend()) {
    lines_.push_back({.section = line.section, .raw = "[" + line.section + "]"});
    lines_.push_back(std::move(line));
  } else {
    lines_.insert(last.base(), std::move(line));
  }
  return true;
}

bool SettingsFile::save() {
  if (unsaved_.empty()) return true;
  Text text;
  for (const Line& line : lines_) text += line.raw + "\r\n";
  Bytes bytes = file_bytes(text);
  if (!readable_ || !write_file(file_, bytes)) return false;
  on_disk_ = std::move(bytes);
  unsaved_.clear();
  return true;
}
