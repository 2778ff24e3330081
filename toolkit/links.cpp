#include "toolkit/links.h"

#include <algorithm>
#include <span>

#include "toolkit/encoding.h"

namespace {

constexpr std::size_t npos = View::npos;
// subfolder_line writes these marks and the functions that read such lines look for them, so
// changing them makes lines already written unreadable.
constexpr View subfolder_begin = "-------->", subfolder_end = "<--------";

bool is_letter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
bool is_digit(char c) {
  return c >= '0' && c <= '9';
}

// "https" of "https://…"; "" when the address has none.
View scheme_of(View address) {
  // The colon must come before any "/", "?" or "#", so a colon inside a path or query makes no
  // scheme. An empty address has no colon and returns before its first character is read.
  const std::size_t colon = address.find_first_of(":/?#");
  if (colon == npos || address[colon] != ':' || !is_letter(address[0])) return {};
  return address.substr(0, colon);
}

// In scripts a comment begins with "//", too, so what follows must look like a host.
bool is_host(View host) {
  return contains(host, ".") && std::all_of(host.begin(), host.end(), [](char c) {
           return is_letter(c) || is_digit(c) || View(".-_").find(c) != npos;
         });
}

// Asks whether "https" begins with the scheme, not the other way round. With at least four
// letters, only "http" and "https" are left.
bool is_http(View scheme) {
  return scheme.size() >= 4 && begins_with("https", scheme);
}

}  // namespace

Text http_form(View link) {
  return replace(link, "https://", "http://", Case::any);
}

Text with_usual_host(View address) {
  Text result(address);
  const std::size_t slashes = address.find("//");
  if (slashes == npos) return result;
  std::size_t end = std::min(address.find_first_of("/?#", slashes + 2), address.size());
  const View usual_port = begins_with(address, "https:") ? ":443" : ":80";
  // The port is erased from the copy only. `address` stays whole, and `end` moves back to where
  // the host ends in both.
  if (address.substr(0, end).ends_with(usual_port)) {
    end -= usual_port.size();
    result.erase(end, usual_port.size());
  }
  if (is_host(address.substr(slashes + 2, end - slashes - 2)))
    for (char& c : std::span(result).first(end)) c = small_letter(c);
  return result;
}

// The query goes first, as it may contain slashes. Without any slash, npos + 1 is 0 and the whole
// name remains.
View last_part(View address) {
  address = address.substr(0, address.find_first_of("?#"));
  return address.substr(address.rfind('/') + 1);
}

Text id_in_link(View link, View mark, View other_mark) {
  const auto in_word = [&](std::size_t place) {
    return place > 0 && (is_letter(link[place - 1]) || is_digit(link[place - 1]) || link[place - 1] == '_');
  };
  std::size_t at = find(link, mark);
  // A mark such as "id=" must be a whole name: in "?spuid=7&id=5" the first place is passed over
  // and "5" is found. Other marks count wherever they stand first.
  if (mark.ends_with('=') && is_letter(mark[0]))
    while (at != npos && in_word(at)) at = find(link, mark, at + 1);
  if (at == npos) return other_mark.empty() ? Text{} : id_in_link(link, other_mark);
  const View rest = link.substr(at + mark.size());
  return Text(rest.substr(0, rest.find_first_of("/?#&.")));
}

Text value_in(View address, View name) {
  // Each "?" separates values like "&", so the path becomes a part of its own. The value comes as
  // written, with its percent escapes, and "" may mean an empty value or none.
  const Text query = replace(before(address, "#"), "&amp;", "&");  // as copied out of a page's HTML
  for (const Text& part : split(replace(query, "?", "&"), "&"))
    if (begins_with(part, Text(name) + "=")) return part.substr(name.size() + 1);
  return {};
}

Text gbk_address(View address, View coded) {
  // GBK gives "?" for a character it lacks, so a real "?" must be excepted here.
  return change_characters(address, [&](View character) {
    const bool lacks = character != "?" && gbk_bytes(character) == "?";
    return lacks || coded.find(character) != npos ? percent_encode(character) : Text(character);
  });
}

std::size_t address_begin(View text, std::size_t slashes) {
  for (const View scheme : {"https:", "http:"}) {
    if (slashes < scheme.size()) continue;
    const std::size_t begin = slashes - scheme.size();
    if (begins_with(text.substr(begin), scheme)) return begin;
  }
  return slashes;
}

Text complete_address(View page_address, View address) {
  Text plain = replace(replace(address, "&amp;", "&"), "\\/", "/");  // scripts write "/" as "\/"
  // Without the cast, bytes above 127 could be negative and would be erased from Chinese text.
  std::erase_if(plain, [](char c) { return static_cast<unsigned char>(c) < ' '; });
  plain = trim(plain);
  if (plain.empty() || plain[0] == '#') return {};

  const bool has_scheme = !scheme_of(plain).empty();
  if (plain.starts_with("//") && !is_host(host_of(plain))) return {};
  const Text page(page_address.substr(0, page_address.find_first_of("?#")));
  const std::size_t path = std::min(page.find('/', page.find("//") + 2), page.size());
  if (plain.starts_with("//")) {
    plain = Text(scheme_of(page)) + ":" + plain;
  } else if (plain[0] == '/') {
    plain = page.substr(0, path) + plain;
  } else if (plain[0] == '?') {
    plain = page + plain;
  } else if (!has_scheme) {
    const bool at_top = path == page.size();
    plain = (at_top ? page + "/" : page.substr(0, page.rfind('/') + 1)) + plain;
  }
  return is_http(scheme_of(plain)) && !host_of(plain).empty() ? plain : Text{};
}

Text media_address(View page_address, View address) {
  const Text whole = complete_address(page_address, address);
  const bool names_file = names_picture(address) || names_other_file(address);
  return whole.empty() && names_file && !scheme_of(address).empty() ? Text(address) : whole;
}

bool names_picture(View address) {
  const View path = address.substr(0, address.find_first_of("?#"));
  // Must come first: "a.jpg.html" contains ".jpg" but is a page. The endings of pictures may stand
  // inside the path, as in "a.jpg_400x400".
  if (names_other_file(address)) return false;
  return contains_any(path, {".jpg", ".jpeg", ".png", ".gif", ".webp", ".bmp"}, Case::any) ||
         contains_any(address, {"fmt=jp", "fmt=png", "fmt=gif", "fmt=webp", "format=jp", "format=png",
                                "format=gif", "format=webp", "wx_fmt=other"});
}

bool names_other_file(View address) {
  const View name = last_part(address);
  const View ending = name.substr(std::min(name.rfind('.'), name.size()));
  constexpr View endings[] = {".htm",  ".html",  ".js",  ".css", ".php", ".asp", ".jsp",
                              ".woff", ".woff2", ".ttf", ".eot", ".swf", ".mp4", ".flv"};
  // Equal length and equal beginning make the whole ending equal, so ".json" isn't taken for
  // ".js".
  return std::any_of(std::begin(endings), std::end(endings),
                     [&](View other) { return other.size() == ending.size() && begins_with(ending, other); });
}

namespace {

Text path_as_address(const Path& file) {
  // "%" is coded as well, or path_from_text would decode a "%41" that belongs to the file's name.
  return gbk_address(file.generic_string(), "?#%\"");
}

}  // namespace

Text file_address(const Path& file) {
  return "file://" + path_as_address(file);
}

Text relative_address(const Path& file, const Path& from_folder) {
  return path_as_address(file.lexically_relative(from_folder));
}

Text path_in_text(const Path& path) {
  const Text text = to_text(path);
  // If the text doesn't lead back to the same path, the address is used, which path_from_text can
  // read, too.
  return to_path(text) == path ? text : file_address(path);
}

Path path_from_text(View text) {
  constexpr View scheme = "file://";
  return text.starts_with(scheme) ? Path(percent_decode(text.substr(scheme.size()))) : to_path(text);
}

Text path_in_gbk(const Path& path) {
  const Text text = path_in_text(path);
  // The address fits, since characters that GBK lacks are percent-encoded in it.
  return fits_gbk(text) ? text : file_address(path);
}

Text subfolder_line(View name) {
  return Text(subfolder_begin).append(name).append(subfolder_end);
}

bool is_subfolder_line(View line) {
  return contains(line, subfolder_end);
}

// Without the end mark there is no name at all, which differs from an empty one. The begin mark
// may be missing; then everything before the end mark is the name.
std::optional<Text> subfolder_name(View line) {
  const std::size_t end = find(line, subfolder_end);
  if (end == npos) return std::nullopt;
  const View name = line.substr(0, end);
  const std::size_t begin = find(name, subfolder_begin);
  return Text(begin == npos ? name : name.substr(begin + subfolder_begin.size()));
}

bool is_package_path(View line) {
  return line.ends_with(".csv") && !begins_with(line, "http://") && !begins_with(line, "https://");
}
