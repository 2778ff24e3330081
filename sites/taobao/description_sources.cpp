#include "sites/taobao/description_sources.h"

#include <algorithm>

#include "sites/taobao/aliexpress.h"
#include "sites/taobao/interface.h"
#include "sites/taobao/page_cuts.h"
#include "sites/taobao/scripted_item.h"
#include "toolkit/html.h"
#include "visit/alibaba.h"

namespace {

// Names under which pages give the address of a description. Names in one line stand for the same
// description.
const std::vector<std::vector<Text>> address_names{
    {"descriptionUrl", "pcDescUrl"}, {"descUrl", "tfsUrl", "descUrlSSL"}, {"descUrl\""}, {"data-tfs-url"}};

bool is_address(View value) {
  return value.starts_with("//") || begins_with(value, "http");
}

// Pages of 1688 for phones name a frame around the description. Its address holds that of the description.
Text without_frame(const Text& address) {
  const Text framed = url_decode(piece(replace(address, "?", "&"), "&url=", "&"));
  return is_address(framed) ? framed : address;
}

Text address_in(View page, const std::vector<Text>& names) {
  for (const Text& name : names)
    for (const Text& value : page_values(page, name))
      if (is_address(value)) return without_frame(value);
  return {};
}

// The name of a film: "abc123" for "//…/abc123.swf".
Text film_name(View address) {
  const View name = address.substr(address.rfind('/') + 1);
  return contains(name, ".") && name.size() < address.size() ? before(name, ".") : Text{};
}

// The last script that the page loads by itself.
Text last_script(View page) {
  const Text text = replace(page, "g_config.dynamicScript(", "dynamicScript=");
  const std::vector<Text> scripts = page_values(text, "dynamicScript");
  return scripts.empty() ? Text{} : scripts.back();
}

// The shop's own modules, which stand below the descriptions of its items and may hold their video.
Text shop_modules(Item& item) {
  const Text address = page_value(item.page, "fetchDcUrl");
  return is_address(address) ? json_unescape(item.ask(address, {"<"}, Lacking::is_fine)) : Text{};
}

Text modules_html(const Text& answer) {
  const Text told = piece(answer, "<span>\r\n", "</span>\r\n");
  const Text& html = told.empty() ? answer : told;
  return rewritten(html, {{"<div" + piece(html, "<div", ">") + ">"}, {"</div>"}, {" align=\"absmiddle\""}});
}

// The pictures of a description whose page adds them by scripts. The browser opens this page with the user's
// login.
Text shown_description(Item& item, const Text& named) {
  constexpr View picture = "singleImage";
  const Text address = complete_address(item.page_address, named);
  if (std::ranges::find(description_hosts, host_of(address)) == description_hosts.end()) return {};
  const BrowserPage page =
      item.browser({address, {.ready = [=](View text) { return contains(text, picture); }}});
  Text html;
  for (const Text& tag : entries(page.source, "<img", ">"))
    if (contains(tag, picture)) html += "<img" + tag + ">";
  return html;
}

// The address of the file with the description. Newer pages name another page, whose address tells the file's
// path.
Text file_of_description(Item& item, const Text& address) {
  const Text path = url_decode(piece(replace(address, "?", "&"), "&f=", "&"));
  return "//" + item.host("description_files", "itemcdn.tmall.com") + "/desc/" + replace(path, "desc/", "") +
         "?var=desc";
}

Text newer_description(Item& item, const ScriptedItem& shown) {
  const Text& address = shown.description;
  const Text told =
      address.empty() ? Text{} : item.ask(file_of_description(item, address), {"var desc"}, Lacking::is_fine);
  Text html = description_in(told);
  if (!html.empty()) return html;
  const Text& answer = ask_description(item, "");
  html = description_in_parts(answer);
  const bool is_all = is_answered(answer) && !contains_any(answer, {"//", "\\/\\/"});
  if (!html.empty() || !told.empty() || is_all || shown.restricted) return html;
  if (!address.empty()) html = shown_description(item, address);
  if (html.empty()) item.lacks_for_now("没有取到商品描述。");
  return html;
}

}  // namespace

std::vector<DescriptionSource> description_sources(View page, View file_host) {
  std::vector<DescriptionSource> sources;
  const auto add = [&](const Text& address) {
    const auto is_same = [&](const DescriptionSource& source) { return source.address == address; };
    if (!address.empty() && std::none_of(sources.begin(), sources.end(), is_same))
      sources.push_back({address});
  };
  for (const std::vector<Text>& names : address_names) add(address_in(page, names));
  if (sources.empty()) add(last_script(page));
  if (sources.empty()) add(address_in(page, {"detailUrl"}));  // on other pages this name means another link
  if (const Text path = page_value(page, "oldDesPath"); !path.empty())
    add("//" + Text(file_host) + "/bao/uploaded/" + path);

  constexpr View empty_template =
      "<script type=\"text/html\"><style><!--闭合--></style><div data-prop=''></div></script>";
  const Text own =
      replace(piece(page, "<!-- begin:自定义代码 -->", "<!-- end:自定义代码 -->"), empty_template, "");
  if (!own.empty()) sources.push_back({.html = own});
  return sources;
}

Text description_in(View answer) {
  if (contains(answer, "offer_details")) return json_value(answer, "content");
  if (const Text html = json_value(answer, "descr"); !html.empty()) return html;
  for (const View begin : {"var desc='", "window.productDescription='"}) {
    const std::size_t at = find(answer, begin, 0, Case::any);
    if (at == View::npos) continue;
    const View html = answer.substr(at + begin.size());
    return json_unescape(html.substr(0, html.rfind("';")));
  }
  return Text(answer);
}

Text whole_description(Item& item) {
  if (const auto scripted = scripted_item(item.page)) return newer_description(item, *scripted);
  const Marks marks{"var desc", "offer_details", "productDescription", "\"descr\"", any_html};
  Text whole, end;  // what the latest part may have left open would swallow the next one
  for (const auto& [address, html] : description_sources(item.page + aliexpress_details(item),
                                                         item.host("picture_files", "img.alicdn.com"))) {
    const Text part = description_in(
        address.empty() ? html : item.ask({.url = address}, marks, Lacking::holds, alibaba_gate()));
    if (contains(whole, part)) continue;
    whole += end + part;
    end = open_ends(part);
  }
  const bool has_modules = !page_value(item.page, "descUrl\"").empty();
  return has_modules ? whole + end + modules_html(shop_modules(item)) : whole;
}

std::vector<Video> description_video(Item& item) {
  if (scripted_item(item.page)) return {};
  Text id = page_value(item.page, "detailVideoId");
  if (id.size() <= 3) id = film_name(page_value(item.page, "valFlashUrl"));
  if (id.empty()) id = find_text_from_end(shop_modules(item), ".swf", "/");
  if (id.empty()) return {};
  return {item_video(item, alibaba_video(item, "video", id), "_B")};
}
