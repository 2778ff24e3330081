// The description: its pictures, and the two pages that show it with local and with remote ones.
#include <algorithm>

#include "sites/common/work.h"
#include "toolkit/html.h"

namespace {

using Pages = DescriptionRules::Pages;

// One picture found in the description. "saved" stays empty when the picture is filtered out or
// not loaded, and the local page then shows its remote address.
struct Reference {
  ShownPicture shown;
  Text url;  // completed
  SavedPicture saved{};
};

// A piece of the description as the saved pages have it.
Text as_saved(View text, const DescriptionRules& rules) {
  const Text whole = rewritten(Text(text), {{"\"//", "\"http://"}, {"'//", "'http://"}});
  return rules.own_schemes ? whole : replace(whole, "https://", "http://");
}

// Keeps the order in which the pictures were found, which page_of relies on. A picture rejected
// here isn't cut from the page: page_of copies its tag with the text around it.
std::vector<Reference> pictures_in(View html, const Work& work) {
  std::vector<Reference> found;
  for (ShownPicture& shown : shown_pictures(html, work.site.placeholders)) {
    Text address = shown.address;
    for (const Text& mark : work.site.description_rules.cut_at) address = before(address, mark);
    const Text url = media_address(work.description_address, address);
    const bool is_picture =
        !url.empty() && !names_other_file(url) && !is_placeholder(url, work.site.placeholders);
    if (is_picture) found.push_back({std::move(shown), url});
  }
  return found;
}

void save_pictures(Work& work, std::vector<Reference>& references) {
  const bool each_once = work.site.description_rules.each_once;
  std::vector<RemotePicture> pictures;
  // The pointers lead into "references", which must not grow or shrink before the last loop has
  // used them.
  std::vector<std::pair<Reference*, std::size_t>> wanted;  // each with the index of its picture
  std::map<Text, std::size_t> known;
  for (Reference& reference : references) {
    if (is_unwanted(work.settings(), reference.url)) continue;
    // emplace keeps the first index of an address. For the addresses A, B, A the indices are 0, 1,
    // 0 with each_once, so two pictures are loaded; without it they are 0, 1, 2. Only an index
    // equal to pictures.size() adds a picture.
    const auto [first, is_new] = known.emplace(http_form(reference.url), pictures.size());
    wanted.emplace_back(&reference, each_once ? first->second : pictures.size());
    if (wanted.back().second == pictures.size()) pictures.push_back({reference.url});
  }
  std::vector<SavedPicture> saved = work.save_pictures(Kind::description, pictures);
  saved.resize(pictures.size());  // a stop request leaves the rest remote
  for (const auto& [reference, index] : wanted) reference->saved = saved[index];
}

// Gives the address that a saved page shows for a picture.
using AddressOf = std::function<Text(const Reference&)>;

Text list_of(const std::vector<Reference>& references, const AddressOf& address_of) {
  std::vector<RemotePicture> pictures;
  for (const Reference& reference : references) pictures.push_back({address_of(reference)});
  return picture_lines(pictures);
}

// Copies the text between the pictures and puts a new address into each. With pictures at 10 to 30
// and 50 to 60, the copied pieces are 0 to 10, 30 to 50 and 60 to the end. The references must be
// in page order and must not overlap, or the length before a picture would wrap around.
Text page_of(View html, const std::vector<Reference>& references, const DescriptionRules& rules,
             const AddressOf& address_of) {
  Text page;
  std::size_t done = 0;
  for (const Reference& reference : references) {
    const ShownPicture& shown = reference.shown;
    page += as_saved(html.substr(done, shown.begin - done), rules) + as_saved(shown.front, rules) +
            address_of(reference) + as_saved(shown.back, rules);
    done = shown.end;
  }
  return page + as_saved(html.substr(done), rules);
}

void write_page(Work& work, View name, View html) {
  if (!html.empty()) work.write(work.folder(Kind::description), name, saved_page(html));
}

void make_pages(Work& work, View html, const std::vector<Reference>& references) {
  const DescriptionRules& rules = work.site.description_rules;
  const RecordSettings& wishes = work.settings().store.records;
  const Path folder = work.folder(Kind::description);
  const AddressOf remote = [&](const Reference& picture) {
    return rules.own_schemes ? picture.url : http_form(picture.url);
  };
  const auto local = [&](auto address_of_file) -> AddressOf {
    // Captures by copy, since address_of_file is a parameter and is gone by the time the returned
    // function is called.
    return [=](const Reference& picture) {
      return picture.saved.file.empty() ? remote(picture) : address_of_file(picture.saved.file);
    };
  };
  const auto page = [&](const AddressOf& address_of, bool as_lines) {
    return as_lines ? list_of(references, address_of) : page_of(html, references, rules, address_of);
  };
  const auto local_page = [&](const AddressOf& address_of) {
    const Text text = page(address_of, rules.pages == Pages::picture_lines);
    return work.settings().options.remove_description_links ? remove_description_links(text) : text;
  };
  // The remote description is a list of pictures for every setting but html, the local one only
  // for picture_lines.
  work.remote_description = page(remote, rules.pages != Pages::html);
  work.local_description = local_page(local(file_address));
  // The written page names its pictures relative to its own folder, unlike local_description,
  // which uses file_address.
  if (wishes.local_page)
    write_page(work, "详情.html",
               replace(local_page(local([&](const Path& file) { return relative_address(file, folder); })),
                       "alt=\"\"", "alt=\"Kolvane\"", Case::any));
  if (wishes.remote_page) write_page(work, "远程详情页.html", work.remote_description);
}

}  // namespace

std::vector<Rewrite> paragraphs_as_lines() {
  return {{"<p>"}, {"</p>", "<br>"}};
}

// Looks anywhere in the address, not just at its end, so "a.gif?x=1" and "a.GIF_400.jpg" both
// count as GIFs.
bool is_unwanted(const Settings& settings, View address) {
  const PictureFilterSettings& filters = settings.store.pictures;
  return (filters.no_gif && contains(address, ".gif", Case::any)) ||
         (filters.no_png && contains(address, ".png", Case::any));
}

void save_description(Work& work) {
  // Item::ask fills this address only while it is empty. Clearing it lets the first request for
  // the description set the base for its relative addresses.
  work.description_address.clear();
  const auto [shown, whole] = work.ask_shop(Kind::description, work.site.description);
  // Backslashes go first, so that the rewrites and the search for pictures see plain quotes even
  // where the shop sends its HTML escaped.
  Text html = rewritten(replace(shown, "\\", ""), work.site.description_rules.rewrites);
  if (work.description_address.empty()) work.description_address = work.page_address;
  html = with_late_addresses(html, work.site.description_rules.late_attribute, work.site.placeholders);
  if (work.settings().store.pictures.no_linked_pictures) html = rework_description_maps(html);
  std::vector<Reference> references = pictures_in(html, work);
  // leaves_as_it_was comes first because it also notes its result in the work, which must happen
  // for an empty description, too.
  if (work.leaves_as_it_was(Kind::description, references.size(), whole) || html.empty()) return;
  save_pictures(work, references);
  make_pages(work, html, references);
}
