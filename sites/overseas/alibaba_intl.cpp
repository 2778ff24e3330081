// Alibaba's international site: newer pages hold the item as data, older ones show it in one of several
// layouts. When the site wants a login or a check first, the browser fetches the page.
#include <set>

#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/item_links.h"
#include "visit/alibaba.h"

namespace {

// A value of the item itself out of a newer page's data.
Text told(const Item& item, View key) {
  return json_member(json_member(json_value(item.page, "globalData"), "product"), key);
}

void read_page(Item& item) {
  item.id = item_number(item.link);
  if (item.id.empty()) item.id = told(item, "productId");
  if (item.id.empty()) item.id = before(before(piece(item.page, "productId=", "&"), "\"").substr(0, 20), "'");
  item.article_number = item.item_code = item.id;
  for (const Text& property : json_items(told(item, "productBasicProperties")))
    if (json_value(property, "attrName") == "Model Number")
      item.article_number = json_value(property, "attrValue");
  const Text title = told(item, "subject");
  item.title =
      rewritten(title.empty() ? before(text_between_markers(item.page, "<title>", "</"), " - ") : title,
                {{"/", "／"}, {"Wholesale ", "", Case::any}, {"&#39;", "'"}, {"#39;", "'"}});
}

std::vector<RemotePicture> in_full_size(std::vector<RemotePicture> pictures) {
  for (RemotePicture& picture : pictures) picture.url = full_size(picture.url);
  return pictures;
}

std::vector<Video> main_videos(Item& item) {
  const Text films = json_value(told(item, "mediaItems"), "videoUrl");  // one film for each size
  Text film = json_value(json_value(films, "hd"), "videoUrl");
  if (film.empty()) film = json_value(films, "videoUrl");
  if (film.empty()) film = json_value(item.page, "contentUrl");
  return {{film, "0"}};
}

std::vector<RemotePicture> main_pictures(Item& item) {
  const auto found = pictures_at(json_values(told(item, "mediaItems"), "big"));
  if (!found.empty()) return in_full_size(found);
  Text list = text_between_markers(item.page, "<ul class=\"inav util-clearfix\"", "</ul>");
  if (const std::size_t first = find(item.page, " class=\"pic\""); list.empty() && first != Text::npos)
    list = before(before(item.page.substr(first), "</ul>"), "data-role=\"thumb\"");
  return in_full_size(pictures(list, {.each = " src=\""}));
}

// Older pages show colours in one of three ways. Their flags of countries have the same size as colours, but
// other tags.
std::vector<RemotePicture> sku_pictures(Item& item) {
  std::vector<RemotePicture> colours, older_colours;
  for (const View list : {"skuAttrs", "skuSummaryAttrs"})
    if (colours.empty())
      colours = choices(json_value(told(item, "sku"), list), "values", "originImage", "name");
  if (!colours.empty()) return in_full_size(colours);
  for (const Text& tag : entries(replace(item.page, "<img ", "<img ", Case::any), "<img ", ">")) {
    const Text name = text_between_markers(tag, "alt=\"", "\"");
    const RemotePicture colour{
        text_between_markers(tag, "src=\"", "\""),
        name.empty() ? replace(text_between_markers(tag, "alt=", " "), "\"", "") : name};
    if (begins_with(tag, "width=\"30\" height=\"30\" src=\"")) colours.push_back(colour);
    if (contains(tag + ">", " width=30 height=30>", Case::any)) older_colours.push_back(colour);
  }
  if (colours.empty()) colours = older_colours;
  if (colours.empty())
    colours =
        pictures(text_between_markers(item.page, "Color:</dt>", "</dd>"), {.name = {.begin = "alt=\""}});
  return in_full_size(std::move(colours));
}

Text description(Item& item) {
  if (contains(item.page, "\"mediaItems\"")) {
    const Address address = "//" + item.host("description", "www.alibaba.com") +
                            "/event/app/mainAction/desc.htm?detailId=" + item.id + "&language=en";
    const Text key = "productHtmlDescription";
    return json_value(item.ask({.url = address}, {key}, Lacking::holds, alibaba_gate()), key);
  }
  const View script = "<script type=\"text/javascript\"> ";
  const Text page = replace(item.page, "J-rich-text-description", "");  // the block's id would match, too
  const bool is_article = !contains(page, "rich-text-description\"");
  const Text mark = is_article ? "article richtext richtext-detail AE:disable\"" : "rich-text-description\"";
  Text html = piece(page, mark, is_article ? View("</article>") : script);
  if (contains(html, "</body", Case::any)) html = inside_div(page, mark);
  return remove_parts(html.substr(std::min(html.find('>'), html.size() - 1) + 1), "<noscript>",
                      "</noscript>");
}

// All pictures of the page, and the backgrounds that its style sheets name.
std::vector<RemotePicture> other_pictures(Item& item) {
  std::vector<RemotePicture> found;
  std::set<Text> known;
  for (const RemotePicture& sheet : addresses_anywhere(item.page))
    if (contains(sheet.url, ".css") && known.insert(sheet.url).second)
      for (const RemotePicture& picture : addresses_anywhere(item.ask(sheet.url, {"url("}, Lacking::is_fine)))
        found.push_back(picture);
  for (const RemotePicture& picture : in_full_size(addresses_anywhere(item.page)))
    found.push_back({picture.url, "alibaba_"});
  std::erase_if(found, [&](const RemotePicture& picture) {
    return !contains(picture.url, ".jpg") || !known.insert(picture.url).second;
  });
  return found;
}

}  // namespace

extern const Site download_alibaba_intl_item{
    .key = "alibaba_intl",
    .read_page = read_page,
    .placeholders = {"placeholder"},
    .main_videos = main_videos,
    .main_pictures = main_pictures,
    .sku_pictures = sku_pictures,
    .description_videos =
        [](Item& item) {
          const Text id = replace(piece(item.page, "detailVideoId\",\"value\":", ","), "\"", "");
          return std::vector{
              Video{number(id) > 0 ? alibaba_video(item, "video", id) : Text{}, item.id + "_B"}};
        },
    .description = description,
    .description_rules = {.late_attribute = "data-src"},
    .other_pictures = other_pictures,
    .records = Records::item,
};
