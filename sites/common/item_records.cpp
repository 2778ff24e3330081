// 下图记录.txt of the item, and its row in the batch's 下图记录.xls.
#include "sites/common/work.h"
#include "toolkit/records.h"

namespace {

Text entries_of(const std::vector<SavedPicture>& saved, Kind kind, bool by_name = false) {
  Text text;
  int number = 0;
  for (const SavedPicture& picture : saved) {
    if (picture.kind != kind || picture.file.empty() || (by_name && picture.in_gallery)) continue;
    ++number;
    const Text counted = std::to_string(picture.in_gallery ? picture.number : number);
    text += (by_name && !picture.name.empty() ? picture.name : counted) + "\r\n\r\n【本地】" +
            to_text(picture.file) + "\r\n\r\n【远程】" + http_form(picture.record_url) + "\r\n\r\n\r\n";
  }
  return text;
}

// Newest first, each with a bar behind it.
Text address_field(const std::vector<SavedPicture>& saved, Kind kind) {
  Text field;
  for (auto picture = saved.rbegin(); picture != saved.rend(); ++picture) {
    if (picture->kind == kind && !picture->file.empty()) field += http_form(picture->record_url) + "|";
  }
  return field;
}

Text item_record(Item& item) {
  const RecordSettings& wishes = item.settings().store.records;
  const Site& site = item.work().site;
  const bool whole = site.records == Records::item_and_batch;
  Text record;
  if (wishes.xx9) record += item.title + "\r\n" + http_form(item.link) + item.record_note;
  if (wishes.xx10) record += "\r\n\r\n主图：\r\n" + entries_of(item.saved(), Kind::main);
  if (wishes.xx11 && (whole || site.sku_pictures))
    record += "\r\n\r\nSKU属性图：\r\n" + entries_of(item.saved(), Kind::sku, !whole);
  if (!wishes.xx21 || !whole) return record;
  record += "\r\n\r\n细节图【远程】：\r\n";
  for (const SavedPicture& picture : item.saved())
    if (picture.kind == Kind::description) record += "\r\n" + http_form(picture.record_url);
  return record;
}

}  // namespace

void write_records(Item& item) {
  Work& work = item.work();
  if (work.site.records == Records::none) return;
  work.take_settings();
  if (const Text record = work.site.record ? work.site.record(item) : item_record(item); !record.empty())
    work.write(item.place(item.folder(), "下图记录.txt"), record);

  if (work.site.records != Records::item_and_batch || !work.settings().store.records.xx14) return;
  std::vector<Text> fields{item.shop_name,
                           item.record_title,
                           http_form(item.link),
                           address_field(item.saved(), Kind::main),
                           address_field(item.saved(), Kind::sku),
                           item.price,
                           item.article_number};
  fields.insert(fields.end(), item.more_columns.begin(), item.more_columns.end());
  item.add_rows("下图记录.xls", "店铺名称\t商品标题\t宝贝地址\t主图\t属性图\t价格\t货号", table_row(fields));
}
