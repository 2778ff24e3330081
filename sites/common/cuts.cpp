#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

constexpr std::size_t npos = View::npos;

bool is_word(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '/';
}

// Galleries often link each picture to a page.
bool leads_to_page(View block, std::size_t start) {
  constexpr std::size_t longest_address = 4000;
  const std::size_t name_end = block.substr(0, start).find_last_not_of("\"'= \\");
  if (name_end == npos || name_end < 4 || !begins_with(block.substr(name_end - 3), "href")) return false;
  const View near = block.substr(start, longest_address);
  return !names_picture(near.substr(0, near.find_first_of("\"'> ")));
}

std::vector<std::size_t> address_starts(View block, View mark) {
  std::vector<std::size_t> starts;
  const bool with_slashes = mark.ends_with("//");
  const View head = mark.substr(0, mark.size() - 2 * with_slashes);
  const View wanted = with_slashes ? View("//") : mark;
  for (std::size_t at = 0; (at = find(block, wanted, at)) != npos; at += wanted.size()) {
    const std::size_t start = with_slashes ? address_begin(block, at) : at + mark.size();
    const View in_front = block.substr(0, start);
    const bool inside_address = !in_front.empty() && is_word(in_front.back());
    const bool is_other = head.empty() && (inside_address || leads_to_page(block, start));
    if (!with_slashes || (in_front.ends_with(head) && !is_other)) starts.push_back(start);
  }
  return starts;
}

bool opens_json_string(View mark, View end) {
  return end == "\"" && mark.ends_with("\":\"");
}

View without_size(View address) {
  const std::size_t name = address.substr(0, address.find('?')).rfind('/') + 1;
  for (const View ending : {".jpg", ".jpeg", ".png", ".gif", ".bmp", ".ss2", ".webp"}) {
    const std::size_t small = find(address, Text(ending) + "_", name, Case::any);
    if (small != npos) address = address.substr(0, small + ending.size());
  }
  return address;
}

Text address_in(View text, const PictureCuts& cuts) {
  Text address = opens_json_string(cuts.each, cuts.end) ? json_string(text) : before(text, cuts.end);
  for (const Text& mark : cuts.cut_at) address = before(address, mark);
  if (cuts.without_size) address = Text(without_size(address));
  return cuts.prefix + rewritten(address, cuts.rewrites);
}

Text name_in(View text, const PictureCuts::Name& name) {
  const bool last = name.where == PictureCuts::Name::Where::nearest;
  const std::size_t at =
      last ? find_last(text, name.begin, npos, Case::any) : find(text, name.begin, 0, Case::any);
  if (at == npos) return {};
  const View found = text.substr(at);
  return opens_json_string(name.begin, name.end) ? json_string(found.substr(name.begin.size()))
                                                 : text_between_markers(found, name.begin, name.end);
}

// In front of the ending of small copies.
constexpr View size_marks[] = {".64x64",   ".32x32",   ".60x60",     ".80x80",  ".220x220", ".310x310",
                               ".360x360", ".400x400", ".460x460xz", ".search", ".summ"};

}  // namespace

Text rewritten(Text text, const std::vector<Rewrite>& rewrites) {
  for (const Rewrite& r : rewrites) text = replace(text, r.from, r.to, r.letters);
  return text;
}

std::vector<RemotePicture> pictures(View page_block, const PictureCuts& cuts) {
  using Where = PictureCuts::Name::Where;
  const Text plain = replace(page_block, "\\/", "/");  // as scripts write it
  const View block = plain;
  std::vector<std::size_t> starts = address_starts(block, cuts.each);
  starts.insert(starts.begin(), 0);
  starts.push_back(block.size());
  // The first piece stands in front of all addresses.
  const auto piece_at = [&](std::size_t i) { return block.substr(starts[i], starts[i + 1] - starts[i]); };
  Where where = cuts.name.where;
  if (where == Where::beside)
    where = contains(piece_at(0), cuts.name.begin, Case::any) ? Where::before : Where::same;

  std::vector<RemotePicture> found;
  for (std::size_t i = 1; i + 1 < starts.size(); ++i) {
    RemotePicture picture{.url = address_in(piece_at(i), cuts)};
    const bool is_in_front = where == Where::before || where == Where::nearest;
    if (!cuts.name.begin.empty()) picture.name = name_in(piece_at(i - is_in_front), cuts.name);
    found.push_back(std::move(picture));
  }
  return found;
}

std::vector<RemotePicture> pictures_at(const std::vector<Text>& addresses) {
  std::vector<RemotePicture> found;
  for (const Text& address : addresses) found.push_back({address});
  return found;
}

std::vector<RemotePicture> tagged_pictures(View html) {
  std::vector<RemotePicture> found;
  for (const Text& tag : entries(html, "<img", ">"))
    for (const ShownPicture& picture : shown_pictures("<img" + tag + ">"))
      found.push_back({picture.address, text_between_markers(tag, " alt=\"", "\"")});
  return found;
}

std::vector<RemotePicture> choices(View json, View list, View picture, View name) {
  std::vector<RemotePicture> found;
  for (const Text& values : json_values(json, list))
    for (const Text& value : json_items(values))
      if (const Text url = json_value(value, picture); !url.empty())
        found.push_back({url, json_value(value, name)});
  return found;
}

Text picture_lines(const std::vector<RemotePicture>& pictures) {
  Text html;
  for (const RemotePicture& picture : pictures) html += "<img src=\"" + picture.url + "\">";
  return html;
}

std::vector<RemotePicture> addresses_anywhere(View text) {
  const Text quoted = rewritten(Text(text), {{"&quot;", "\""}, {")", "\""}, {"'", "\""}, {"?", "\""}});
  return pictures(replace(quoted, "href=", "=", Case::any));  // links count, too
}

std::vector<RemotePicture> pictures_anywhere(View page) {
  const Text quoted = rewritten(Text(page), {{")", "\""}, {"'", "\""}, {"&", "\""}});
  std::vector<RemotePicture> found = pictures(quoted);
  std::erase_if(found, [](const RemotePicture& picture) {
    return !contains_any(picture.url, {".jpg", ".gif", ".png"}) || picture.url.starts_with("//");
  });
  return found;
}

Text full_size(View address) {
  Text picture(without_size(address));
  for (const View mark : size_marks) picture = replace(picture, Text(mark) + ".", ".", Case::any);
  if (contains(picture, "/ibank/")) picture = rewritten(picture, {{"_sum.", "."}, {"_b.", "."}});  // of 1688
  return picture;
}

Text alibaba_video(const Item& item, View role, View id) {
  return "//" + item.host(role, "cloud.video.taobao.com") + "/play/u/1/p/1/e/6/t/1/" + Text(id) + ".mp4";
}

Text na(View id, std::size_t last) {
  return "NA" + Text(id.substr(id.size() - std::min(last, id.size())));
}
