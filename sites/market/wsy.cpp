// wsy: a clothing market. The description lies in a text area, where "<" and ">" are written as entities.
#include "sites/common/site.h"

namespace {

std::vector<Video> main_videos(Item& item) {
  Text video = text_between_markers(item.page, "data-url=\"", "\"");
  const Text last = find_text_from_end(item.page, ".mp4", "\"");
  if (video.empty() && !last.empty()) video = last + ".mp4";
  return {{replace(video, "\\/", "/"), item.title}};
}

}  // namespace

extern const Site download_wsy_item{
    .key = "wsy",
    .page = {.request =
                 [](Item& item) {
                   return Request{.url = replace(item.link, "http:", "https:"), .is_page = true};
                 }},
    .read_page = [](Item& item) { item.title = replace(piece(item.page, "<title>", "</"), "-网商园", ""); },
    .folder = Folder::title,
    .main_videos = main_videos,
    .main_pictures =
        [](Item& item) { return pictures(piece(item.page, "J_UlThumb", "</ol>"), {.each = "href=\""}); },
    .main = {.limit_width = false},
    .sku_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "mr_color", "</dd>"),
                          {.each = "data-img=\"", .rewrites = {{"_30x30.jpg"}}, .name = {"title=\""}});
        },
    .sku = {.limit_width = false},
    .description = [](Item& item) { return piece(item.page, "J_dataloads\">", "</textarea>"); },
    .description_rules = {.rewrites = {{"&quot;", "\""}, {"&lt;", "<"}, {"&gt;", ">"}, {"&amp;", "&"}}},
};
