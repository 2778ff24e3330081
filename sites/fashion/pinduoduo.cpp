// Pinduoduo: the item's page holds everything when the user is signed in. For older items an interface gives
// the title and the gallery, with the last picture first.
#include <algorithm>
#include <set>

#include "sites/common/site.h"
#include "toolkit/clock.h"

namespace {

Request asked_by_phone(const Address& address) {
  return {.url = address, .headers = {Text(phone_agent)}};
}

// The item's data. The browser puts what the page's scripts hold behind the page, so the last place counts.
Text item_data(View page) {
  constexpr View mark = "window.rawData";
  const std::size_t at = find_last(page, Text(mark) + "={");
  return piece(page.substr(at == View::npos ? 0 : at), mark, "</script>");
}

void read_page(Item& item) {
  // Other items may stand around this one.
  item.title = json_value(json_value(item_data(item.page), "goods"), "goodsName");
  if (item.id.empty())
    item.id = json_value(item_data(item.page), "goodsID");  // links that users share lack the number
  const bool is_whole = !item.title.empty() && contains(item.page, "topGallery");
  if (is_whole || item.id.empty()) return;
  const Address address = "//" + item.host("interface", "apiv2.yangkeduo.com") + "/goods/" + item.id;
  const Text& answer = item.ask(address, {"goods_name"});
  if (answer.empty()) return item.give_up();
  item.title = json_value(answer, "goods_name");
  item.value("gallery") = json_value(answer, "gallery");
}

std::vector<RemotePicture> entries_of(View list, View type) {
  std::vector<RemotePicture> found;
  for (const Text& entry : entries(list, "{", "}"))
    if (const Text url = json_value(entry, "url"); !url.empty() && json_value(entry, "type") == type)
      found.push_back({url});
  return found;
}

std::vector<Video> main_videos(Item& item) {
  for (const Text& address : entries(replace(item.page, "\\u002F", "/"), "//video", "\""))
    if (contains(address, ".mp4")) return {{"//video" + before(address, ".mp4") + ".mp4", item.id}};
  return {};
}

// The page has one list for main pictures and one for the description's, both in the right order.
std::vector<RemotePicture> page_gallery(const Item& item, View name) {
  return pictures_at(json_values(json_value(item_data(item.page), name), "url"));
}

std::vector<RemotePicture> main_pictures(Item& item) {
  auto list = entries_of(item.value("gallery"), "1");
  if (list.empty()) return page_gallery(item, "topGallery");
  std::set<Text> seen;
  std::erase_if(list, [&](const RemotePicture& picture) { return !seen.insert(picture.url).second; });
  if (!item.settings().store.pictures.only_first_main)
    std::ranges::reverse(list);  // if only one is wanted, it is the shop's first
  return list;
}

Text joined(const std::vector<Text>& values) {
  Text text;
  for (const Text& value : values) text += (text.empty() ? "" : " ") + value;
  return text;
}

// Each size of a colour is an entry of its own. Entries with the same name get the same picture. An empty
// list may stand in front of the right one.
std::vector<RemotePicture> sku_pictures(Item& item) {
  std::vector<RemotePicture> colours;
  std::map<Text, Text> known;
  for (const Text& sku : json_items("[{" + piece(item_data(item.page), "\"skus\":[{", ""))) {
    const Text values = joined(json_values(sku, "spec_value"));
    const Text name = values.empty() ? "默认" : values;
    colours.push_back({known.emplace(name, json_value(sku, "thumbUrl")).first->second, name});
  }
  return colours;
}

Text description(Item& item) {
  auto list = page_gallery(item, "detailGallery");
  for (const Text& older : {item.value("gallery"), item_data(item.page)})
    if (list.empty()) {
      list = entries_of(older, "2");
      std::ranges::reverse(list);
    }
  if (list.empty()) return {};
  const Text text = json_value(item.page, "goods_desc");
  return "<p>" + (text.empty() ? json_value(item.page, "goodsDesc") : text) + "</p>" + picture_lines(list);
}

Text time_in(View text) {
  const double stamp = number(text);
  return stamp > 0 ? unix_time_to_local_text(static_cast<std::int64_t>(stamp)) : Text{};
}

Review read_review(View record) {
  const std::vector<JsonMember> members = json_members(record);
  const auto own = [&](View key) { return json_member(record, key); };
  const auto later = std::ranges::find_if(members, [](const JsonMember& member) {
    return !json_value(member.value, "comment").empty() && !json_value(member.value, "time").empty();
  });
  const Text later_one = later == members.end() ? Text{} : later->value;
  const auto colours = json_values(own("specs"), "spec_value");
  return {.time = time_in(own("time")),
          .content = own("comment"),
          .sku = joined(colours),
          .buyer = own("name"),
          .later_label = time_in(json_value(later_one, "time")),
          .later = json_value(later_one, "comment"),
          .sku_in_names = (colours.empty() ? Text{} : colours[0]) + "_" + own("name"),
          .pictures = json_values(record, "url")};
}

std::vector<Review> review_page(Item& item, int number) {
  const bool all = item.settings().store.comments.所有评论;
  const Address address = "//" + item.host("reviews", "apiv3.yangkeduo.com") + "/reviews/" + item.id +
                          "/list?page=" + std::to_string(number) + "&size=20&picture=" + (all ? "0" : "1");
  std::vector<Review> reviews;
  for (const Text& record : json_items(json_value(item.ask(asked_by_phone(address), {"\"data\":["}), "data")))
    reviews.push_back(read_review(record));
  return reviews;
}

}  // namespace

extern const Site download_pinduoduo_item{
    .key = "pinduoduo",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "goods_id="); },
    .page = {.request =
                 [](Item& item) {
                   return Request{.url = item.link, .headers = {Text(phone_agent)}, .is_page = true};
                 },
             .marks = {"\"goods\":{"},  // The gallery of older items comes from the interface.
             .browser =
                 [](Item&) {
                   return PageRequest{{}, {.hint = "请登录拼多多", .script_value = "rawData"}};
                 },
             .relay = true},
    .read_page = read_page,
    .main_videos = main_videos,
    .main_pictures = main_pictures,
    .sku_pictures = sku_pictures,
    .sku = {.number = SkuRules::Number::by_side},
    .description = description,
    .reviews = {.page = review_page, .later_columns = true, .later_apart = true},
};
