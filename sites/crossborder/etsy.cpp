// Etsy: only the pictures of a listing are worth saving.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

// A film may stand among the pictures, so only tags of pictures count.
std::vector<RemotePicture> main_pictures(Item& item) {
  Text panes = piece(item.page, "carousel-pane-list\"", "</ul>");
  if (panes.empty())
    for (const Text& pane : entries(item.page, "data-carousel-pane", "</li>")) panes += pane;
  std::vector<RemotePicture> found;
  for (const RemotePicture& picture : tagged_pictures(panes)) {
    const Text size = "il_" + piece(picture.url, "il_", ".") + ".";  // as in il_75x75.1.jpg
    found.push_back({replace(before(picture.url, "?"), size, "il_fullxfull.")});
  }
  return found;
}

}  // namespace

extern const Site download_etsy_listing{
    .key = "etsy",
    .prepare =
        [](Item& item) {
          item.id = id_in_link(item.link, "/listing/");
          item.article_number = item.item_code = na(item.id, item.id.size());
        },
    .read_page =
        [](Item& item) {
          item.title = text_between_markers(item.page, "data-subject=\"", "\"");
          if (item.title.empty()) item.title = before(piece(item.page, "<title>", "</"), " | ");
          item.title = rewritten(item.title, {{"/", "／"}, {"Etsy", "", Case::any}});
        },
    .main_pictures = main_pictures,
};
