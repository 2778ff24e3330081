// The description: its pictures, and the two pages that show it with local and with remote ones.
#include <algorithm>

#include "sites/common/work.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

constexpr std::size_t npos = View::npos;

struct Reference {
  Span span;
  Text url;
};

std::vector<Span> src_values(View html) {
  constexpr View mark = "src=\"";
  std::vector<Span> found;
  for (std::size_t at = 0; (at = find(html, mark, at, Case::any)) != npos;) {
    at += mark.size();
    found.push_back({at, std::min(html.find('"', at), html.size())});
  }
  return found;
}

// As the saved pages show it.
Text shown(View text, const DescriptionRules& rules) {
  const Text whole = (text.starts_with("//") ? "http:" : "") + replace(text, "\"//", "\"http://");
  return rules.own_schemes ? whole : replace(whole, "https://", "http://");
}

// The real address stands in another attribute, for the page's script to take.
Text without_placeholders(View html, const std::vector<Text>& placeholders) {
  constexpr View mark = "src=";
  Text result;
  std::size_t done = 0;
  for (std::size_t at = 0; (at = find(html, mark, at, Case::any)) != npos;) {
    const std::size_t src = at;
    at += mark.size();
    const View value = html.substr(at);
    const bool quoted = value.starts_with('"') || value.starts_with('\'');
    const std::size_t end = quoted ? value.find(value[0], 1) : npos;
    const Text address = end == npos ? Text{} : before(value.substr(1, end - 1), "?");
    const bool is_placeholder =
        std::ranges::any_of(placeholders, [&](const Text& p) { return address.ends_with(p); });
    const bool whole_word = src > 0 && View(" \t\r\n").find(html[src - 1]) != npos;
    if (!is_placeholder || !whole_word) continue;
    result += html.substr(done, src - 1 - done);
    done = at += end + 1;
  }
  return result += html.substr(done);
}

Text cleaned(const Text& description, const Work& work) {
  const DescriptionRules& rules = work.site.html;
  const Text plain = rules.keep_backslashes ? description : replace(description, "\\", "");
  const Text html = rewritten(without_placeholders(plain, rules.placeholders), rules.rewrites);
  return rules.rework_maps && work.settings.store.pictures.xx18 ? rework_description_maps(html) : html;
}

std::vector<Reference> pictures_in(View html, Item& item) {
  const DescriptionRules& rules = item.work().site.html;
  std::vector<Reference> found;
  for (const Span& span : rules.refs == Refs::src ? src_values(html) : http_addresses(html)) {
    const Text url = complete_address(item.page_address, span.in(html));
    if (!url.empty() && is_picture(url, rules) && !is_unwanted(item.settings(), url))
      found.push_back({span, url});
  }
  return found;
}

void list_pictures(Work& work, const std::vector<Reference>& references,
                   const std::vector<SavedPicture>& saved) {
  for (std::size_t i = 0; i < references.size(); ++i) {
    const Text remote = picture_lines({{shown(references[i].url, work.site.html)}});
    work.remote_description += remote;
    work.local_description += saved[i].file.empty() ? remote : picture_lines({{file_address(saved[i].file)}});
  }
}

void show_pictures(Work& work, View html, const std::vector<Reference>& references,
                   const std::vector<SavedPicture>& saved) {
  std::size_t done = 0;
  const auto add = [&](std::size_t end, const Path& file) {
    const Text text = shown(html.substr(done, end - done), work.site.html);
    work.remote_description += text;
    work.local_description += file.empty() ? text : file_address(file);
    done = end;
  };
  for (std::size_t i = 0; i < references.size(); ++i) {
    add(references[i].span.begin, {});
    add(references[i].span.end, saved[i].file);
  }
  add(html.size(), {});
}

// Before one of the marks, or the scheme of the next address.
std::size_t address_end(View html, std::size_t at, View marks) {
  for (; at < html.size() && marks.find(html[at]) == npos; ++at)
    if (html.substr(at, 3) == "://") return address_begin(html, at + 1);
  return at;
}

// The picture of each reference.
std::vector<SavedPicture> save_pictures(Item& item, const std::vector<Reference>& references) {
  const bool each_once = item.work().site.html.each_once;
  std::vector<RemotePicture> pictures;
  std::vector<std::size_t> places;
  std::map<Text, std::size_t> known;
  for (const Reference& reference : references) {
    const auto [place, is_new] = known.emplace(http_form(reference.url), pictures.size());
    places.push_back(each_once ? place->second : pictures.size());
    if (places.back() == pictures.size()) pictures.push_back({reference.url});
  }
  std::vector<SavedPicture> saved = item.save_pictures(Kind::description, pictures), shown;
  saved.resize(pictures.size());  // a stop request leaves the rest remote
  for (const std::size_t place : places) shown.push_back(saved[place]);
  return shown;
}

void write_pages(Item& item) {
  Work& work = item.work();
  const auto& [options, store, marks, services] = work.settings;
  if (options.remove_description_links)
    work.local_description = remove_description_links(work.local_description);
  const Path folder = item.folder(Kind::description);
  if (store.records.xx23) work.write(item.place(folder, "详情.html"), work.local_description);
  if (store.records.xx24) work.write(item.place(folder, "远程详情页.html"), work.remote_description);
}

}  // namespace

std::vector<Span> http_addresses(View html) {
  std::vector<Span> found;
  for (std::size_t at = 0; (at = html.find("//", at)) != npos;) {
    const std::size_t begin = address_begin(html, at);
    const char in_front = begin == 0 ? ' ' : html[begin - 1];
    at += 2;
    if (begin + 2 == at && View("\"'(").find(in_front) == npos) continue;
    const View ends = in_front == '(' ? "\"<>)" : in_front == '\'' ? "\"<>'" : "\"<>";
    const std::size_t end = address_end(html, at, ends);
    found.push_back({begin, end});
    at = end;
  }
  return found;
}

bool is_picture(View address, const DescriptionRules& rules) {
  const auto holds = [&](View mark) { return contains(address, mark, Case::any); };
  const Text path = before(address, "?");
  for (const View ending : {".js", ".css", ".htm", ".html"})
    if (path.ends_with(ending)) return false;
  if (rules.accept == Accept::any) return !holds(".htm");
  return (holds(".jpg") && !holds(".htm")) || holds(".png") || holds(".gif") || holds(".jpeg") ||
         (rules.accept == Accept::picture_or_img && holds("img")) ||
         (!rules.accept_also.empty() && holds(rules.accept_also));
}

std::vector<Rewrite> attribute_rewrites() {
  return {{"'", "\""}, {"data-original=", "src="}, {" src  ", " "}, {"  ", " "}};
}

std::vector<Rewrite> standard_rewrites() {
  std::vector<Rewrite> rewrites = attribute_rewrites();
  rewrites.insert(rewrites.end(), {{"<p>"}, {"</p>", "<br>"}});
  return rewrites;
}

std::vector<Rewrite> background_rewrites() {
  return {{"\r\n\r\n"},
          {"align='absmiddle' "},
          {"charset=utf-8", "charset=gb2312"},
          {"'", "\""},
          {"background:url(", "\"><img src=\""},
          {");"},
          {"alt=\"\"", "alt=\"Kolvane\""}};
}

bool is_unwanted(const Settings& settings, View address) {
  const PictureFilterSettings& filters = settings.store.pictures;
  return (filters.xx32 && contains(address, ".gif", Case::any)) ||
         (filters.xx33 && contains(address, ".png", Case::any));
}

void save_description(Item& item) {
  Work& work = item.work();
  const Text html = cleaned(work.site.description(item), work);
  if (html.empty()) return;
  const std::vector<Reference> references = pictures_in(html, item);
  const std::vector<SavedPicture> saved = save_pictures(item, references);
  if (work.site.html.picture_list) {
    list_pictures(work, references, saved);
  } else {
    show_pictures(work, html, references, saved);
  }
  work.local_description = rewritten(work.local_description, work.site.html.local_rewrites);
  write_pages(item);
}
