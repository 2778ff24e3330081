// Suning: the link tells the shop and the item. The description stands in the page in one of three forms, or
// comes from an interface. Another interface gives the reviews.
#include <algorithm>

#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

constexpr View details_begin = "class=\"pro-detail-pics\">", details_end = "<i class=\"d-icon";

// Links look like …/SHOP/ITEM.html or …/SHOP_ITEM.html.
void read_link(Item& item) {
  const std::vector<Text> parts = split(before(item.link, "?"), "/");
  const std::vector<Text> ids = split(before(parts.back(), ".html"), "_");
  if (ids.empty()) return;
  item.id = ids.back();
  Text& code = item.value("shop code");
  if (ids.size() > 1) code = ids[ids.size() - 2];
  if (code.empty() && parts.size() == 5) code = parts[3];
  if (code == "-1") code.clear();
}

Text shop_in(const Item& item) {
  return text_between_markers(item.link, ".com/", "/");
}

std::vector<RemotePicture> main_pictures(Item& item) {
  const Text thumbs = piece(item.page, "imgzoom-thumb-main\"", "</ul>");
  if (contains(thumbs, "src-large=\""))
    return pictures(thumbs, {.each = "src-large=\"", .without_size = true});
  return pictures(piece(item.page, "bigImg\"", "</a>"), {.each = "src=\"", .without_size = true});
}

std::vector<RemotePicture> sku_pictures(Item& item) {
  const Text block = piece(item.page, "<ul class=\"tip-infor\">", "</ul>");
  auto colours = pictures(block, {.each = contains(block, "imgPartNumber=\"") ? "imgPartNumber=\"" : "sku=\"",
                                  .prefix = "https://" + item.host("pictures", "image1.suning.cn") +
                                            "/uimg/b2c/newcatentries/" + shop_in(item) + "-",
                                  .name = {.begin = "title=\"", .where = PictureCuts::Name::Where::beside}});
  for (RemotePicture& colour : colours) colour.url += "_1.jpg";
  return colours;
}

Text details(View page) {
  return text_between_markers(page, details_begin, details_end);
}

// Whether the description begins with a film. The pictures then stand behind the film.
bool begins_with_film(View page) {
  return contains(details(page), ".mp4") && contains(page, "</script> <p>");
}

std::vector<Video> description_videos(Item& item) {
  if (!begins_with_film(item.page)) return {};
  return {{"http" + find_text_from_end(details(item.page), ".mp4", "http") + ".mp4", item.id + "_B"}};
}

Text eighteen_digits(const Text& number) {
  const Text padded = Text(18, '0') + number;
  return padded.substr(padded.size() - 18);
}

// The interface knows a description by the shop and the item, by the item alone, or by the item's whole
// number. A short answer means that there is none.
Text description_from_interface(Item& item) {
  const Address site = "//" + item.host("description") + "/pds-web/ajax/itemUniqueInfo_";
  const Text key = "detailUrl";
  const Text usual = "000000000" + item.id, whole = eighteen_digits(item.id), shop = item.value("shop code");
  std::vector<Text> places{usual + "_" + shop, usual + "_"};
  if (whole.size() < usual.size()) places.push_back(whole + "_" + shop);
  const auto ask = [&](const Text& place, Lacking lacking) -> const Text& {
    return item.ask(site + place + ".html", {key}, lacking);
  };
  Text html;
  for (const Text& place : places) {
    html = json_value(ask(place, Lacking::is_fine), key);
    if (html.size() >= 30) return html;
  }
  // No address gave a description. The first one that may still answer later decides what the user is told,
  // or else the last one.
  const auto late = std::ranges::find_if(
      places, [&](const Text& place) { return item.may_answer_later(site + place + ".html"); });
  ask(late == places.end() ? places.back() : *late, Lacking::holds);
  return html;
}

Text description(Item& item) {
  const Text page = json_unescape(item.page);  // the description may lie in a string of a script
  for (const Text tag : {"<img onload=", "<div moduleId="}) {
    if (!contains(page, tag)) continue;
    Text html;
    for (const Text& block : inside_each(page, tag))
      html += tag + block + (tag.starts_with("<div") ? "</div>" : "");
    const bool blank = !contains(html, "<img") && strip_html_to_text(html).empty();
    return blank ? picture_lines(pictures(page, {.each = "src2=\""})) : html;
  }
  if (!contains(page, details_begin)) return description_from_interface(item);
  return begins_with_film(page) ? text_between_markers(page, "</script> <p>", "</p> </div>") : details(page);
}

std::vector<Review> review_page(Item& item, int number) {
  Text part = text_between_markers(item.page, "\"PartNumber\":\"", "\"");
  if (part.empty()) part = text_between_markers(item.page, "\"ninePartNumber\":\"", "\"");
  if (part.empty()) part = shop_in(item);
  const bool all = item.settings().store.comments.所有评论;
  const Text key = "commodityReviews";
  const Text list =
      rewritten(item.ask("https://" + item.host("reviews", "review.suning.com") +
                             "/ajax/cluster_review_lists/general-" + json_value(item.page, "clusterId") +
                             "-" + eighteen_digits(part) + "-0000000000-total-" + std::to_string(number) +
                             (all ? "-default" : "-show") + "-10-----reviewList.htm?callback=reviewList",
                         {key, "returnMsg"}),  // behind the last page comes only this
                {{"&hellip;"}, {"hellip;"}, {"&amp;", "&"}});
  std::vector<Review> reviews;
  for (const Text& text : json_items(json_value(list, key))) {
    Review review{.time = json_value(text, "publishTime"),
                  .content = json_value(text, "content"),
                  .sku = json_value(text, "charaterDesc1"),
                  .buyer = json_value(text, "nickName")};
    for (const RemotePicture& picture :
         pictures(text, {.each = "\"url\":\"", .rewrites = {{"_100x100", "", Case::any}}}))
      review.pictures.push_back(picture.url + ".jpg");
    reviews.push_back(std::move(review));
  }
  return reviews;
}

}  // namespace

extern const Site download_suning_item{
    .key = "suning",
    .prepare = read_link,
    .read_page = [](Item& item) { item.title = json_value(item.page, "itemDisplayName"); },
    .folder_name =
        [](Item& item) { return item.title.empty() ? "苏宁易购_" + item.id + "_Kolvane" : item.title; },
    .shortcut_name = [](Item& item) { return "苏宁易购ID：" + item.id; },
    .main_videos =
        [](Item& item) {
          return std::vector{Video{json_value(item.page, "videoUrl"), item.id + "_A"}};
        },
    .main_pictures = main_pictures,
    .main = {.keep_repeats = true},
    .sku_pictures = sku_pictures,
    .sku = {.always_jpg = true, .keep_repeats = true},
    .description_videos = description_videos,
    .description =
        [](Item& item) { return remove_attribute(item.id.empty() ? Text{} : description(item), "onload"); },
    .description_rules = {.late_attribute = "src2",
                          .rewrites = {{"\",\"hasphonedetail\":\"0"},
                                       {R"( <div style="text-align: center;">&nbsp;</div>)", "", Case::any},
                                       {"&nbsp;</div>", "</div>"}}},
    .reviews = {.page = review_page},
};
