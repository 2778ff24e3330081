// JD has one description for computers and one for phones. Many show their pictures as backgrounds. The style
// sheet that names them lies in the description or has an address of its own.
#include "sites/jd/jd.h"
#include "toolkit/html.h"

namespace {

std::vector<RemotePicture> pictures_in(const Text& html) {
  std::vector<RemotePicture> found;
  for (const ShownPicture& picture : shown_pictures(html))
    if (!is_placeholder(picture.address)) found.push_back({picture.address});
  return found;
}

// A style sheet that doesn't come counts as missing only if the description has no pictures without it, or if
// a later try may bring it.
Text style_sheet(Item& item, const Text& html) {
  const Text address = text_between_markers(replace(html, "'", "\""), "cssurl=\"", "\"");
  if (address.empty()) return {};
  const Text& sheet = item.ask(address, {any_style_sheet}, Lacking::is_fine);
  const bool lacks = sheet.empty() && (item.may_answer_later(address) || pictures_in(html).empty());
  return lacks ? item.ask(address, {any_style_sheet}) : sheet;
}

Text as_shown(Item& item, View page) {
  const Text html = remove_parts(page, "<a ", "</a>");  // links lead to other items
  const Text sheet = style_sheet(item, html);
  Text styles = sheet;
  for (const Text& inside : cut_all_between_markers(html, "<style", "</style>")) styles += inside;
  if (!pictures_in(styles).empty()) return picture_lines(pictures_in(sheet + html));
  return remove_parts(rewritten(html, {{"cssurl='", "cssurl=\""}}), "<div cssurl=\"", "</div>");
}

Text mobile_description(Item& item) {
  const Text& page = jd_phone_page(item, item.id);
  if (page.empty()) return {};
  const Text key = json_value(page, "description"), html = json_value(page, "content");
  if (jd_page_is_shell(item) || (key.empty() && html.empty())) return jd_phone_description(item);
  if (key.empty()) return html;
  return json_value(item.ask("https://" + item.host("mobile_description", "wqsitem.jd.com") + "/detail/" +
                                 item.id + "_" + key + "_normal.html",
                             {"\"content\""}),
                    "content");
}

}  // namespace

std::vector<RemotePicture> jd_mobile_pictures(Item& item) {
  if (item.id.empty()) return {};
  const Text html = mobile_description(item);
  return pictures_in(style_sheet(item, html) + html);
}

Text jd_description(Item& item) {
  if (jd_page_is_shell(item)) return as_shown(item, jd_phone_description(item));
  const Text address = trim(text_between_markers(item.page, "desc: '", "'"));
  if (address.empty()) return {};
  const Text answer = item.ask(address, {"\"content\"", any_html});
  return as_shown(item, contains(answer, "\"content\"") ? json_value(answer, "content") : answer);
}
