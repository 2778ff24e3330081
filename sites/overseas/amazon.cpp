// Amazon: each colour has a page of its own with its gallery. Descriptions come in five layouts. For sellers,
// tables beside the items of the batch list the addresses of the pictures.
#include <algorithm>

#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"
#include "toolkit/records.h"

namespace {

constexpr char canonical[] = "canonical\" href=\"";

View path_mark(const Item& item) {
  return contains(item.link, "/dp/") ? "/dp/" : "/gp/product/";
}

// The address of an item without anything but its number.
Address address_of(const Item& item, const Text& id) {
  return Address::own("//" + host_of(item.link) + Text(path_mark(item)) + id);
}

void read_page(Item& item) {
  item.id = id_in_link(item.link, path_mark(item));
  if (item.id.empty()) item.id = id_in_link(piece(item.page, canonical, "\""), "/dp/", "/gp/product/");
  if (item.id.empty()) return item.give_up();
  item.article_number = item.item_code = item.id;
  item.record_note = "\r\nhttp:" + address_of(item, item.id);

  item.title = json_string_behind(item.page, "],\"title\":\"");
  const Text heading = piece(item.page, "id=\"productTitle\"", "</");
  if (item.title.empty()) item.title = strip_html_to_text(heading.substr(heading.find('>') + 1));
  for (const View shop : {"Amazon.com: ", "Amazon.com : "})
    if (item.title.empty()) item.title = text_between_markers(item.page, shop, ":");
}

// The address of the large picture. Names like "41abc._AC_US40_.jpg" are those of small copies: one of the
// words between the points has a number of two digits.
Text in_large(const Text& address) {
  const Text size = piece(address, "._", ".");
  for (const Text& word : split(replace(size, ",", "_"), "_"))
    if (word.size() == 4 && number(word) == 0 && number(word.substr(2)) >= 10)
      return replace(address, "._" + size + ".", "._SL1500_.");
  return address;
}

// Newer pages hold the list of videos in a string of a script.
std::vector<Video> main_videos(Item& item) {
  const Text newer = piece(piece(item.page, "'videos'", ""), "parseJSON('", "");
  std::vector<Video> videos;
  for (const Text& film :
       json_items(newer.empty() ? "[{" + piece(item.page, "videos\":[{", "") : json_unescape(newer)))
    videos.push_back({json_value(film, "url"), item.id + "_A"});
  return videos;
}

// Some pictures have no large address. Then it is made from the small one, which differs only in its size.
std::vector<RemotePicture> gallery(View page) {
  const Text list = before(piece(page, "colorImages", "colorToAsin"), "colorToAsin");
  const auto large = json_values(list, "hiRes"), small = json_values(list, "thumb");
  std::vector<RemotePicture> found;
  for (std::size_t i = 0; i < large.size(); ++i)
    found.push_back({in_large(large[i].empty() && i < small.size() ? small[i] : large[i])});
  return found;
}

// Adds a line to a table: the fields, such as title, number and page, and then the addresses of all pictures.
void add_links(Item& item, View table, const std::vector<Text>& fields, const std::vector<Text>& addresses) {
  if (!item.settings().store.records.tables || addresses.empty()) return;
  Text row;
  for (const Text& field : fields) row += table_row({field}) + ",";
  for (const Text& address : addresses) row += replace(address, ",", "%2C") + ",";
  row.pop_back();
  item.add_rows(table, "title,id,url,url1,url2,url3,url4,url5,url6,url7,url8", row);
}

// The address of a colour's large picture, made from a small one such as "…/31abc._SS36_.jpg".
Text large_swatch(const Text& small) {
  const std::size_t size = small.find('_', small.rfind('/') + 1);
  return size == Text::npos ? small : small.substr(0, size) + "_UL1500_" + small.substr(small.rfind('_') + 1);
}

Text colour_id(const Item& item, const Text& colour) {
  for (const View mark : {"data-defaultAsin=\"", "data-asin=\""})
    if (const Text id = text_between_markers(colour, mark, "\""); !id.empty()) return id;
  if (contains(colour, "data-dp-url=\"\"")) return item.id;
  return id_in_link(replace(colour, "\"", "#"), "/dp/", "/gp/product/");  // a link ends at its quote
}

// The entries of the colours. An item without colours lists its sizes in the same way.
std::vector<Text> choices(View page) {
  const Text kind = contains_any(page, {"color_name_", "row-color_name"}) ? "color_name" : "size_name";
  for (const Text tag : {"<li", "<div"})
    if (auto found = entries(page, tag + " id=\"" + kind + "_", "</li>"); !found.empty()) return found;
  return entries(inside_div(page, "id=\"inline-twister-row-" + kind + "\""), "<li", "</li>");
}

std::vector<RemotePicture> sku_pictures(Item& item) {
  std::vector<RemotePicture> colours;
  for (const Text& colour : choices(item.page)) {
    const View name = contains(colour, "to select") ? "to select" : "alt=\"";
    Text told = trim(before(piece(colour, name, "\""), ".jpg"));
    // A colour without a picture shows its name as a text.
    if (told.empty()) told = trim(piece(piece(colour, "swatch-title-text\"", "</"), ">", ""));
    const Text id = colour_id(item, colour);
    const auto swatches = shown_pictures(colour);
    const Text small = swatches.empty() ? Text{} : swatches.front().address;
    colours.push_back({.url = large_swatch(small),
                       .name = told.empty() ? std::to_string(colours.size() + 1) : told,
                       .record_url = small,
                       .page = id});
  }
  return colours;
}

std::vector<RemotePicture> colour_gallery(Item& item, const RemotePicture& colour) {
  const Address page = address_of(item, colour.page);
  auto found = gallery(item.ask({.url = page, .is_page = true}, {canonical}));
  std::vector<Text> addresses;
  for (const RemotePicture& picture : found) addresses.push_back(picture.url);
  add_links(item, "Kolvane_亚马逊属性图外链.csv",
            {title_to_file_name(colour.name), colour.page, "http:" + page}, addresses);
  return found;
}

std::vector<Video> description_videos(Item& item) {
  std::vector<Video> videos;
  for (const Text& address : entries(item.page, "data-video-url=\"")) {
    const auto is_known = [&](const Video& video) { return video.url == address; };
    if (std::ranges::none_of(videos, is_known))
      videos.push_back({address, item.id + "_0" + std::to_string(videos.size() + 1)});
  }
  return videos;
}

Text features(View page) {
  const Text block = inside_div(page, "id=\"feature-bullets\"");  // other lists may stand in front of it
  const Text facts = inside_div(page, "id=\"productFactsDesktopExpander\"");
  if (block.empty() && !facts.empty()) return facts.substr(facts.find('>') + 1);
  const Text list =
      block.empty() ? piece(page, "a-vertical a-spacing-none\"", "</ul>") : piece(block, "<ul", "</ul>");
  if (list.empty()) return {};
  return "<ul>" +
         rewritten(list.substr(list.find('>') + 1),
                   {{"<span class=\"a-list-item\">", "", Case::any}, {"</span>", "", Case::any}, {"\t"}}) +
         "</ul>";
}

Text told_in(View page) {
  if (const Text html =
          inside_div(page, "<div id=\"productDescription\" class=\"a-section a-spacing-small\">");
      !html.empty())
    return before(html, "<style type=\"text/css\">");
  if (const Text html = piece(page, "productDescriptionWrapper\">", "  <div class=\"emptyClear");
      !html.empty())
    return html;
  if (const Text html =
          piece(page, "productDescriptionWrapper%22%3E", "%3Cdiv%20class%3D%22emptyClear%22%3E");
      !html.empty())
    return url_decode(html);
  return {};
}

// The part of the description with pictures and texts beside them, which stands further below.
Text shown_below(View page) {
  Text html;
  for (const Text& block : inside_each(page, "id=\"aplus\"")) html += block.substr(block.find('>') + 1);
  if (!html.empty()) return html;
  for (const Text& part : entries(page, "aplus-3p-fixed-width\">", "")) html += inside_div(">" + part, ">");
  return html;
}

Text pictures_or_text(View part) {
  const Text html = remove_parts(part, "<noscript>", "</noscript>");
  std::vector<RemotePicture> found;
  for (const ShownPicture& picture : shown_pictures(html, {"grey-pixel"})) found.push_back({picture.address});
  return found.empty() ? html : picture_lines(found);
}

Text description(Item& item) {
  const View page = item.page;
  Text html = pictures_or_text(told_in(page)) + pictures_or_text(shown_below(page));
  if (html.empty())
    html = pictures_or_text(
        text_between_markers(page, "bucketDivider\"/>", "<div id=\"important-information_feature_div\">"));
  if (html.empty()) html = pictures_or_text(text_between_markers(page, "Product details", "<!--rbd-->"));
  return features(page) + "\r\n<br><br><!--Kolvane Tarnell软件-->\r\n" + html;
}

void write_more(Item& item) {
  if (item.settings().store.records.title_and_link)
    item.write(item.folder(), "亚马逊ID" + item.id + ".url", internet_shortcut(http_form(item.link)));
  std::vector<Text> addresses;
  for (const SavedPicture& picture : item.saved())
    if (picture.kind == Kind::main && !picture.file.empty()) addresses.push_back(picture.url);
  add_links(item, "Kolvane_亚马逊主图外链.csv", {item.title, item.id, http_form(item.link)}, addresses);
}

}  // namespace

extern const Site download_amazon_item{
    .key = "amazon",
    .prepare = [](Item& item) { item.outcome.pauses = 10; },
    .read_page = read_page,
    .names = Names::numbered,
    .main_videos = main_videos,
    .main_pictures = [](Item& item) { return gallery(item.page); },
    .sku_pictures = sku_pictures,
    .colour_gallery = colour_gallery,
    .description_videos = description_videos,
    .description = description,
    .other_pictures = [](Item& item) { return pictures_anywhere(item.page); },
    .extra = write_more,
    .records = Records::item,
};
