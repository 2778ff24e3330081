#include "app/batch/link_list.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "sites/routes.h"
#include "toolkit/encoding.h"
#include "toolkit/links.h"

namespace {

constexpr View line_end = "\r\n", name_begin = "-------->", name_end = "<--------";

// What stood in the empty box of older versions, and so in their saved lists.
constexpr View old_hint = "复制淘宝、天猫、阿里等网店的商品连接地址粘贴到此文本框里，每行一个。";

// A blank in front of an address was a line break once, or the border of a spreadsheet's cell.
Text with_links_apart(View list) {
  Text text = replace(list, "\t", " ");
  for (View blank : {" ", "　"})
    for (View scheme : {"http://", "https://"})
      text = replace(text, Text(blank).append(scheme), Text(line_end).append(scheme), Case::any);
  return text;
}

Text tidy_line(View line) {
  const Text whole = trim(line);
  return subfolder_name(whole) || is_package_path(whole) ? whole : replace(replace(whole, " ", ""), "　", "");
}

Text with_line_ends(View list) {
  Text result;
  for (const Text& line : lines(list)) result.append(line).append(line_end);
  return result;
}

View without_scheme(View link) {
  for (View scheme : {"http://", "https://"})
    if (begins_with(link, scheme)) return link.substr(scheme.size());
  return link;
}

// Copied texts go on behind an address with a blank, a bracket, or Chinese words.
View address_at(View text) {
  std::size_t end = 0;
  while (end < text.size() && text[end] > ' ' && text[end] < 0x7F &&
         View("\"'<>`").find(text[end]) == View::npos)
    ++end;
  text = text.substr(0, end);
  return text.substr(0, text.find_last_not_of(".,;:!?)]}") + 1);
}

}  // namespace

std::optional<Text> subfolder_name(View line) {
  const std::size_t end = find(line, name_end);
  if (end == View::npos) return std::nullopt;
  const std::size_t begin = find(line.substr(0, end), name_begin);
  return Text(begin == View::npos ? line.substr(0, end)
                                  : line.substr(begin + name_begin.size(), end - begin - name_begin.size()));
}

Text tidy_list(View list) {
  std::unordered_set<Text> seen;
  Text result, repeated_subfolder;
  for (const Text& raw : lines(with_links_apart(list))) {
    const Text line = tidy_line(raw);
    if (line.empty()) continue;
    const bool is_new = seen.insert(line).second, is_subfolder = subfolder_name(line).has_value();
    if (is_subfolder) repeated_subfolder = is_new ? "" : line + Text(line_end);
    if (!is_new) continue;
    if (!is_subfolder) result += std::exchange(repeated_subfolder, {});  // it has a link of its own
    result.append(line).append(line_end);
  }
  return result;
}

std::vector<Text> links_in(View text) {
  std::vector<Text> result;
  for (std::size_t at = 0; (at = find(text, "http", at, Case::any)) != View::npos;) {
    const View link = address_at(text.substr(at));
    if (without_scheme(link).size() < link.size()) result.emplace_back(link);
    at += std::max<std::size_t>(link.size(), 4);
  }
  return result;
}

Text missing_links(View list, const std::vector<Text>& links) {
  const std::vector<Text> known = lines(list);
  std::unordered_set<View> seen(known.begin(), known.end());
  Text result;
  for (const Text& link : links)
    if (seen.insert(link).second) result.append(link).append(line_end);
  const bool open_line = !list.empty() && list.back() != '\n' && list.back() != '\r';
  return result.empty() || !open_line ? result : Text(line_end) + result;
}

std::optional<int> line_of(View list, View link) {
  std::optional<int> alike;
  int number = 0;
  for (const Text& line : lines(list)) {
    if (line == link) return number;
    if (!alike && without_scheme(line) == without_scheme(link)) alike = number;
    ++number;
  }
  return alike;
}

std::optional<Text> list_with_file(View list, const Path& file) {
  if (file.native().ends_with(".csv")) return Text(list) + missing_links(list, {path_in_text(file)});
  if (!file.native().ends_with(".txt")) return std::nullopt;
  const Text dropped = with_line_ends(page_bytes_to_text(read_file(file).value_or("")));
  if (tidy_list(dropped).empty()) return std::nullopt;
  return dropped;
}

SavedList::SavedList(Path file) : file_(std::move(file)) {}

Text SavedList::load() {
  std::error_code error;
  const std::optional<Bytes> saved = read_file(file_);
  readable_ = saved || (!std::filesystem::exists(file_, error) && !error);
  return replace(saved.value_or(""), old_hint, "");
}

bool SavedList::save(View list) {
  return readable_ && write_file(file_, with_line_ends(list));
}
