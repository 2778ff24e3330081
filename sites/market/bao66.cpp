// bao66: a market for bags, where the article number is the title. An interface gives the video.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

std::vector<Video> main_videos(Item& item) {
  const Text media = json_value(item.page, "mediaId");
  if (media.empty()) return {};
  const Address address = "//" + item.host("video", "www.bao66.cn") +
                          "/ajax/product/video_play_info?mediaId=" + media +
                          "&path=" + url_encode(json_value(item.page, "path")) +
                          "&cover=" + json_value(item.page, "cover") + "&pid=" + item.id;
  return {{json_value(item.ask(address, {"path_url"}), "path_url"), item.id}};
}

// A notice of the shop stands in front of the description, as a quotation. It is left out.
Text description(Item& item) {
  const Text html = json_unescape(inside_div(item.page, "商品详情图</div></div>"));
  const Text notice = text_between_markers(html, "<blockquote", "</blockquote>");
  return replace(html, "<blockquote" + notice + "</blockquote>", "");
}

}  // namespace

extern const Site download_bao66_item{
    .key = "bao66",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, ".cn/p/", ".cn/product/"); },
    .read_page =
        [](Item& item) {
          item.title = text_between_markers(item.page, "<div class=\"huohao\">", "</");
          if (title_to_file_name(item.title).empty())
            item.title = before(piece(item.page, "<title>", "</"), "-包牛牛");
        },
    .folder = Folder::title,
    .placeholders = {"scrollLoading_750.gif"},
    .main_videos = main_videos,
    .main_pictures =
        [](Item& item) {
          return pictures(text_between_markers(item.page, "\"thumblist\">", "</ul>"),
                          {.each = "big=\"", .rewrites = {{"\\"}}});
        },
    .description = description,
    .description_rules = {.late_attribute = "data-url"},
};
