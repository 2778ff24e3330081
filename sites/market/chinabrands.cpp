// Chinabrands: the item page lists the pictures, an interface gives the description.
#include "sites/common/site.h"

namespace {

Text description(Item& item) {
  if (number(item.id) <= 0) return {};
  const Address address =
      "https://" + item.host("description", "www.chinabrands.cn") + "/goods/ajax-goods-description.html";
  return json_value(item.ask({.url = address, .post = true, .body = "goods_id=" + item.id}, {"goods_desc"}),
                    "goods_desc");
}

}  // namespace

extern const Site download_chinabrands_item{
    .key = "chinabrands",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "goods_id="); },
    .read_page =
        [](Item& item) {
          Text title = text_between_markers(item.page, "goods-title-cn\" title=\"\">", "</");
          if (title_to_file_name(title).empty())
            title = text_between_markers(item.page, "<title>", "</title>");
          item.title = replace(before(title, "_货源批发"), "环球华品网 | Chinabrands.cn", "");
        },
    .folder = Folder::title,
    .main_pictures = [](Item& item) { return pictures(item.page, {.each = "data-big-url=\""}); },
    .sku_pictures =
        [](Item& item) {
          auto colours = pictures(text_between_markers(item.page, ">Color:", "</ul>"),
                                  {.each = "data-original=\"",
                                   .name = {.begin = "title=\"", .where = PictureCuts::Name::Where::beside}});
          for (RemotePicture& colour : colours) colour.name = json_unescape(colour.name);
          return colours;
        },
    .sku = {.always_jpg = true},
    .description = description,
};
