// The description for computers and the one for phones. Many show their pictures as backgrounds, by a style
// sheet that lies in them or has an address.
#include "sites/jd/jd.h"
#include "toolkit/html.h"

namespace {

std::vector<RemotePicture> pictures_in(Item& item, const Text& html) {
  const Text sheet = text_between_markers(replace(html, "'", "\""), "cssurl=\"", "\"");
  std::vector<RemotePicture> found;
  for (const ShownPicture& picture : shown_pictures((sheet.empty() ? Text{} : item.part(sheet)) + html))
    found.push_back({picture.address});
  return found;
}

}  // namespace

const Text& jd_mobile_page(Item& item) {
  const View host = contains(item.link, "jd.com") ? "item.m.jd.com" : "mitem.jd.hk";
  return item.get_once("https://" + item.host("mobile_page", host) + "/product/" + item.id + ".html");
}

std::vector<RemotePicture> jd_mobile_pictures(Item& item) {
  if (item.id.empty()) return {};
  Text page = jd_mobile_page(item);
  if (const Text key = json_value(page, "description"); !key.empty())
    page = item.get("https://" + item.host("mobile_description", "wqsitem.jd.com") + "/detail/" + item.id +
                    "_" + key + "_normal.html");
  return pictures_in(item, json_value(page, "content"));
}

Text jd_description(Item& item) {
  const Text address = trim(text_between_markers(item.page, "desc: '", "'"));
  if (address.empty()) return {};
  const Text answer = item.description_page(address, "", 5);
  Text html = contains(answer, "\"content\"") ? json_value(answer, "content") : answer;
  html = remove_parts(html, "<a ", "</a>");  // they lead to other items
  const bool by_style = contains(html, "cssurl=") || (contains(html, "<style") && contains(html, "url("));
  return by_style ? picture_lines(pictures_in(item, html)) : html;
}
