// 13qh: colours stand in a table or, on other pages, in the data of a script.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

// Picks an item's id out of its link and cuts everything else out of the page by the marks around
// it. The colours are looked for in the table first, and only a table without pictures sends the
// search through the whole page.
std::vector<RemotePicture> colours(Item& item) {
  auto found = pictures(piece(item.page, "<tbody>", "</tbody>"),
                        {.each = "data-pic=\"", .name = {"<td>", "</td>", PictureCuts::Name::Where::before}});
  if (!found.empty()) return found;
  // The size mark is dropped from the address, so a_400x400.jpg becomes a.jpg.
  found = pictures(item.page, {.each = "{\"pic\":\"",
                               .rewrites = {{"_400x400", "", Case::any}, {"_40x40", "", Case::any}},
                               .name = {.begin = "text\":\""}});
  // host/a.jpg becomes //host/a.jpg. Addresses that begin with http or a slash stay as they are,
  // so a second pair of slashes is not put in front.
  for (RemotePicture& colour : found)  // some addresses begin with their server's name
    if (!begins_with(colour.url, "http") && !colour.url.starts_with('/')) colour.url.insert(0, "//");
  return found;
}

}  // namespace

extern const Site download_13qh_goods{
    .key = "13qh",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "goods/"); },
    .read_page = [](Item& item) { item.title = before(piece(item.page, "<title>", "</"), "-俏货网"); },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "thumb-cont clearfix", "</ul>"), {.each = "big=\""});
        },
    .sku_pictures = colours,
    .sku = {.limit_width = false, .always_jpg = true},
    .description = [](Item& item) { return inside_div(item.page, "detail-content clearfix\">"); },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
