#include "app/batch/link_list.h"

#include <unicode/utf8.h>

#include <QChar>
#include <algorithm>
#include <cctype>
#include <unordered_set>
#include <utility>

#include "sites/routes.h"
#include "toolkit/digest.h"
#include "toolkit/encoding.h"
#include "toolkit/item_links.h"
#include "toolkit/links.h"
#include "visit/shared_links.h"

namespace {

constexpr View line_end = "\r\n";
constexpr View between_words = " \t\r\n\"'<>`";  // No address holds them, but for some apostrophes.
constexpr View between_links = " ,;|";
constexpr View behind_link = ".,;:!?()[]{}|~";  // At an address's end they belong to the text around it.

// Older versions showed this text in the empty box, so it also stands in their saved lists.
constexpr View old_hint = "复制淘宝、天猫、阿里等网店的商品连接地址粘贴到此文本框里，每行一个。";

bool is_item(View link) {
  const Text address = item_address(link);
  return is_item_link(address) || is_shared_link(address);
}

View without_scheme(View link) {
  for (View scheme : {"http://", "https://"})
    if (begins_with(link, scheme)) return link.substr(scheme.size());
  return link;
}

// Where the link at the beginning of the text ends, at the latest: at the next one. An address inside its
// query belongs to it.
std::size_t end_of_link(View text) {
  for (std::size_t at = 1; (at = find(text, "http", at, Case::any)) != View::npos; ++at) {
    const View front = text.substr(0, at), next = text.substr(at);
    const View name = front.substr(0, front.find_last_not_of("\"'([{") + 1);  // as in ?a={"url":"http://…
    const bool is_value = name.ends_with('=') || name.ends_with('?') ||
                          (name.ends_with(':') && name != front) ||
                          (at > 2 && front[at - 3] == '%' && front[at - 2] < '8');  // a sign as "%XX"
    if (without_scheme(next) != next && !(is_value && contains(front, "?"))) return at;
  }
  return text.size();
}

Text with_line_ends(View list) {
  Text result;
  for (const Text& line : lines(list)) result.append(line).append(line_end);
  return result;
}

bool is_part_of_word(char32_t c) {
  return c < 0x80 ? c > ' ' && c < 0x7F : QChar::isLetterOrNumber(c) || QChar::isMark(c);
}

// Chinese words stand right behind an address, while letters of other languages are a part of it.
bool is_part_of_address(char32_t c) {
  const QChar::Script script = QChar::script(c);
  return is_part_of_word(c) && script != QChar::Script_Han && script != QChar::Script_Hiragana &&
         script != QChar::Script_Katakana;
}

// The text up to the first character that doesn't fit, without the punctuation in front of it.
View begin_of(View text, bool (*fits)(char32_t)) {
  const auto size = static_cast<std::int32_t>(text.size());
  std::int32_t end = 0;
  for (std::int32_t next = 0; next < size; end = next) {
    UChar32 c = 0;
    U8_NEXT(text.data(), next, size, c);
    if (!fits(static_cast<char32_t>(c))) break;
  }
  return text.substr(0, text.substr(0, static_cast<std::size_t>(end)).find_last_not_of(behind_link) + 1);
}

// Addresses from a browser have letters that ASCII lacks as "%C3%A9".
bool is_letter_of_address(char32_t c) {
  return is_part_of_address(c) && (c == '%' || QChar::isLetterOrNumber(c));
}

// Whether an apostrophe stands inside an address, as in "shopee.ph/Men's-'90s-Hat-i.1.2". Others are quotes.
bool is_inside_address(View text, std::size_t apostrophe) {
  const View front = text.substr(0, apostrophe), behind = text.substr(apostrophe + 1);
  const auto is_first_byte = [](char c) { return (c & 0xC0) != 0x80; };
  const auto last = std::find_if(front.rbegin(), front.rend(), is_first_byte);
  return text[apostrophe] == '\'' && contains(front, "/") &&
         (front.ends_with('-') || !begin_of({last.base() - 1, front.end()}, is_letter_of_address).empty()) &&
         (behind.starts_with('-') || !begin_of(behind, is_letter_of_address).empty());
}

std::size_t end_of_word(View text) {
  std::size_t end = text.find_first_of(between_words);
  while (end < text.size() && is_inside_address(text, end)) end = text.find_first_of(between_words, end + 1);
  return std::min(end, text.size());
}

// Behind an item's whole link, an apostrophe is no part of it: "item.jd.com/1.html's price".
View without_words_behind(View link) {
  const auto name = [](View address) { return item_name(item_address(address)); };
  const View front = link.substr(0, link.rfind('\'')), rest = link.substr(front.size());
  const bool ends = !rest.empty() && !contains(rest, "&") && is_item(front) && name(front) == name(link);
  return ends ? front : link;
}

// The address at the beginning of a word. Chinese letters may also stand inside it, as an item's title or
// what was searched for.
View address_in(View text) {
  text = without_words_behind(text.substr(0, end_of_link(text)));
  const View link = begin_of(text, is_part_of_address), rest = text.substr(link.size());
  const bool lacks_value = link.find('=', link.find_last_of("?&")) == link.size() - 1;
  const bool has_more_values = contains(rest, "&") && contains(rest, "=");
  if (rest.empty() || (is_item(link) && !has_more_values)) return link;
  const auto last = std::find_if(text.rbegin(), text.rend(), [](char c) {
    return static_cast<unsigned char>(c) < 0x80 && behind_link.find(c) == View::npos;
  });
  const View longer(text.begin(), last.base());
  if (is_item(longer)) return longer;
  return lacks_value || has_more_values ? begin_of(text, is_part_of_word) : link;
}

View address_at(View text) {
  return address_in(text.substr(0, end_of_word(text)));
}

// Whether the whole line is an address. Then it keeps its Chinese letters. Punctuation at its end belongs to
// a sentence, not to an address.
bool is_whole_link(View line) {
  const View place = without_scheme(line);
  return !place.empty() && place != line && end_of_word(line) == line.size() &&
         begin_of(line, is_part_of_word) == line;
}

// Whether the line is an address as browsers show it: "item.taobao.com/item.htm?id=5".
bool is_link_without_scheme(View line) {
  const View host = line.substr(0, std::min(line.find('/'), line.size()));
  return host.size() < line.size() && address_at(line) == line && host.find('.') != View::npos &&
         host.find_first_not_of("0123456789.") != View::npos;
}

bool is_link(View text) {
  return without_scheme(text) != text || is_item(text) || is_link_without_scheme(text);
}

// Where the link of a further item begins that has no scheme.
std::size_t next_item(View text) {
  for (std::size_t at = 0, end; (at = text.find_first_of(between_links, at)) != View::npos; at = end) {
    end = std::min(text.find_first_of(between_links, ++at), text.size());
    if (is_item(text.substr(at, end - at))) return at;
  }
  return text.size();
}

// The links of a line that holds nothing else, or begins with one. Any other line stays whole.
std::vector<Text> links_apart(View line) {
  if (!is_link(address_at(line))) return {Text(line)};
  std::vector<Text> links;
  while (!line.empty()) {
    View part = line.substr(0, end_of_link(line));
    line.remove_prefix(part.size());
    for (std::size_t end; !part.empty(); part.remove_prefix(end)) {
      end = next_item(part);
      links.emplace_back(part.substr(0, part.find_last_not_of(" ,;|~", end - 1) + 1));
    }
  }
  return links;
}

std::vector<Text> words_of(View text) {
  std::vector<Text> words;
  for (std::size_t end = 0; !text.empty(); text.remove_prefix(std::min(end + 1, text.size()))) {
    end = end_of_word(text);
    words.emplace_back(text.substr(0, end));
  }
  return words;
}

// Begins a new line at each link and at each cell of a spreadsheet. A link that has a blank in front begins
// there whatever stands before it: the blank was a line break once.
Text with_links_apart(View list) {
  Text text = replace(list, "\t", "\n"), result;
  for (View blank : {" ", "　"})
    for (View scheme : {"http://", "https://"})
      text = replace(text, Text(blank).append(scheme), Text(line_end).append(scheme), Case::any);
  for (const Text& line : lines(text))
    for (const Text& link : links_apart(trim(line))) result.append(link).append(line_end);
  return result;
}

// A line of the list without blanks, and without words or signs behind an item's link. An emoji stands in the
// list as addresses have it.
Text tidy_line(View line) {
  const Text whole = trim(line);
  if (is_subfolder_line(whole) || is_package_path(whole)) return whole;
  const std::size_t emoji = std::min(whole.find("%F0%9F"), whole.find("%E2%9"));
  const View link = address_at(View(whole).substr(0, emoji)), rest = View(whole).substr(link.size());
  const bool has_words =
      emoji != View::npos || std::ranges::any_of(rest, [](unsigned char c) { return c >= 0x80; });
  const bool goes_on = std::ranges::any_of(rest, [](unsigned char c) { return std::isalnum(c); });
  const Text joined = replace(replace(whole, " ", ""), "　", "");
  const bool ends = !rest.empty() && !contains(rest, "&") && (has_words || !goes_on || !is_item(joined));
  return ends && is_item(link) ? Text(link) : joined;
}

}  // namespace

Text tidy_list(View list) {
  std::unordered_set<Text> seen;
  Text result, repeated_subfolder;
  for (const Text& raw : lines(with_links_apart(list))) {
    const Text line = tidy_line(raw);
    if (line.empty()) continue;
    const bool is_new = seen.insert(line).second, is_subfolder = is_subfolder_line(line);
    if (is_subfolder) repeated_subfolder = is_new ? "" : line + Text(line_end);
    if (!is_new) continue;
    // A repeated folder stays only if it has a link of its own.
    if (!is_subfolder) result += std::exchange(repeated_subfolder, {});
    result.append(line).append(line_end);
  }
  return result;
}

int repeated_links(View list) {
  const auto links = [](const Text& text) {
    return std::ranges::count_if(
        lines(text), [](const Text& line) { return !tidy_line(line).empty() && !is_subfolder_line(line); });
  };
  return static_cast<int>(links(with_links_apart(list)) - links(tidy_list(list)));
}

Text without_links(View list, const std::function<bool(const Text& link)>& leaves) {
  Text result, folder;
  bool empties = false;
  for (const Text& line : lines(list)) {
    if (is_subfolder_line(line)) {
      if (!empties) result += folder;
      folder = line + Text(line_end);
      empties = false;
    } else if (leaves(line)) {
      empties = true;
    } else {
      result += std::exchange(folder, {}) + line + Text(line_end);
    }
  }
  return empties ? result : result + folder;
}

std::vector<Text> links_in(View copied) {
  std::vector<Text> result;
  // The app of 1688 sometimes writes "https\:".
  for (const View word : words_of(replace(copied, "https\\:", "https:")))
    for (std::size_t at = 0; (at = find(word, "http", at, Case::any)) != View::npos;) {
      const View link = address_in(word.substr(at)), place = without_scheme(link);
      if (place.size() < link.size() && !place.empty()) result.emplace_back(link);
      at += std::max<std::size_t>(link.size(), 4);
    }
  return result;
}

std::vector<Text> links_in_page(View html) {
  std::unordered_set<Text> seen;
  std::vector<Text> result;
  for (const Text& anchor : entries(html, "<a ", "")) {
    const Text link = complete_address({}, text_between_markers(anchor, "href=\"", "\""));
    if (!link.empty() && seen.insert(link).second) result.push_back(link);
  }
  return result;
}

Text lines_in(View text) {
  Text result;
  bool found = false;
  for (const Text& line : lines(with_links_apart(text))) {
    std::vector<Text> links = links_in(line);
    const View link = address_at(line);
    const bool whole = (is_whole_link(line) && (link == line || !is_item(link))) || is_subfolder_line(line) ||
                       is_package_path(line);
    if (links.empty())
      for (const View word : words_of(line))
        if (const View item = address_at(word); is_item(item)) links.emplace_back(item);
    found |= whole || !links.empty();
    if (whole || is_link_without_scheme(line)) links = {line};
    for (const Text& each : links) result.append(each).append(line_end);
  }
  return found ? result : Text();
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

Text list_with(View list, View more) {
  const std::vector<Text> own = lines(tidy_list(list));
  std::unordered_set<Text> known;
  for (const Text& line : own) known.insert(http_form(line));
  Text outside, in_folders, folder;
  bool has_folder = false;
  for (const Text& line : lines(tidy_list(more))) {
    if (is_subfolder_line(line)) {
      folder = line + Text(line_end);
      has_folder = true;
    } else if (!known.contains(http_form(line))) {
      (has_folder ? in_folders : outside).append(std::exchange(folder, {})).append(line).append(line_end);
    }
  }
  if (outside.empty() && in_folders.empty()) return Text(list);
  Text result;
  const auto append = [&](const Text& line) { result.append(line).append(line_end); };
  const auto folders = std::ranges::find_if(own, is_subfolder_line);
  std::for_each(own.begin(), folders, append);
  result += outside;
  std::for_each(folders, own.end(), append);
  return result + in_folders;
}

Text list_with_files(View list, std::vector<Path> files) {
  Text result(list);
  const auto packages =
      std::ranges::stable_partition(files, [](const Path& file) { return file.native().ends_with(".txt"); });
  bool is_first = true;
  for (auto file = files.begin(); file != packages.begin(); ++file) {
    const Text dropped = page_bytes_to_text(read_file(*file).value_or(""));
    if (tidy_list(dropped).empty()) continue;
    const Text links = lines_in(dropped), more = links.empty() ? with_line_ends(dropped) : links;
    result = std::exchange(is_first, false) ? more : list_with(result, more);
  }
  for (const Path& file : packages)
    if (file.native().ends_with(".csv")) result += missing_links(result, {path_in_gbk(file)});
  return result;
}

SavedList::SavedList(Path file) : file_(std::move(file)), finished_file_(file_.string() + ".finished") {}

// The file of finished links begins with the stamp of the list that they were in. Each line behind it is a
// finished link.
Text SavedList::load() {
  std::error_code error;
  const std::optional<Bytes> saved = read_file(file_);
  readable_ = saved || (!std::filesystem::exists(file_, error) && !error);
  if (!saved) return {};
  stamp_ = sha256(*saved);
  const std::vector<Text> finished = lines(read_text(finished_file_));
  const Text list = replace(text_from_file(*saved), old_hint, "");
  if (finished.empty() || finished[0] != stamp_) {
    remove_file(finished_file_);
    return list;
  }
  std::unordered_multiset<View> gone(finished.begin() + 1, finished.end());
  return without_links(list, [&](const Text& link) {
    const auto found = gone.find(link);
    return found != gone.end() && (gone.erase(found), true);
  });
}

bool SavedList::save(View list) {
  const Bytes bytes = file_bytes(with_line_ends(list));
  const bool saved = readable_ && (write_file(file_, bytes) || read_file(file_) == bytes);
  if (!saved) return false;
  stamp_ = sha256(bytes);
  remove_file(finished_file_);
  return true;
}

bool SavedList::remove(View line) {
  std::error_code error;
  const bool begun = std::filesystem::exists(finished_file_, error);
  return readable_ && append_text(finished_file_, (begun ? "" : stamp_ + "\n") + Text(line) + "\n");
}
