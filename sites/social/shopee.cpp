// Shopee: an interface on the link's own host tells all about an item; pictures lie on another one.
#include "sites/common/site.h"

namespace {

// …/name-i.SHOP.ITEM or …/product/SHOP/ITEM
void read_link(Item& item) {
  const Text link = item.link.substr(0, item.link.find_first_of("?#"));
  const Text product = replace(piece(link, "/product/", ""), "/", ".");
  const std::vector<Text> ids = split(product.empty() ? last_part(link) : View(product), ".");
  if (ids.size() < 2 || number(ids.back()) <= 0) return;
  item.id = ids.back();
  item.value("shop") = ids[ids.size() - 2];
}

Request item_request(Item& item) {
  const Text shop = item.value("shop");
  if (number(shop) <= 0) return {};
  return {.url = "https://" + item.host("interface") + "/api/v1/item_detail/?item_id=" + item.id +
                 "&shop_id=" + shop};
}

// Of the item itself: its colours have names and pictures, too.
Text told(const Item& item, View key) {
  const Text own = json_value(item.page, "item");
  return json_member(own.starts_with("{") ? own : item.page, key);
}

std::vector<RemotePicture> main_pictures(Item& item) {
  const Text host = host_of(item.link);
  const Text server = contains(host, "shopee.")     ? "cf." + host
                      : contains(host, "xiapibuy.") ? item.host("pictures", "s-cf-tw.shopeesz.com")
                                                    : "s-cf-" + host;
  std::vector<RemotePicture> list;
  for (const Text& id : split(rewritten(told(item, "images"), {{"["}, {"]"}, {"\""}}), ","))
    if (trim(id).size() > 30) list.push_back({"https://" + server + "/file/" + trim(id)});
  return list;
}

}  // namespace

extern const Site download_shopee_item{
    .key = "shopee",
    .prepare = read_link,
    .page = {.request = item_request, .marker = "itemid"},
    .read_page =
        [](Item& item) {
          item.title = told(item, "name");
          item.article_number = item.item_code = item.id;
        },
    .beside_others = true,
    .mark_title = MarkTitle::own_or_id,
    .main_pictures = main_pictures,
    .description =
        [](Item& item) {
          return rewritten(told(item, "description"), {{"\r\n", "<br>"}, {"\n", "<br>"}});
        },
};
