// AliExpress: older pages hold the whole item in their scripts, newer ones only its main pictures. The site
// may want a login or a check before it shows the page.
#include "sites/taobao/aliexpress.h"

#include "sites/taobao/description_sources.h"
#include "visit/alibaba.h"

namespace {

constexpr char main_list[] = "imagePathList";

// It leads back to the item.
PageRequest login(Item& item) {
  const Text site = "https://" + item.host("login", "login.aliexpress.com");
  return {site + "/?from=sm&return_url=" + url_encode(item.link),
          {.ready = [](View page) { return contains(page, main_list); },
           .hint = "请登录验证",
           .login = {.shop = "速卖通", .origin = site, .field = "fm-login-id"}}};
}

// The site leads to its login itself.
PageRequest page_with_login(Item& item) {
  return {{}, {.login = login(item).profile.login}};
}

std::vector<Video> main_videos(Item& item) {
  const Text id = json_value(item.page, "videoId");
  return {{number(id) > 0 ? alibaba_video(item, "videos", id) : aliexpress_film(item), item.title}};
}

std::vector<RemotePicture> main_pictures(Item& item) {
  return pictures_at(json_items(json_value(item.page, main_list)));
}

// Sizes and countries of dispatch are listed like colours, but have no pictures.
std::vector<RemotePicture> sku_pictures(Item& item) {
  constexpr View picture = "skuPropertyImagePath\":\"";
  const std::size_t colours = find(item.page, "Cor\",\"skuPropertyValues\":[");
  Text block =
      colours == View::npos ? Text{} : json_value(View(item.page).substr(colours), "skuPropertyValues");
  if (!contains(block, picture)) block = item.page;
  auto found = pictures(block, {.each = Text(picture),
                                .rewrites = {{"_640x640.jpg"}},
                                .name = {.begin = "skuPropertyValueTips\":\""}});
  if (!found.empty()) return found;
  for (const Text& values : json_values(aliexpress_details(item), "skuPropertyValues"))
    for (const Text& value : json_items(values))
      found.push_back({full_size(json_value(value, "skuPropertyImagePath")),
                       json_value(value, "propertyValueDisplayName")});
  return found;
}

Text description(Item& item) {
  Text address = json_value(item.page, "descriptionUrl");
  if (address.empty()) address = json_value(aliexpress_details(item), "pcDescUrl");
  if (address.empty()) return {};
  const Text html = item.ask({.url = address}, {"adminAccountId", any_html}, Lacking::holds, alibaba_gate());
  const Text script = "<script>window.adminAccountId=", end = "</script>";
  return replace(html, script + text_between_markers(html, script, end) + end, "");
}

}  // namespace

Text aliexpress_details(Item& item) {
  if (!contains(item.page, "DCData")) return {};
  const Text values = R"({"productId":")" + item.id +
                      R"(","_lang":"en_US","_currency":"USD","country":"US","province":"","city":"",)"
                      R"("channel":"","pdp_ext_f":"","pdpNPI":"","sourceType":"","clientType":"pc",)"
                      R"("ext":"{\"site\":\"usa\"}"})";
  const Text& answer = item.ask(alibaba_question(item.host("aliexpress_details", "acs.aliexpress.com"),
                                                 "mtop.aliexpress.pdp.pc.query", "1.0", values),
                                {"\"SKU\"", "\"DESC\""}, Lacking::holds, alibaba_gate(login(item)));
  if (answer.empty()) item.remark("没有取到颜色和描述，可能要先登录或完成验证。");
  return answer;
}

Text aliexpress_film(Item& item) {
  return json_value(json_value(aliexpress_details(item), "productVideo"), "webUrl");
}

// Links look like …/item/ID.html or …/SHOP_ID.html.
Text aliexpress_id(View link) {
  View id = link.substr(0, link.find_first_of("?#"));
  while (id.ends_with('/')) id.remove_suffix(1);
  id = id.substr(id.rfind('/') + 1);
  id = id.substr(0, id.find('.'));
  return Text(id.substr(id.rfind('_') + 1));
}

extern const Site download_aliexpress_item{
    .key = "aliexpress",
    .prepare = [](Item& item) { item.id = item.article_number = aliexpress_id(item.link); },
    .page = {.browser = page_with_login},
    .read_page =
        [](Item& item) {
          const Text title =
              replace(piece(item.page, "<title>", "</"), " on Aliexpress.com | Alibaba Group", "", Case::any);
          item.title = before(before(title, " on Aliexpress"), " - AliExpress");
          item.item_code = "无编码";
        },
    .folder = Folder::template_or_title,
    .login_hosts = description_hosts,
    .main_videos = main_videos,
    .main_pictures = main_pictures,
    .sku_pictures = sku_pictures,
    .sku = {.limit_width = false},
    .description = description,
};
