// Shopee: an interface on the link's own host tells everything about an item. Today it answers only the
// browser of a user who is signed in. Pictures lie on another host.
#include "sites/common/site.h"
#include "toolkit/item_links.h"

namespace {

void read_link(Item& item) {
  const std::vector<Text> ids = split(item_number(item.link), "/");  // "SHOP/ITEM"
  if (ids.size() != 2) return item.give_up();
  item.value("shop") = ids[0];
  item.id = ids[1];
}

Request item_request(Item& item) {
  return {.url = "https://" + item.host("interface") + "/api/v1/item_detail/?item_id=" + item.id +
                 "&shop_id=" + item.value("shop")};
}

PageRequest item_for_member(Item& item) {
  const auto tells_item = [](View answer) { return contains(answer, "\"item\":"); };
  return {
      "https://" + item.host("interface") + "/api/v4/pdp/get_pc?shop_id=" + item.value("shop") +
          "&item_id=" + item.id,
      {.ready = tells_item, .needs_user = std::not_fn(tells_item), .settle = std::chrono::milliseconds(0)}};
}

PageRequest login(Item& item) {
  const auto shows_goods = [](View page) { return contains(page, ".susercontent.com/file/"); };
  return {item.link, {.ready = shows_goods, .hint = "请登录虾皮，登录后可以关闭本窗口"}};
}

// A value of the item itself. Its colours have names and pictures, too.
Text told(const Item& item, View key) {
  const Text own = json_value(item.page, "item");
  return json_member(own.starts_with("{") ? own : item.page, key);
}

std::vector<RemotePicture> main_pictures(Item& item) {
  const Text host = host_of(item.link);
  const bool is_newer = !told(item, "title").empty();
  const Text usual = is_newer ? "down-" + host.substr(host.rfind('.') + 1) + ".img.susercontent.com"
                     : contains(host, "shopee.")   ? "cf." + host
                     : contains(host, "xiapibuy.") ? "s-cf-tw.shopeesz.com"
                                                   : "s-cf-" + host;
  const Text server = item.host("pictures", usual);
  std::vector<RemotePicture> list;
  for (const Text& id : split(rewritten(told(item, "images"), {{"["}, {"]"}, {"\""}, {"_tn"}}), ","))
    if (is_newer || trim(id).size() > 30)
      list.push_back({"https://" + server + "/file/" + before(trim(id), "@")});
  return list;
}

}  // namespace

extern const Site download_shopee_item{
    .key = "shopee",
    .prepare = read_link,
    .page = {.request = item_request, .browser = item_for_member, .login = login},
    .read_page =
        [](Item& item) {
          // Browsers show JSON as a page, where some signs are entities.
          if (contains(item.page, "<pre")) item.page = decode_entities(item.page);
          item.title = told(item, "name");
          if (item.title.empty()) item.title = told(item, "title");
          item.article_number = item.item_code = item.id;
        },
    .beside_others = true,
    .main_pictures = main_pictures,
    .description =
        [](Item& item) {
          return rewritten(told(item, "description"), {{"\r\n", "<br>"}, {"\n", "<br>"}});
        },
};
