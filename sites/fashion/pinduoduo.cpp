// Pinduoduo: an interface gives title and gallery, the item's page the colours and the text. Both list their
// pictures last first.
#include <algorithm>
#include <set>

#include "sites/common/site.h"
#include "toolkit/clock.h"

namespace {

Request interface_request(Item& item) {
  const Text address = "//" + item.host("interface", "apiv2.yangkeduo.com") + "/goods/" + item.id;
  return {.url = item.id.empty() ? item.link : address, .headers = browser_headers};
}

Text item_page(Item& item) {
  return replace(item.ask(item.link, {"url\":\""}), "\\u002F", "/");
}

// Each once, the shop's first one last.
std::vector<RemotePicture> gallery(View list, View type) {
  std::vector<RemotePicture> found;
  std::set<Text> seen;
  for (const Text& entry : entries(list, "{", "}"))
    if (const Text url = json_value(entry, "url");
        json_value(entry, "type") == type && seen.insert(url).second)
      found.push_back({url});
  std::ranges::reverse(found);
  return found;
}

std::vector<Video> main_videos(Item& item) {
  for (const Text& address : entries(item_page(item), "//video", "\""))
    if (contains(address, ".mp4")) return {{"//video" + before(address, ".mp4") + ".mp4", item.id}};
  return {};
}

Text item_data(Item& item) {
  return piece(item_page(item), "window.rawData=", "</script>");
}

// Newer pages have one list for each kind, in their own order.
std::vector<RemotePicture> page_gallery(Item& item, View name) {
  std::vector<RemotePicture> found;
  for (const Text& entry : json_items(json_value(item_data(item), name)))
    found.push_back({json_value(entry, "url")});
  return found;
}

Text joined(const std::vector<Text>& values) {
  Text text;
  for (const Text& value : values) text += (text.empty() ? "" : " ") + value;
  return text;
}

// Sizes of a colour are entries of their own; one name is one picture. An empty list may stand in front.
std::vector<RemotePicture> sku_pictures(Item& item) {
  std::vector<RemotePicture> colours;
  std::map<Text, Text> known;
  for (const Text& sku : json_items("[{" + piece(item_data(item), "\"skus\":[{", ""))) {
    const Text values = joined(json_values(sku, "spec_value"));
    const Text name = values.empty() ? "默认" : values;
    colours.push_back({known.emplace(name, json_value(sku, "thumbUrl")).first->second, name});
  }
  return colours;
}

Text description(Item& item) {
  auto list = gallery(json_value(item.page, "gallery"), "2");
  if (list.empty()) list = gallery(item_data(item), "2");
  if (list.empty()) list = page_gallery(item, "detailGallery");
  if (list.empty()) return {};
  const Text text = json_value(item_page(item), "goods_desc");
  return "<p>" + (text.empty() ? json_value(item_page(item), "goodsDesc") : text) + "</p>" +
         picture_lines(list);
}

Text time_in(View text) {
  const double stamp = number(text);
  return stamp > 0 ? unix_time_to_local_text(static_cast<std::int64_t>(stamp)) : Text{};
}

Review read_review(View record) {
  const View mark = "{\"time\":";
  const View later = record.substr(std::min(find(record, mark), record.size()));
  const auto colours = json_values(replace(record, "\\\"", "\""), "spec_value");
  const Text buyer = json_value(record, "name");
  return {.time = time_in(piece(record, ",\"time\":", ",")),
          .content = json_value(record, "comment"),
          .sku = joined(colours),
          .buyer = buyer,
          .later_label = later.empty() ? Text{} : time_in(later.substr(mark.size())),
          .later = json_value(later, "comment"),
          .sku_in_names = (colours.empty() ? Text{} : colours[0]) + "_" + buyer,
          .pictures = json_values(record, "url")};
}

std::vector<Review> review_page(Item& item, int number) {
  const bool all = item.settings().store.comments.所有评论;
  const Text address = "//" + item.host("reviews", "apiv3.yangkeduo.com") + "/reviews/" + item.id +
                       "/list?page=" + std::to_string(number) + "&size=20&picture=" + (all ? "0" : "1");
  const Text& answer = item.ask(address, {"\"data\":["});
  std::vector<Review> reviews;
  for (const View mark : {"{\"uin\":", "{\"uid\":", "\"specs\":"}) {
    for (const Text& record : entries(answer, mark, "")) reviews.push_back(read_review(record));
    if (!reviews.empty()) break;
  }
  return reviews;
}

}  // namespace

extern const Site download_pinduoduo_item{
    .key = "pinduoduo",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "goods_id="); },
    .page = {.request = interface_request, .marker = "goods_name", .relay = true},
    .read_page = [](Item& item) { item.title = json_value(item.page, "goods_name"); },
    .main_videos = main_videos,
    .main_pictures =
        [](Item& item) {
          auto list = gallery(json_value(item.page, "gallery"), "1");
          if (list.empty()) return page_gallery(item, "topGallery");
          if (item.settings().store.pictures.only_first_main)
            std::ranges::reverse(list);  // the shop's first one
          return list;
        },
    .sku_pictures = sku_pictures,
    .sku = {.number = SkuRules::Number::by_side},
    .description = description,
    .reviews = {.page = review_page, .later_columns = true},
};
