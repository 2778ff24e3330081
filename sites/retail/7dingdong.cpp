// 7dingdong: the description names its pictures without their server.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

Text description(Item& item) {
  auto found = pictures(json_unescape(inside_div(item.page, "con0\">")), {.each = " src=\""});
  for (RemotePicture& picture : found)
    if (picture.url.starts_with('/') && !picture.url.starts_with("//"))
      picture.url = "//" + item.host("pictures", "7dd-statics.7dingdong.com") + picture.url;
  return picture_lines(found);
}

}  // namespace

extern const Site download_7dingdong_item{
    .key = "7dingdong",
    .prepare =
        [](Item& item) {
          item.id = id_in_link(item.link, "gid=");
          item.article_number = item.item_code = na(item.id);
        },
    .read_page =
        [](Item& item) {
          item.title =
              replace(piece(item.page, "class=\"title\" style=\"width: 670px;\">", "</h2>"), "/", "／");
        },
    .main_pictures =
        [](Item& item) {
          return pictures(json_unescape(piece(item.page, "imageMenu\">", "</ul>")),
                          {.each = " src=\"", .rewrites = {{"small_", "", Case::any}}, .cut_at = {"@"}});
        },
    .description = description,
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines},
};
