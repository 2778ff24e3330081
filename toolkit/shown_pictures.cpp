// Finds the pictures of a description.
#include <algorithm>
#include <unordered_map>

#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

constexpr std::size_t npos = View::npos;
constexpr View blanks = " \t\r\n";
constexpr std::size_t longest_address = 4000;  // the end of an address is searched for no further

struct Attribute {
  std::size_t begin = 0, end = 0;  // of the whole attribute, with its name and quotes
  View name{}, value{};
};

// A tag that shows something, such as <img …>.
struct Tag {
  std::size_t begin, end;
  std::vector<Attribute> attributes{};

  View value(View name) const {
    const auto is_it = [&](const Attribute& a) {
      return a.name.size() == name.size() && begins_with(a.name, name);
    };
    const auto found = std::ranges::find_if(attributes, is_it);
    return found == attributes.end() ? View{} : found->value;
  }
};

// Reads the attribute that begins here. Its value ends where a browser ends it: at its quote, else at a
// blank.
Attribute read_attribute(View html, std::size_t begin) {
  std::size_t at = std::min(html.find_first_of(" \t\r\n=>", begin + 1), html.size());
  Attribute found{begin, at, html.substr(begin, at - begin), {}};
  at = std::min(html.find_first_not_of(blanks, at), html.size());
  if (at == html.size() || html[at] != '=') return found;
  at = std::min(html.find_first_not_of(blanks, at + 1), html.size());
  const bool quoted = at < html.size() && (html[at] == '"' || html[at] == '\'');
  const std::size_t close = quoted ? html.find(html[at], at + 1) : npos;
  if (close != npos) {
    found.value = html.substr(at + 1, close - at - 1);
    found.end = close + 1;
  } else {
    found.end = std::min(html.find_first_of(" \t\r\n>", at), html.size());
    found.value = html.substr(at + quoted, found.end - at - quoted);
  }
  return found;
}

Tag read_tag(View html, std::size_t begin) {
  Tag tag{begin, begin};
  std::size_t at = html.find_first_of(" \t\r\n/>", begin);
  while ((at = html.find_first_not_of(" \t\r\n/", at)) != npos && html[at] != '>') {
    tag.attributes.push_back(read_attribute(html, at));
    at = tag.attributes.back().end;
  }
  tag.end = at == npos ? html.size() : at + 1;
  return tag;
}

std::vector<Tag> tags_in(View html, std::initializer_list<View> names) {
  std::vector<Tag> tags;
  for (std::size_t at = 0; (at = html.find('<', at)) != npos; ++at) {
    const View near = html.substr(at, View("<iframe ").size());
    const View name = near.substr(0, near.find_first_of(" \t\r\n/"));
    const auto is_it = [&](View known) { return known.size() == name.size() && begins_with(name, known); };
    if (std::none_of(names.begin(), names.end(), is_it)) continue;
    tags.push_back(read_tag(html, at));
    at = tags.back().end - 1;
  }
  return tags;
}

bool is_address(View value) {
  return begins_with(value, "http://") || begins_with(value, "https://") || value.starts_with("//");
}

// Whether this attribute may keep the address of a picture until a script wants to show it.
bool is_late_address(const Attribute& attribute) {
  constexpr View others[] = {"src",    "srcset",   "href",  "alt",   "title",
                             "usemap", "longdesc", "style", "class", "poster"};
  const auto is_it = [&](View other) {
    return other.size() == attribute.name.size() && begins_with(attribute.name, other);
  };
  if (std::any_of(std::begin(others), std::end(others), is_it) || begins_with(attribute.name, "on"))
    return false;
  const bool one_word = attribute.value.find_first_of(blanks) == npos;
  return is_address(attribute.value) ? !names_other_file(attribute.value)
                                     : one_word && names_picture(attribute.value);
}

// Whether an attribute's name, such as data-original, tells that a picture loads late. The address in src is
// then a placeholder's.
bool names_late_picture(View attribute) {
  return contains_any(attribute, {"lazy", "data-original"}, Case::any);
}

// How likely an attribute has the address of a picture that loads late; 0: it hasn't. Some lead to items, or
// tell how the seller called the file. Of two that are equally likely, the one with a usual name counts.
int likelihood(const Attribute& attribute, const std::vector<Text>& placeholders) {
  if (!is_late_address(attribute) || is_placeholder(attribute.value, placeholders)) return 0;
  const bool usual = names_late_picture(attribute.name) || contains(attribute.name, "data-src", Case::any);
  return 2 * (1 + is_address(attribute.value) + 2 * names_picture(attribute.value)) + usual;
}

// When different pictures that load late have the same src, this is a placeholder, whatever its name is.
class Placeholders {
 public:
  explicit Placeholders(const std::vector<Text>& marks) : marks_(marks) {}
  Attribute late_picture(const Tag& tag) const {
    Attribute late{};
    int most = 0;
    for (const Attribute& attribute : tag.attributes)
      if (const int likely = likelihood(attribute, marks_); likely > most) {
        late = attribute;
        most = likely;
      }
    return late;
  }
  void note(const Tag& tag) {
    const View late = late_picture(tag).value;
    if (late.empty()) return;
    const auto [known, is_new] = late_.emplace(tag.value("src"), late);
    if (!is_new && known->second != late) known->second = {};
  }
  bool holds(View src) const {
    const auto known = late_.find(src);
    return src.empty() || begins_with(src, "data:") || src[0] == '#' || is_placeholder(src, marks_) ||
           (known != late_.end() && known->second.empty());
  }

 private:
  const std::vector<Text>& marks_;
  std::unordered_map<View, View> late_{};
};

View address_of(const Tag& tag, const Placeholders& placeholders) {
  const View src = tag.value("src");
  const Attribute late_one = placeholders.late_picture(tag);
  const View late = late_one.value;
  const bool late_is_better = !names_picture(src) || names_late_picture(late_one.name);
  const bool late_is_sure = is_address(late) && names_picture(late);
  return placeholders.holds(src) || (late_is_better && late_is_sure) ? late : src;
}

// The picture of a tag. When it is replaced, the tag keeps only one address, as src.
ShownPicture shown(View html, const Tag& tag, View address) {
  ShownPicture picture{tag.begin, tag.end, {}, {}, Text(address)};
  Text* text = &picture.front;
  std::size_t done = tag.begin;
  for (const Attribute& attribute : tag.attributes) {
    const bool is_src = text == &picture.front && attribute.value.data() == address.data();
    const bool is_other = begins_with(attribute.name, "src") || begins_with(attribute.name, "data-srcset");
    if (!is_src && !is_other && !is_late_address(attribute)) continue;
    text->append(html.substr(done, attribute.begin - done));
    done = attribute.end;
    if (is_src) {
      text->append("src=\"");
      text = &picture.back;
      text->append("\"");
    } else {
      text->erase(text->find_last_not_of(blanks) + 1);
    }
  }
  text->append(html.substr(done, tag.end - done));
  return picture;
}

// A picture in a style. It begins behind "url(".
ShownPicture background(View html, std::size_t begin) {
  begin = std::min(html.find_first_not_of(blanks, begin), html.size());
  const View near = html.substr(begin, longest_address), line = near.substr(0, near.find_first_of("<>\r\n"));
  for (const View quote : {"\"", "'", "&quot;", "&#39;", "&#34;"}) {
    if (!line.starts_with(quote)) continue;
    const View address = line.substr(quote.size(), line.find(quote, quote.size()) - quote.size());
    begin += quote.size();
    return {begin, begin + address.size(), {}, {}, Text(address)};
  }
  const View address = line.substr(0, line.find_first_of(")\"'"));
  return {begin, begin + address.size(), {}, {}, Text(address)};
}

// The address of a picture in a script or in an attribute of another tag. `slashes` is the place of its "//".
ShownPicture plain_address(View html, std::size_t slashes) {
  const std::size_t begin = address_begin(html, slashes);
  const char in_front = begin == 0 ? ' ' : html[begin - 1];
  const bool quoted = in_front == '"' || in_front == '\'';
  const View ends = quoted ? View("\"'<>\r\n") : View(" \t\r\n\"'<>)");
  const View near = html.substr(0, slashes + longest_address);
  std::size_t end = std::min(near.find_first_of(ends, slashes), near.size());
  end = std::min(html.substr(0, end).find("&quot;", slashes), end);
  const std::size_t next = html.substr(0, end).find("://", slashes + 2);
  if (next != npos) end = address_begin(html, next + 1);  // the next address may follow at once
  const View address = html.substr(begin, end - begin);
  const bool stands_alone =
      begin < slashes || View("\"'(=").find(in_front) != npos || html.substr(0, begin).ends_with("&quot;");
  View attribute = html.substr(0, begin);
  while (!attribute.empty() && View("\"'= ").find(attribute.back()) != npos) attribute.remove_suffix(1);
  attribute.remove_prefix(attribute.size() - std::min(attribute.size(), View("srcset").size()));
  // "href" leads to another page, and "srcset" lists other sizes of a picture that has a tag.
  const bool is_other = contains_any(attribute, {"href", "srcset"}, Case::any);
  const bool is_shown = stands_alone && names_picture(address) && !is_other;
  return {begin, end, {}, {}, is_shown ? Text(address) : Text{}};
}

// Whether a picture stands in <noscript>. A picture that loads late often stands there once more, for
// browsers without scripts.
bool is_in_noscript(View html, const ShownPicture& picture) {
  constexpr View tag = "<noscript>";
  const View in_front = html.substr(0, html.find_last_not_of(blanks, picture.begin - 1) + 1);
  return in_front.size() >= tag.size() && begins_with(in_front.substr(in_front.size() - tag.size()), tag);
}

}  // namespace

bool is_placeholder(View address, const std::vector<Text>& marks) {
  constexpr View usual[] = {"blank.gif",     "blank.png",       "blank_big.png",   "s.gif",
                            "spaceball.gif", "space.gif",       "spacer.gif",      "1px.gif",
                            "1px.png",       "1x1.gif",         "1x1.png",         "grey.gif",
                            "gray.gif",      "loading.gif",     "lazyload.gif",    "pixel.gif",
                            "lazyload.png",  "placeholder.gif", "placeholder.png", "transparent.gif",
                            "loading.png",   "transparent.png"};
  const View name = last_part(address);
  return std::any_of(std::begin(usual), std::end(usual),
                     [&](View u) { return u.size() == name.size() && begins_with(name, u); }) ||
         contains(address, "{{") ||  // a script fills in the address
         std::any_of(marks.begin(), marks.end(),
                     [&](const Text& mark) { return contains("/" + Text(name), mark); });
}

Text with_late_addresses(View html, View attribute, const std::vector<Text>& placeholders) {
  Text result;
  std::size_t done = 0;
  for (const Tag& tag : tags_in(html, {"<img", "<iframe", "<video", "<source", "<embed"})) {
    const View address = tag.value(attribute);
    if (address.empty() || is_placeholder(address, placeholders)) continue;
    const ShownPicture late = shown(html, tag, address);
    result.append(html.substr(done, tag.begin - done)).append(late.front + late.address + late.back);
    done = tag.end;
  }
  return result += html.substr(done);
}

std::vector<ShownPicture> shown_pictures(View html, const std::vector<Text>& marks) {
  const std::vector<Tag> tags = tags_in(html, {"<img"});
  Placeholders placeholders(marks);
  for (const Tag& tag : tags) placeholders.note(tag);

  std::vector<ShownPicture> found;
  auto tag = tags.begin();
  const auto add = [&](ShownPicture picture) {
    const bool again =
        !found.empty() && found.back().address == picture.address && is_in_noscript(html, picture);
    if (!picture.address.empty() && !again) found.push_back(std::move(picture));
  };
  for (std::size_t at = 0; at < html.size();) {
    if (tag != tags.end() && at == tag->begin) {
      at = tag->end;
      add(shown(html, *tag, address_of(*tag, placeholders)));
      ++tag;
    } else if (begins_with(html.substr(at), "url(")) {
      const ShownPicture picture = background(html, at + 4);
      at = picture.end;
      if (!begins_with(picture.address, "data:") && !names_other_file(picture.address)) add(picture);
    } else if (html.substr(at).starts_with("//")) {
      const ShownPicture picture = plain_address(html, at);
      at = std::max(picture.end, at + 2);
      add(picture);
    } else {
      ++at;
    }
  }
  return found;
}
