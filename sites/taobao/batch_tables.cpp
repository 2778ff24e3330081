#include "sites/taobao/batch_tables.h"

#include <algorithm>
#include <set>

#include "sites/taobao/csv_properties.h"
#include "sites/taobao/page_cuts.h"
#include "toolkit/links.h"
#include "toolkit/records.h"

namespace {

Text attributes(View page) {
  Text text;
  for (const Text& entry : entries(piece(page, "attributes-list\"", "</ul>"), "<li", "</li>"))
    text += decode_numeric_entities(strip_html_to_text("<li" + entry)) + " ";
  return trim(text);
}

// As the seller calls them, with or without a picture; else those that have one.
std::vector<SaleValue> colours_of(View page, const std::vector<SaleValue>& values) {
  std::vector<SaleValue> colours;
  for (const auto& [id, name] : script_object(page, "propertyMemoMap")) {
    const auto value = std::ranges::find(values, id, &SaleValue::id);
    colours.push_back({.id = id, .name = name, .picture = value == values.end() ? Text{} : value->picture});
  }
  if (colours.empty())
    std::ranges::copy_if(values, std::back_inserter(colours),
                         [](const SaleValue& value) { return !value.picture.empty(); });
  if (colours.empty()) colours.emplace_back();
  return colours;
}

// The names of the other things chosen with this colour.
Text size_of(const Text& sku, const SaleValue& colour, const std::vector<SaleValue>& values) {
  Text names;
  for (const SaleValue& value : values)
    if (value.id != colour.id && contains(sku, ";" + value.id + ";")) names += value.name + " ";
  return names.empty() && !contains(sku, ":") ? sku : trim(names);  // 1688 calls them by name
}

Text article_row(const Item& item, const Text& colour, const Text& size) {
  const Text& prefix = item.settings().store.naming.文件夹标题前;
  // Spreadsheets would round the number.
  return table_row({http_form(item.link)}) + "\t" + quoted_field("'" + item.id) + "\t" +
         table_row({item.article_number, prefix, prefix + item.article_number, colour, size, item.price,
                    item.title}) +
         "\r\n";
}

}  // namespace

void add_sku_rows(Item& item) {
  const Settings& settings = item.settings();
  if (!settings.store.records.xx14 || !settings.options.sku_pictures) return;
  const std::vector<SaleValue> values = sale_values(item.page);
  const std::vector<SaleValue> colours = colours_of(item.page, values);
  const std::vector<JsonMember> skus = script_object(item.page, "skuMap");

  // What the line above says, too, is left out.
  Text rows;
  std::vector<Text> row{item.record_title, http_form(item.link), attributes(item.page), {}, {}, {}, {}};
  const auto add = [&] {
    rows += (rows.empty() ? "" : "\r\n") + table_row(row);
    row.assign(row.size(), {});
  };
  for (const SaleValue& colour : colours) {
    row[3] = http_form(complete_address(item.link, colour.picture));
    row[4] = colour.name;
    const std::size_t before = rows.size();
    for (const auto& [ids, sku] : skus) {
      if (!colour.id.empty() && !contains(ids, ";" + colour.id + ";")) continue;
      row[5] = size_of(ids, colour, values);
      row[6] = json_value(sku, "price");
      add();
    }
    if (rows.size() == before) add();
  }
  item.add_rows("SKU记录.xls", "商品标题\t网址\t类目属性\t颜色图片\t颜色名称\t尺码\t价格", rows);
}

void add_article_rows(Item& item) {
  if (!item.settings().store.batch.dd10) return;
  Text rows = article_row(item, {}, {});
  const Text front = item.settings().store.naming.文件夹标题前 + item.article_number + "_";
  for (const SavedPicture& picture : item.saved()) {
    const Text name = title_to_file_name(picture.name);
    if (picture.kind != Kind::sku || picture.file.empty() || name.empty()) continue;
    rows += article_row(item, front + name, {});
    std::set<Text> sizes;
    for (const Text& mark : {name + "\\u0026gt;", " " + name + " \","})
      for (const Text& size : entries(item.page, mark))
        if (sizes.insert(size).second) rows += article_row(item, front + name, front + name + "_" + size);
  }
  item.add_rows("Kolvane.xls", "地址\t原商品ID\t货号\t前缀\tSKU\t子SKU\t尺寸SKU\t价格\t商品名称", rows);
}

void copy_to_article(Item& item, const SavedPicture& picture) {
  if (picture.kind != Kind::sku || !item.settings().store.batch.dd10) return;
  const Text article = to_text(item.folder().filename()) + "_" + title_to_file_name(picture.name);
  const Path folder = item.folder(Kind::sku) / to_path(safe_name(article, item.id));
  if (const std::optional<Bytes> bytes = read_file(picture.file))
    item.write(item.place(folder, to_text(picture.file.filename())), *bytes);
}
