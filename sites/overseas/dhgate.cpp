// DHgate: pages hold the item as data for their scripts. For older pages an interface sends the description,
// and the page of the player tells the video's address.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

// The data that the page hands to its scripts, piece by piece: self.__next_f.push([1,"…"])
Text script_data(View page) {
  Text data;
  for (const Text& call : entries(page, "self.__next_f.push(", ""))
    if (const auto values = json_items(call); values.size() > 1) data += values[1];
  return data;
}

Text gallery(View page) {
  return json_value(script_data(page), "prodImg");
}

std::vector<Video> main_videos(Item& item) {
  if (const Text film = json_value(gallery(item.page), "videoUrl"); !film.empty()) return {{film, item.id}};
  const Text player = text_between_markers(item.page, "video-src=\"", "\"");
  if (player.empty()) return {};
  item.counter("正在分析主图视频");
  const Text source =
      text_between_markers(item.ask(player, {"flashVideoInfoUrl"}), "flashVideoInfoUrl = '", "'");
  const Text answer = source.empty() ? Text{} : item.ask(source, {"\"url\"", "ClarityUrl\""});
  for (const View key : {"url", "hdClarityUrl", "standardClarityUrl"})
    if (const Text address = json_value(answer, key); !address.empty()) return {{address, item.id}};
  item.counter("未找到视频");
  return {};
}

Text in_large(const Text& address) {
  return rewritten(address, {{"100x100", "0x0"}, {"200x200", "0x0"}});
}

std::vector<RemotePicture> main_pictures(Item& item) {
  auto found = pictures(piece(item.page, "<ul id=\"simgList", "</ul>"), {.each = "b-init=\""});
  if (found.empty()) found = pictures_at(json_items(json_value(gallery(item.page), "oriImgList")));
  for (RemotePicture& picture : found) picture.url = in_large(picture.url);
  return found;
}

std::vector<RemotePicture> sku_pictures(Item& item) {
  std::vector<RemotePicture> colours;
  for (const Text& colour : entries(item.page, "<span><img src=\"", "</li>"))
    colours.push_back(
        {in_large(before(before(colour, "\""), ")")), text_between_markers(colour, "title=\"", "\"")});
  for (const Text& kind : json_items(json_value(script_data(item.page), "itemAttrList")))
    if (json_value(kind, "attrName") != "Shipping from")  // its pictures are flags
      for (const RemotePicture& colour : choices(kind, "itemAttrvalList", "pic0x0Url", "attrValName"))
        colours.push_back(colour);
  return colours;
}

Text description(Item& item) {
  const Text query = piece(item.page, "getProductImages.do?", "\"");
  if (!query.empty())
    return item.ask("//" + item.host("description") + "/product/specificationInfo.do?" + query, {any_html});
  const Text html = inside_div(item.page, "prodDesc_decHtml");
  return html.substr(html.find('>') + 1);
}

}  // namespace

extern const Site download_dhgate_item{
    .key = "dhgate",
    .read_page =
        [](Item& item) {
          item.id = text_between_markers(item.page, "_itemcode=\"", "\"");
          if (item.id.empty()) item.id = before(last_part(item.link), ".html");
          item.title = rewritten(piece(item.page, "<title>", "</title>"),
                                 {{" | Dhgate.Com", "", Case::any}, {"Best  ", "", Case::any}});
        },
    .folder_name = [](Item& item) { return "敦煌网_" + item.id + "_Kolvane"; },
    .shortcut_name = [](Item& item) { return "敦煌网ID：" + item.id; },
    .main_videos = main_videos,
    .main_pictures = main_pictures,
    .sku_pictures = sku_pictures,
    .description = description,
    .records = Records::item,
};
