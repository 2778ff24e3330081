// DHgate: an interface sends the description, and a video is found by way of its player.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

constexpr char interface_mark[] = "getProductImages.do?";

std::vector<Video> main_videos(Item& item) {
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

std::vector<RemotePicture> sku_pictures(Item& item) {
  std::vector<RemotePicture> colours;
  for (const Text& colour : entries(item.page, "<span><img src=\"", "</li>"))
    colours.push_back({replace(before(before(colour, "\""), ")"), "100x100", "0x0"),
                       text_between_markers(colour, "title=\"", "\"")});
  return colours;
}

}  // namespace

extern const Site download_dhgate_item{
    .key = "dhgate",
    .page = {.marker = interface_mark},
    .read_page =
        [](Item& item) {
          if (!contains(item.page, interface_mark)) item.give_up();
          item.id = text_between_markers(item.page, "_itemcode=\"", "\"");
          if (item.id.empty()) item.id = before(last_part(item.link), ".html");
          item.title = rewritten(piece(item.page, "<title>", "</title>"),
                                 {{" | Dhgate.Com", "", Case::any}, {"Best  ", "", Case::any}});
        },
    .folder_name = [](Item& item) { return "敦煌网_" + item.id + "_Kolvane"; },
    .shortcut_name = [](Item& item) { return "敦煌网ID：" + item.id; },
    .main_videos = main_videos,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "<ul id=\"simgList", "</ul>"), {.each = "b-init=\""});
        },
    .sku_pictures = sku_pictures,
    .description =
        [](Item& item) {
          const Text query = piece(item.page, interface_mark, "\"");
          return item.ask("//" + item.host("description") + "/product/specificationInfo.do?" + query,
                          {any_html});
        },
    .records = Records::item,
};
