#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

constexpr std::size_t npos = View::npos;

bool is_word(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '/';
}

std::vector<std::size_t> address_starts(View block, View mark) {
  std::vector<std::size_t> starts;
  const bool with_slashes = mark.ends_with("//");
  const View head = mark.substr(0, mark.size() - 2 * with_slashes);
  const View wanted = with_slashes ? View("//") : mark;
  for (std::size_t at = 0; (at = find(block, wanted, at)) != npos; at += wanted.size()) {
    const std::size_t start = with_slashes ? address_begin(block, at) : at + mark.size();
    const View in_front = block.substr(0, start);
    const bool inside_address = head.empty() && !in_front.empty() && is_word(in_front.back());
    if (!with_slashes || (in_front.ends_with(head) && !inside_address)) starts.push_back(start);
  }
  return starts;
}

Text address_in(View text, const PictureCuts& cuts) {
  Text address = cuts.end.empty() ? Text(text) : before(text, cuts.end);
  for (const Text& mark : cuts.cut_at) address = before(address, mark);
  return cuts.prefix + rewritten(address, cuts.rewrites);
}

}  // namespace

Text rewritten(Text text, const std::vector<Rewrite>& rewrites) {
  for (const Rewrite& r : rewrites) text = replace(text, r.from, r.to, r.any_case ? Case::any : Case::exact);
  return text;
}

std::vector<RemotePicture> pictures(View block, const PictureCuts& cuts) {
  using Where = PictureCuts::Name::Where;
  std::vector<std::size_t> starts = address_starts(block, cuts.each);
  const auto text = [&](std::size_t from, std::size_t to) { return block.substr(from, to - from); };
  starts.push_back(block.size());

  std::vector<RemotePicture> found;
  for (std::size_t i = 0; i + 1 < starts.size(); ++i) {
    const View own = text(starts[i], starts[i + 1]);
    RemotePicture picture{.url = address_in(own, cuts)};
    const auto& [begin, end, where] = cuts.name;
    if (!begin.empty() && where == Where::same) {
      picture.name = text_between_markers(own, begin, end);
    } else if (!begin.empty() && where == Where::after && i + 2 < starts.size()) {
      picture.name = text_between_markers(text(starts[i + 1], starts[i + 2]), begin, end);
    } else if (!begin.empty() && where == Where::before) {
      const View in_front = text(i == 0 ? 0 : starts[i - 1], starts[i]);
      const std::size_t nearest = find_last(in_front, begin, npos, Case::any);
      if (nearest != npos) picture.name = before(in_front.substr(nearest + begin.size()), end);
    }
    found.push_back(std::move(picture));
  }
  return found;
}

Text picture_lines(const std::vector<RemotePicture>& pictures) {
  Text html;
  for (const RemotePicture& picture : pictures) html += "<img src=\"" + picture.url + "\">";
  return html;
}

std::vector<RemotePicture> pictures_anywhere(View page) {
  const Text quoted = rewritten(Text(page), {{")", "\""}, {"'", "\""}, {"&", "\""}});
  std::vector<RemotePicture> found = pictures(quoted);
  std::erase_if(found, [](const RemotePicture& picture) {
    const bool is_picture =
        contains(picture.url, ".jpg") || contains(picture.url, ".gif") || contains(picture.url, ".png");
    return !is_picture || picture.url.starts_with("//");
  });
  return found;
}
