// The mall of Yahoo Taiwan: descriptions stand in one of three places, some inside a script that never runs.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

// The item's number out of a link such as …-name-p0123456789.
Text id_of(const Text& link) {
  const Text path = before(before(link, "?"), "&");
  for (std::size_t at = Text::npos; (at = find_last(path, "-p", at)) != Text::npos;)
    if (const Text id = path.substr(at + 2); !id.empty() && std::isdigit(static_cast<unsigned char>(id[0])))
      return id;
  return {};
}

Text field(const Item& item, View label) {
  return strip_html_to_text(text_between_markers(item.page, label, "</"));
}

Text description(Item& item) {
  std::vector<Text> found = inside_each(item.page, "<center><br>", "center");
  if (found.empty()) found = entries(item.page, "<!-- [WD] inc/ps_item_des.html//-->", "<!-- ");
  if (found.empty()) found = inside_each(item.page, "<div class=\"pic\">");
  if (found.empty()) return {};
  return rewritten(found[0], {{"<script type=\"desc/disabled\" id=\"desc_html\">"}, {"</script>"}});
}

}  // namespace

extern const Site download_yahoo_tw_mall_item{
    .key = "yahoo_tw_mall",
    .prepare = [](Item& item) { item.id = id_of(item.link); },
    .read_page =
        [](Item& item) {
          const Text title = replace(piece(item.page, "<title>", "</"), "Yahoo奇摩超級商城", "");
          item.title = replace(before(title, " | "), "/", "／");
          item.article_number = field(item, "店家貨號：");
          item.item_code = field(item, "商品編號：");
        },
    .beside_others = true,
    .main_pictures =
        [](Item& item) { return pictures(piece(item.page, "itemlist", "</ul>"), {.each = "data-lsrc=\""}); },
    .description = description,
    .description_rules = {.rewrites = paragraphs_as_lines(), .own_schemes = true},
};
