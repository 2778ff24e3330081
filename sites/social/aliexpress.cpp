// AliExpress: the page carries all in its scripts. Without a login the site hides it from plain requests.
#include "sites/common/site.h"

namespace {

PageRequest page_after_login(Item& item) {
  const Text login = "https://" + item.host("login", "login.aliexpress.com");
  const auto is_item = [](View page) { return contains(page, "ogTitle"); };
  return {login + "/?from=sm&return_url=" + url_encode(item.link),
          {.ready = is_item,
           .needs_user = std::not_fn(is_item),
           .hint = "请登录验证",
           .login = {.shop = "速卖通", .origin = login, .field = "fm-login-id"}}};
}

std::vector<Video> main_videos(Item& item) {
  const Text id = json_value(item.page, "videoId");
  if (number(id) == 0) return {};
  return {{alibaba_video(item, "videos", id), item.title}};
}

std::vector<RemotePicture> main_pictures(Item& item) {
  std::vector<RemotePicture> found;
  for (Text& url : json_items(json_value(item.page, "imagePathList"))) found.push_back({std::move(url)});
  return found;
}

// Sizes and countries of dispatch are listed like colours, but have no pictures.
std::vector<RemotePicture> sku_pictures(Item& item) {
  constexpr View picture = "skuPropertyImagePath\":\"";
  const std::size_t colours = find(item.page, "Cor\",\"skuPropertyValues\":[");
  Text block =
      colours == View::npos ? Text{} : json_value(View(item.page).substr(colours), "skuPropertyValues");
  if (!contains(block, picture)) block = item.page;
  return pictures(block, {.each = Text(picture),
                          .rewrites = {{"_640x640.jpg"}},
                          .name = {.begin = "skuPropertyValueTips\":\""}});
}

Text description(Item& item) {
  const Text address = json_value(item.page, "descriptionUrl");
  if (address.empty()) return {};
  const Text html = item.ask(address, {"adminAccountId", any_html});
  const Text script = "<script>window.adminAccountId=", end = "</script>";
  return replace(html, script + text_between_markers(html, script, end) + end, "");
}

}  // namespace

// …/item/ID.html, …/SHOP_ID.html
Text aliexpress_id(View link) {
  View id = link.substr(0, link.find('?'));
  while (id.ends_with('/')) id.remove_suffix(1);
  id = id.substr(id.rfind('/') + 1);
  id = id.substr(0, id.find('.'));
  return Text(id.substr(id.rfind('_') + 1));
}

extern const Site download_aliexpress_item{
    .key = "aliexpress",
    .prepare = [](Item& item) { item.id = item.article_number = aliexpress_id(item.link); },
    .page = {.marker = "ogTitle", .browser = page_after_login},
    .read_page =
        [](Item& item) {
          item.title = before(
              replace(piece(item.page, "<title>", "</"), " on Aliexpress.com | Alibaba Group", "", Case::any),
              " on Aliexpress");
          item.item_code = "无编码";
        },
    .folder = Folder::template_or_title,
    .main_videos = main_videos,
    .main_pictures = main_pictures,
    .sku_pictures = sku_pictures,
    .sku = {.limit_width = false},
    .description = description,
};
