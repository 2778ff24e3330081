#include "sites/taobao/batch_tables.h"

#include <algorithm>

#include "sites/taobao/aliexpress.h"
#include "sites/taobao/colour_pictures.h"
#include "sites/taobao/page_cuts.h"
#include "toolkit/links.h"
#include "toolkit/records.h"

namespace {

Text attributes(View page) {
  Text text;
  for (const Text& entry : entries(piece(page, "attributes-list\"", "</ul>"), "<li", "</li>"))
    text += decode_entities(strip_html_to_text("<li" + entry)) + " ";
  for (const auto& [name, value] : item_facts(page)) text += name + ":" + value + " ";
  return trim(text);
}

// A colour, and the sizes of it that can be bought.
struct Article {
  Text id{}, colour{}, picture{};
  struct Size {
    Text name, price;
  };
  std::vector<Size> sizes{};
};

// The values of a combination: "1627207:28341" and "20549:44", or on 1688 "黑色" and "XL".
std::vector<Text> values_of(const Text& sku) {
  std::vector<Text> values = split(sku, contains(sku, "&gt;") ? "&gt;" : ";");
  for (Text& value : values) value = decode_entities(value);
  return values;
}

// The place of the colour among the values of a combination. A colour has a picture, or the number that
// Taobao gives to colours.
std::size_t place_of_colours(const std::vector<JsonMember>& skus, const std::vector<Article>& shown) {
  const auto is_colour = [&](const Text& value) {
    return value.starts_with("1627207:") || std::ranges::find(shown, value, &Article::id) != shown.end();
  };
  for (const JsonMember& sku : skus) {
    const std::vector<Text> values = values_of(sku.key);
    const auto colour = std::ranges::find_if(values, is_colour);
    if (colour != values.end()) return static_cast<std::size_t>(colour - values.begin());
  }
  return Text::npos;
}

std::vector<Article> articles_of(Item& item) {
  std::vector<Article> articles;
  for (const auto& [id, name, picture] : shown_colours(item.page + aliexpress_details(item), item.link))
    articles.push_back({decode_entities(id), name, picture});
  const std::vector<SaleValue> known = sale_values(item.page);
  const auto name_of = [&](const Text& value) {
    const auto found = std::ranges::find(known, value, &SaleValue::id);
    return found != known.end() ? found->name : contains(value, ":") ? Text{} : value;
  };
  const Text own_names = piece(item.page, "propertyMemoMap", "}");  // names that the seller gave

  const std::vector<JsonMember> skus = skus_in(item.page);
  const std::size_t place = place_of_colours(skus, articles);
  for (const auto& [ids, price] : skus) {
    Text colour, size;
    for (std::size_t i = 0; const Text& value : values_of(ids)) {
      if (i++ == place) {
        colour = value;
      } else {
        size += name_of(value) + " ";
      }
    }
    auto article = std::ranges::find(articles, colour, &Article::id);
    if (article == articles.end()) {
      const Text own_name = json_value(own_names, colour);
      article = articles.insert(article, {colour, own_name.empty() ? name_of(colour) : own_name});
    }
    article->sizes.push_back({trim(size), price});
  }
  return articles;
}

Text article_row(const Item& item, const Text& colour, const Text& size) {
  const Text& prefix = item.settings().store.naming.文件夹标题前;
  // The item's number stands in quotes, because spreadsheets would round it.
  return table_row({http_form(item.link)}) + "\t" + quoted_field("'" + item.id) + "\t" +
         table_row({item.article_number, prefix, prefix + item.article_number, colour, size, item.price,
                    item.title});
}

}  // namespace

void add_sku_rows(Item& item) {
  const Settings& settings = item.settings();
  if (!settings.store.records.tables || !settings.options.sku_pictures) return;
  // A field that would repeat the line above stays empty.
  Text rows;
  std::vector<Text> row{item.record_title, http_form(item.link), attributes(item.page), {}, {}, {}, {}};
  const auto add = [&] {
    rows += (rows.empty() ? "" : "\r\n") + table_row(row);
    row.assign(row.size(), {});
  };
  for (const Article& article : articles_of(item)) {
    row[3] = http_form(complete_address(item.link, article.picture));
    row[4] = decode_entities(article.colour);
    for (const auto& [size, price] : article.sizes) {
      row[5] = decode_entities(size);
      row[6] = price;
      add();
    }
    if (article.sizes.empty()) add();
  }
  if (rows.empty()) add();
  item.add_rows("SKU记录.xls", "商品标题\t网址\t类目属性\t颜色图片\t颜色名称\t尺码\t价格", rows);
}

void add_article_rows(Item& item) {
  if (!item.settings().store.batch.listing_mode) return;
  Text rows = article_row(item, {}, {});
  const Text front = item.settings().store.naming.文件夹标题前 + item.article_number + "_";
  for (const Article& article : articles_of(item)) {
    const Text name = title_to_file_name(article.colour);
    if (name.empty()) continue;
    rows += "\r\n" + article_row(item, front + name, {});
    for (const Article::Size& size : article.sizes)
      if (!size.name.empty())
        rows += "\r\n" + article_row(item, front + name, front + name + "_" + decode_entities(size.name));
  }
  item.add_rows("Kolvane.xls", "地址\t原商品ID\t货号\t前缀\tSKU\t子SKU\t尺寸SKU\t价格\t商品名称", rows);
}

void copy_to_article(Item& item, const SavedPicture& picture) {
  if (picture.kind != Kind::sku || !item.settings().store.batch.listing_mode) return;
  const Text article = to_text(item.folder().filename()) + "_" + title_to_file_name(picture.name);
  const Path folder = item.folder(Kind::sku) / to_path(safe_name(article, item.id));
  if (const std::optional<Bytes> bytes = read_file(picture.file))
    item.copy(folder, to_text(picture.file.filename()), *bytes);
}
