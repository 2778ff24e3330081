// The front pages of shops on Taobao, Tmall, 1688 and AliExpress, for their posters.
#include <algorithm>
#include <set>

#include "sites/sites.h"
#include "sites/taobao/csv_export.h"
#include "sites/taobao/other_pictures.h"
#include "sites/taobao/page_cuts.h"
#include "toolkit/escapes.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

constexpr View sites[] = {"taobao.com", "tmall.com", "tmall.hk", "jiyoujia.com", "1688.com"};
// In front of these: the sites' own hosts. In place of a closed shop they show pictures of others.
constexpr View own_names[] = {"www", "world", "guang", "market", "item", "detail", "list",
                              "s",   "m",     "h5",    "login",  "ju",   "chaoshi"};
constexpr View front_pages[] = {"", "/view_shop.htm", "/shop/view_shop.htm", "/page"};

bool is_of_site(View picture) {
  return contains_any(picture, {"-tps-", "/tfs/", "/tps/"}) || is_placeholder(picture);
}

// What the page itself shows, without buttons and marks of the site.
std::set<Text> shown_on(View page) {
  std::set<Text> pictures;
  for (const ShownPicture& shown : shown_pictures(remove_scripts(page)))
    if (!is_of_site(shown.address)) pictures.emplace(without_scheme(full_size(before(shown.address, "?"))));
  return pictures;
}

// Whether the page shows an area without any words, pictures or links.
bool is_empty_area(View page, View widget) {
  for (const Text& tag : entries(page, "<div", ">"))
    if (contains(tag, "自定义内容区") && contains(tag, "data-widgetid=\"" + Text(widget) + "\"")) {
      const Text inside = inside_div(page, tag + ">");
      return !contains(inside, "//") && strip_html_to_text(inside).empty();
    }
  return false;
}

std::vector<RemotePicture> posters(Item& item) {
  const std::set<Text> shown = shown_on(item.page);
  std::vector<RemotePicture> found = other_pictures(item);
  // Sites refuse programs what the browser has shown. So only an area that it shows empty is missed.
  for (const Text& address : shop_areas(item.page, item.link))
    if (is_empty_area(item.page, value_in(address, "ids")) &&
        shop_area(item, address, Lacking::holds).empty())
      item.remark("店铺首页有一块空白的内容没有取到。");
  std::erase_if(found, [&](const RemotePicture& picture) {
    const bool is_of_page = picture.name == "S";  // Its scripts may name more than they show.
    return is_of_site(picture.url) || (is_of_page && !shown.contains(Text(without_scheme(picture.url))));
  });
  return found;
}

// Logins show pictures of the shop, too. Until slow scripts have their site's answer, they show its logo
// alone.
bool is_there(const Item& item) {
  return !has_password_field(item.page) && !may_want_user(item.page) && shown_on(item.page).size() > 1;
}

void read_page(Item& item) {
  if (shop_front(item.page_address).empty()) return item.give_up();
  const Text title = item_title(item.page), last(from_last(title, " - "));
  // "Lamps Official Store - Amazing products on AliExpress"
  item.title = contains(last, "AliExpress") ? before(title, last) : title;
}

}  // namespace

Text shop_front(View link) {
  const Text host = host_of(link), site = site_of(host);
  Text front = before(before(link, "#"), "?"), page = piece(front, host, "");
  for (const View end : {"/", "/index.htm", "/index.html"})
    if (page.ends_with(end)) page.resize(page.size() - end.size());
  const auto is_in = [](const auto& list, View text) {
    return std::ranges::find(list, text) != std::end(list);
  };
  const bool is_store = site.starts_with("aliexpress.") && page.starts_with("/store/") &&
                        page.find_last_not_of(decimal_digits) == page.rfind('/');
  const bool is_shop =
      host != site && is_in(sites, site) && !is_in(own_names, before(host, ".")) && is_in(front_pages, page);
  if (!is_store && !is_shop) return {};
  // All addresses of the page are as good as the shop's own host, unless only the query names the shop.
  const bool is_shared = host.starts_with("store.") || contains(host, ".m.") || contains(link, "appUid=");
  for (const View name : {"user_number_id", "user_id", "shop_id", "appUid", "memberId"})
    if (const Text shop = value_in(link, name); is_shared && !shop.empty())
      return front + "?" + Text(name) + "=" + shop;
  return before(front, host) + host + (is_store ? page : "");
}

extern const Site download_shop_front{
    .key = "taobao",
    .if_unticked = "这是店铺首页，不是商品。勾选“下载其他图”就能下载它的海报图，链接已保留！",
    .page = {
        .request =
            [](Item& item) { return Request{.url = item.link, .is_page = true, .only_in_browser = true}; },
        .is_there = is_there,
        .if_missing = "店铺首页没有打开，店铺可能已关闭，链接已保留！",
        .browser =
            [](Item&) {
              constexpr std::chrono::seconds slow_scripts{4};  // So late some begin to fill the page.
              return PageRequest{.profile = {.scrolls = true, .settle = slow_scripts}};
            }},
    .read_page = read_page,
    .folder = Folder::title_in_names,
    .names = Names::taobao,
    .other_pictures = posters,
};
