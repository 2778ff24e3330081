// Juanpi: colours come from an interface, and the description lies in several blocks of the page.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

std::vector<RemotePicture> colours(Item& item) {
  const View mark = "ss_orderid\":";
  const Text id = piece(item.page, item.host("mobile", "m.juanpi.com") + "/shop/", "\"");
  if (id.empty()) return {};
  const Text& answer = item.ask("//" + item.host("interface", "shop.juanpi.com") + "/deal/getSku?gid=" + id,
                                {Text(mark), "[]"});
  if (!contains(answer, mark)) return {};

  std::vector<RemotePicture> found;
  for (const Text& record : split(replace(answer, "\\/", "/"), mark)) {
    const auto addresses = pictures(record, {.cut_at = {"?"}});
    found.push_back({addresses.empty() ? Text{} : addresses.back().url, json_value(record, "ss_av_zvalue")});
  }
  return found;
}

}  // namespace

extern const Site download_juanpi_deal{
    .key = "juanpi",
    .read_page =
        [](Item& item) {
          if (!contains(item.page, "<title>")) item.give_up();
          item.title = before(piece(item.page, "<title>", "</"), "-卷皮网");
        },
    .folder = Folder::title_kolvane,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "class=\"cur\">", "</ul>"), {.each = "src=\"", .cut_at = {"?"}});
        },
    .main = {.keep_repeats = true},
    .sku_pictures = colours,
    .description =
        [](Item& item) {
          Text html;
          for (const Text& block : inside_each(item.page, "<div class=\"goods_desc\">"))
            html += "<!--Kolvane Tarnell软件-->\r\n" + block;
          return replace(html, "?iopcmd=convert&Q=88&dst=jpg", "", Case::any);
        },
    .description_rules = {.late_attribute = "d-src"},
    .other_pictures = [](Item& item) { return pictures_anywhere(item.page); },
    .plain_other_pictures = true,
    .records = Records::item,
};
