// The description for computers and the one for phones. Many show their pictures as backgrounds, by a style
// sheet that lies in them or has an address.
#include "sites/jd/jd.h"
#include "toolkit/html.h"

namespace {

Text style_sheet(Item& item, View html) {
  const Text address = text_between_markers(replace(html, "'", "\""), "cssurl=\"", "\"");
  return address.empty() ? address : item.ask(address, {"url(", "width:", "height:"});
}

std::vector<RemotePicture> pictures_in(const Text& html) {
  std::vector<RemotePicture> found;
  for (const ShownPicture& picture : shown_pictures(html)) found.push_back({picture.address});
  return found;
}

}  // namespace

const Text& jd_mobile_page(Item& item, Lacking lacking) {
  const View host = contains(item.link, "jd.com") ? "item.m.jd.com" : "mitem.jd.hk";
  return item.ask("https://" + item.host("mobile_page", host) + "/product/" + item.id + ".html",
                  {"_itemOnly", "\"description\"", "\"content\""}, lacking);
}

std::vector<RemotePicture> jd_mobile_pictures(Item& item) {
  if (item.id.empty()) return {};
  Text page = jd_mobile_page(item, Lacking::holds);
  if (const Text key = json_value(page, "description"); !key.empty())
    page = item.ask("https://" + item.host("mobile_description", "wqsitem.jd.com") + "/detail/" + item.id +
                        "_" + key + "_normal.html",
                    {"\"content\""});
  const Text html = json_value(page, "content");
  return pictures_in(style_sheet(item, html) + html);
}

Text jd_description(Item& item) {
  const Text address = trim(text_between_markers(item.page, "desc: '", "'"));
  if (address.empty()) return {};
  const Text answer = item.ask(address, {"\"content\"", any_html});
  Text html = contains(answer, "\"content\"") ? json_value(answer, "content") : answer;
  html = remove_parts(html, "<a ", "</a>");  // they lead to other items
  const Text styles = style_sheet(item, html);
  if (contains(styles, "url(") || (contains(html, "<style") && contains(html, "url(")))
    return picture_lines(pictures_in(styles + html));
  return remove_parts(rewritten(html, {{"cssurl='", "cssurl=\""}}), "<div cssurl=\"", "</div>");
}
