// MT: prices, models and options go into the records, which have a form of their own.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

Text price(View page) {
  const Text block = piece(page, "product-price-wrapper\">", "</div>");
  const Text heading = text_between_markers(block, "<h2>", "</h2>");
  return rewritten(strip_html_to_text(heading.empty() ? block : heading), {{" "}, {"　"}, {"\n"}});
}

Text options(View page) {
  Text names;
  for (const Text& option : entries(page, "<label class=\"radio\">", "</div>"))
    names += replace(strip_html_to_text(option), "\n", " ") + " ";
  return trim(names);
}

void read_page(Item& item) {
  item.shop_name = "MT优品";
  item.title = rewritten(piece(item.page, "<title>", "</"), {{"/", "／"}, {"MT優品"}});
  item.record_title = title_to_file_name(item.title);
  if (contains(item.link, "product_id=")) item.id = before(piece(item.page, "product_id=", "\""), "&");
  item.article_number = item.item_code =
      rewritten(text_between_markers(item.page, "型号：</span> <span>", "</"), {{"\r"}, {"\n"}});
  item.price = price(item.page);
  item.more_columns = {options(item.page)};
}

Text record(Item& item) {
  if (!item.settings().store.records.title_and_link) return {};
  Text lines = item.shop_name + "\r\n" + item.title + "\r\n" + http_form(item.link) + "\r\n";
  for (const SavedPicture& picture : item.saved())
    if (picture.kind == Kind::main) lines += http_form(picture.url) + "\r\n";
  return lines + "\r\n\r\n" + item.price + "\r\n" + item.article_number + "\r\n" + item.more_columns[0];
}

}  // namespace

extern const Site download_mt_item{
    .key = "mt",
    .read_page = read_page,
    .main_pictures = [](Item& item) { return pictures(item.page, {.each = "data-zoom-image=\""}); },
    .description =
        [](Item& item) { return remove_description_links(inside_div(item.page, "tab-description\">")); },
    .description_rules = {.own_schemes = true},
    .records = Records::item_and_batch,
    .record = record,
};
