#include "toolkit/html.h"

#include <cctype>

namespace {

constexpr std::size_t npos = View::npos;

// Where the next tag begins whose name is `tag`, such as "<a". A blank or line break must follow: "<abbr" is
// another tag.
std::size_t find_tag(View html, View tag, std::size_t from) {
  while ((from = find(html, tag, from, Case::any)) != npos) {
    const std::size_t behind = from + tag.size();
    if (behind < html.size() && View(" \t\r\n").find(html[behind]) != npos) return from;
    from = behind;
  }
  return npos;
}

// The HTML without the parts that begin where `next` says and end with the text `end`.
template <typename Next>
Text without(View html, Next next, View end, std::size_t begin_size = 0) {
  Text result;
  std::size_t done = 0;
  for (std::size_t at; (at = next(html, done)) != npos;) {
    const std::size_t stop = find(html, end, at + begin_size, Case::any);
    if (stop == npos) break;
    result += html.substr(done, at - done);
    done = stop + end.size();
  }
  return result += html.substr(done);
}

std::size_t next_link(View html, std::size_t from) {
  return find_tag(html, "<a", from);
}

// Removes each image map, the last picture in front of it, and what stands between both.
Text without_mapped_pictures(View html) {
  constexpr View picture = "<img src=", end = "</map>";
  Text result;
  std::size_t done = 0;
  std::size_t no_picture = 0;  // the result holds no picture before this place
  for (std::size_t at; (at = find_tag(html, "<map", done)) != npos;) {
    const std::size_t stop = find(html, end, at, Case::any);
    if (stop == npos) break;
    result += html.substr(done, at - done);
    done = stop + end.size();
    const std::size_t start = find_last(View(result).substr(no_picture), picture, npos, Case::any);
    if (start == npos) {
      no_picture = result.size();
    } else {
      result.resize(no_picture + start);
    }
  }
  return result += html.substr(done);
}

// Where the end tag stands of the element that is open when the HTML begins.
std::size_t closing_tag(View html, View tag) {
  const Text open_mark = "<" + Text(tag), close_mark = "</" + Text(tag);
  std::size_t at = 0, close = find(html, close_mark, 0, Case::any);
  for (int depth = 1; close != npos;) {
    const std::size_t open = find(html.substr(0, close), open_mark, at, Case::any);
    depth += open == npos ? -1 : 1;
    if (depth == 0) return close;
    at = (open == npos ? close : open) + open_mark.size();
    if (open == npos) close = find(html, close_mark, at, Case::any);
  }
  return html.size();
}

// Where the tag ends, as browsers read it: they take a quote for one only behind the "=" of an attribute.
// npos: it has no end, or is written in too strange a way to be sure.
std::size_t end_of_tag(View html, std::size_t at) {
  for (std::size_t word = at; (at = html.find_first_of("\"'> \t\r\n", at)) != npos && html[at] != '>';
       word = ++at) {
    if (html[at] != '"' && html[at] != '\'') continue;
    at = html.find('=', word) == at - 1 ? html.find(html[at], at + 1) : npos;
    if (at == npos) return npos;
  }
  return at;
}

bool ends_its_tags(View html) {
  for (std::size_t at = 0; (at = html.find('<', at)) != npos;) {
    const View tag = html.substr(at, html.find('>', at) - at);
    const bool is_comment = tag.size() > 5 && tag.starts_with("<!--") && tag.ends_with("--");
    const std::size_t name = tag.starts_with("</") ? 2 : 1;
    const bool is_named = name < tag.size() && std::isalpha(static_cast<unsigned char>(tag[name]));
    at = is_comment ? at + tag.size() : is_named ? end_of_tag(html, at + name) : npos;
    if (at == npos) return false;
  }
  return true;
}

}  // namespace

// The page names its charset, because a browser would have to guess it. Older ones know the characters of
// four bytes only by the newer name.
// The slices of a description lie one below the other, as in the shop, whose column is about as wide. What is
// wider stays whole, and nothing is moved, because some texts lie on the pictures by their distance from the
// page's edge. The ban of scripts counts only in front of all else.
Text saved_page(View html) {
  return "<meta charset=\"" + Text(fits_gbk(html) ? "gbk" : "gb18030") +
         "\">"
         "<meta http-equiv=\"Content-Security-Policy\" content=\"script-src 'none'; form-action 'none'; "
         "frame-src 'none'; object-src 'none'\">"
         "<style>body{max-width:800px}</style>\r\n" +
         replace(html, "<meta", "<no-meta", Case::any);
}

Text remove_description_links(View html) {
  const auto next_map = [](View text, std::size_t from) { return find(text, "<map", from, Case::any); };
  const Text without_maps = without(html, next_map, "</map>");
  return replace(without(without_maps, next_link, ">"), "</a>", "", Case::any);
}

Text rework_description_maps(View html) {
  const Text plain = replace(replace(html, "\\", ""), "<p></p>", "");
  return without(without_mapped_pictures(plain), next_link, "</a>");
}

Text remove_scripts(View html) {
  return remove_parts(html, "<script", "</script>");
}

Text remove_attribute(View html, View name) {
  return remove_parts(html, " " + Text(name) + "=\"", "\"");
}

Text remove_parts(View html, View begin, View end) {
  const auto next = [&](View text, std::size_t from) { return find(text, begin, from, Case::any); };
  return without(html, next, end, begin.size());
}

std::vector<Text> inside_each(View html, View begin, View tag) {
  std::vector<Text> blocks;
  for (std::size_t found; (found = find(html, begin)) != npos;) {
    html.remove_prefix(found + begin.size());
    const std::size_t end = closing_tag(html, tag);
    blocks.emplace_back(html.substr(0, end));
    html.remove_prefix(end);
  }
  return blocks;
}

Text inside_div(View html, View begin) {
  const std::size_t found = find(html, begin);
  if (found == npos) return {};
  html.remove_prefix(found + begin.size());
  return Text(html.substr(0, closing_tag(html, "div")));
}

Text open_ends(View html) {
  Text ends;
  for (const Text tag :
       {"script", "style", "title", "textarea", "xmp", "iframe", "noembed", "noframes", "noscript"})
    if (contains(html, "<" + tag, Case::any)) ends += "</" + tag + ">";
  // Inside these elements browsers read no tags, so it isn't sure what else is open behind them.
  return ends.empty() && ends_its_tags(html) ? "" : "<!--'\">-->" + ends;
}

Text without_wrapper(View html, View tag) {
  const std::size_t open = find(html, "<" + Text(tag), 0, Case::any);
  const std::size_t inside = open == npos ? npos : html.find('>', open);
  if (inside == npos) return Text(html);
  const Text end = "</" + Text(tag) + ">";
  const std::size_t close = std::min(find(html, end, inside, Case::any), html.size());
  return Text(html.substr(0, open)) + Text(html.substr(inside + 1, close - inside - 1)) +
         Text(html.substr(std::min(close + end.size(), html.size())));
}
