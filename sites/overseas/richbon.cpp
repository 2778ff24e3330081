// Richbon: an item has no title, so its number names everything.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

std::vector<RemotePicture> main_pictures(Item& item) {
  const Text list = piece(item.page, "\"detail_image", "</table>");
  const Text small = piece(list, "multi_image_thumb_list", "</table>");
  return pictures(small.empty() ? list : small, {.each = "src=\""});
}

Text description(Item& item) {
  const Text html = piece(item.page, "<TD align=center><BR><BR><BR><BR>", "<BR><BR><BR><BR></TD>");
  return "\r\n<br><br><!--Kolvane Tarnell软件-->\r\n" + (html.empty() ? item.page : html);
}

}  // namespace

extern const Site download_richbon_item{
    .key = "richbon",
    .prepare =
        [](Item& item) {
          item.id = id_in_link(item.link, "branduid=");
          if (item.id.empty()) item.give_up();
        },
    .read_page = [](Item& item) { item.title = item.id; },
    .folder_name = [](Item& item) { return "richbon" + item.id + "_Kolvane"; },
    .main_pictures = main_pictures,
    .description = description,
    .other_pictures = [](Item& item) { return pictures_anywhere(replace(item.page, ".jpg ", ".jpg\"")); },
    .records = Records::item,
};
