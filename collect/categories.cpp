/*
 * Reads the names and addresses of a shop's categories. The shop's address decides which reader
 * runs, and 1688 is the fallback. Each reader gets its pages through one Crawl, cuts out the part
 * with the menu and hands the links to `add`, which drops those without an address or a title.
 * Readers may return early with nothing; the reason is then filled in at the end, unless the
 * reader has already given one.
 */
#include "collect/categories.h"

#include "collect/jd.h"
#include "collect/routes.h"
#include "collect/taobao.h"
#include "toolkit/escapes.h"
#include "visit/alibaba.h"
#include "visit/helpful_user.h"

namespace {

void add(Categories& found, const Crawl& crawl, const Anchor& link) {
  // Relative links are completed with `page_address`, so the links must come from the page read
  // last or from the same host.
  const Text address = http_form(complete_address(crawl.page_address, link.href));
  // The link's text wins over its title, and arrows are removed. Trimming comes before the cut at
  // the line break, or a text that starts with a break would end up empty: "\nLamps\n(12)" gives
  // "Lamps".
  const Text title = trim(replace(replace(link.text.empty() ? link.title : link.text, "&gt;", ""), ">", ""));
  if (!address.empty() && !title.empty()) found.rows.push_back({address, before(title, "\n")});
}

void add_all(Categories& found, const Crawl& crawl, View html) {
  for (const Anchor& link : anchors(html)) add(found, crawl, link);
}

// How a page of Taobao, Tmall or Jiyoujia shows the categories. Links that sort the items stand in front.
struct Layout {
  // The menu lies between `begin` and `end`. What stands before `orders`, the last link that
  // sorts, is cut off.
  View begin, end, orders;
  // Only links inside h4 headings are categories.
  bool in_headings;
};
constexpr Layout layouts[] = {{"查看所有宝贝>></a>", "<div id=\"bd\">", "按收藏</a></p>", false},
                              {">所有宝贝</a>", "<ul class=\"menu-list\">", "按价格</a>", true},
                              {">查看所有宝贝</a>", "</div>", "按价格</a>", true}};

// The first layout that fits wins. The marks contain a plain ">", so "&gt;" must have been
// replaced in the page before.
const Layout* layout_of(View page) {
  for (const Layout& layout : layouts)
    if (contains(page, layout.begin)) return &layout;
  return nullptr;
}

Text text_of_picture(View heading) {
  return attribute(piece(heading, "<img", ">"), "alt");
}

void read_taobao_family_categories(Crawl& crawl, Categories& found) {
  // A newer shop's page counts as ready without any known layout, or the wait for a menu would be
  // in vain.
  static const auto is_there = [](View page) {
    return layout_of(replace(page, "&gt;", ">")) || is_newer_taobao_shop(page);
  };
  static const PageProfile in_browser{.ready = is_there,
                                      .hint = "请登录淘宝后再操作！随便登录淘宝买家号或卖家号都可以。"};
  // An address that names the shop in its query leads to the shop's own host.
  const Text& typed = crawl.wish.address;
  if (contains(typed, "?") && taobao_page_at(crawl, typed).empty()) return;
  const Text address = crawl.shop() + "/category.htm?scene=taobao_shop";
  const Text page = replace(crawl.shown_page(address, in_browser), "&gt;", ">");
  // No return here: the shop's name is still read from the title below.
  if (is_newer_taobao_shop(page)) found.problem = only_whole_shops;
  const Text title = piece(page, "<title>", "</title>");
  // Takes the part between the first two hyphens: "Home-Lamps-Taobao" gives "Lamps". The added
  // hyphen closes the name in a title with only one, such as "Home-Lamps".
  found.shop = contains(title, "-") ? piece(title + "-", "-", "-") : title;
  const Layout* layout = layout_of(page);
  if (!layout) return;
  const Text section = between(between(page, layout->begin, layout->end), layout->orders, "");
  if (!layout->in_headings) return add_all(found, crawl, section);
  for (const Text& heading : entries(section, "<h4", "</h4>"))
    for (Anchor& link : anchors(heading)) {
      // Some headings show their name as a picture, whose alternative text then serves as the
      // title.
      if (link.text.empty()) link.text = text_of_picture(heading);
      add(found, crawl, link);
    }
}

// The mall's host. JD shops that have an address of their own have their search there, too.
View jd_mall(const Crawl& crawl) {
  return contains(crawl.wish.address, ".jd.hk") ? "mall.jd.hk" : "mall.jd.com";
}

// Adds the categories in a shop's modules. A module may hold other links, too.
void read_jd_modules(Crawl& crawl, Categories& found, View shop, View search) {
  const Text mall = "http://" + crawl.host("jd.mall_modules", jd_mall(crawl)) + "/view/getModuleHtml.html?";
  // Each part describes one module, from which `jd_module_query` makes a request.
  for (const Text& part : split(piece(search, "=\"left", ""), "</em></div>")) {
    const Text query = jd_module_query(part, shop, {});
    // After a stop the remaining parts are passed over without another request.
    if (query.empty() || crawl.stop_asked()) continue;
    const Text answer = json_unescape(crawl.ask({.url = mall + query, .cookies = jd_visitor(crawl)}, {"<"}));
    if (!contains(answer, "<a cid=") && !contains(answer, "<a title=\"全部分类\"")) continue;
    // The title goes in with an empty text, so `add` falls back to it. The link for all categories
    // is no category itself.
    for (const Anchor& link : anchors(answer))
      if (!link.title.empty() && link.title != "全部分类") add(found, crawl, {link.href, link.title, ""});
    // The first module that yields categories is enough, which saves the requests for the others.
    if (!found.rows.empty()) return;
  }
}

// Goes from cheap to costly: first the menu in the page itself, then the one in the shop's search
// page, and at last the modules, one request each.
void read_jd_categories(Crawl& crawl, Categories& found) {
  Text page = crawl.ask({.url = crawl.wish.address, .cookies = jd_visitor(crawl), .is_page = true}, {"ppId"});
  found.shop = piece(page, "欢迎您再次光顾", "\"");
  // Gives two wordings of the same heading one form, so that a single cut below serves both.
  page = replace(page, ">查看所有分类<", ">本店所有分类<");
  if (contains(page, ">全部分类<span"))
    return add_all(found, crawl, between(page, ">全部分类<span", "<script"));
  if (contains(page, ">本店所有分类<"))
    return add_all(found, crawl, between(page, ">本店所有分类<", "</ul>"));
  const Text app = jd_app_id(page);
  if (app.empty()) return;
  const Text mall = "http://" + crawl.host("jd.mall", jd_mall(crawl));
  const Text search = crawl.ask(
      {.url = mall + "/view_search-" + app + "-0-5-1-24-1.html", .cookies = jd_visitor(crawl)}, {"</"});
  if (contains(search, "所有商品</a></div>"))
    return add_all(found, crawl, between(search, "所有商品</a></div>", "<!--ends-->"));
  read_jd_modules(crawl, found, page, search);
}

void read_aliexpress_categories(Crawl& crawl, Categories& found) {
  const Text store(last_part(shop_at(crawl.wish.address).address));
  found.shop = "速卖通" + store;
  Text groups = "https://" + crawl.host("aliexpress.groups", "www.aliexpress.com") +
                "/store/productGroupsAjax.htm?storeId=" + store;
  // Only a store number fits into the address above. For a shop with a name instead, its own page
  // has to supply the address of the groups.
  if (store.empty() || store.find_first_not_of(decimal_digits) != Text::npos)
    groups = piece(crawl.ask({.url = crawl.wish.address, .is_page = true}, {"productsAjax"}),
                   "productsAjax: '", "'");
  if (groups.empty()) return;
  // The scripts of error pages have these marks, too, but behind a tag.
  const auto is_list = [](View text) {
    // The text before the first brace must have no tag: {"name":"Lamps"} passes, while <script>{}
    // does not.
    return contains_any(text, {"\"name\":", "{}"}) && !contains(before(text, "{"), "<");
  };
  const Reading reading = crawl.read({.url = groups}, is_list, alibaba_gate());
  const Text& answer = reading.text;
  crawl.note(reading.answer);
  // An empty object is a valid answer from a store without categories, and gets its own message
  // instead of a general failure.
  if (!contains(answer, "\"name\":") && contains(answer, "{}")) found.problem = "该店无分类！";
  for (const Text& group : entries(answer, "\"name\":", "")) {
    // Each piece starts behind "name":, so the key is put back to make it readable as JSON:
    // "Lamps","url":… becomes {"name":"Lamps","url":….
    const Text name = json_value("{\"name\":" + group, "name"), address = json_value(group, "url");
    if (contains(address, "/store/group/")) add(found, crawl, {address, "", name});
  }
}

void read_1688_categories(Crawl& crawl, Categories& found) {
  // Ends before any request is made.
  if (contains(crawl.wish.address, phone_shop_on_1688)) {
    found.problem = "这个手机版地址读不到分类，请用整店宝贝下载！";
    return;
  }
  const Text& page = shop_page_on_1688(crawl);
  const Text member = member_on_1688(page);
  found.shop = piece(page, "_compname\">", "</");
  if (is_newer_shop_on_1688(page)) found.problem = only_whole_shops;
  const Text menu = crawl.ask({.url = crawl.shop() + "/event/app/topNav/view.htm?uid=" + member +
                                      "&domainId=" + member + "&topNavIndex=3"},
                              {"offerlist"});
  // "offerlist_" with the underscore marks a single category; the plain "offerlist" is the whole
  // shop and is left out.
  for (const Anchor& link : anchors(json_unescape(menu)))
    if (contains(link.href, "offerlist_"))
      add(found, crawl, {link.href, "", replace(link.title.empty() ? link.text : link.title, " ", "")});
}

}  // namespace

Categories read_categories(const CrawlRun& run, const Text& shop) {
  // Crawl keeps a reference to this set, so it must be declared first and live longer. It stays
  // empty, as categories aren't checked against earlier searches.
  std::unordered_set<Text> nothing_taken;
  HelpfulUser user(run.pages);
  Crawl crawl({run.host, run.http, user, run.stop}, {.address = shop}, nothing_taken);
  Categories found;
  // The readers share one signature, so the choice yields a plain function pointer.
  const auto read = contains_any(shop, {".tmall.", ".taobao.", ".jiyoujia."}) ? read_taobao_family_categories
                    : contains(shop, ".jd.")                                  ? read_jd_categories
                    : contains(shop, "aliexpress.")                           ? read_aliexpress_categories
                                                                              : read_1688_categories;
  read(crawl, found);
  found.shop = title_to_file_name(found.shop);
  // A reason given by the reader is more exact, so the general one is used only without it.
  if (found.rows.empty() && found.problem.empty())
    found.problem = crawl.why_nothing("没有读到分类，请检查网址或稍候重试！");
  return found;
}
