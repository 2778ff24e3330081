// 下图记录.txt of the item, and its row in the batch's 下图记录.xls.
#include <algorithm>

#include "sites/common/work.h"
#include "toolkit/records.h"

namespace {

constexpr View line = "\r\n", gap = "\r\n\r\n";

// Lists the pictures of one kind. `whole`: false for the short record, in which colours go by their names.
Text block_of(const Work& work, Kind kind, View title, bool whole) {
  Text text = Text(whole ? gap : line).append(title).append(whole ? line : gap);
  for (const SavedPicture& picture : work.saved) {
    if (picture.kind != kind || picture.file.empty() || (!whole && picture.in_gallery)) continue;
    const Text number =
        std::to_string(std::ranges::find(work.saved, picture.file, &SavedPicture::file)->number);
    const bool by_name = !whole && kind == Kind::sku && !picture.name.empty();
    text.append(by_name ? decode_entities(picture.name) : number).append(whole ? gap : line);
    text += "【本地】" + to_text(picture.file) + "\r\n\r\n【远程】" + http_form(picture.record_url) +
            "\r\n\r\n\r\n";
  }
  return text;
}

// The pictures' addresses for the table, the latest first, each with a bar behind it.
Text address_field(const std::vector<SavedPicture>& saved, Kind kind) {
  Text field;
  for (auto picture = saved.rbegin(); picture != saved.rend(); ++picture) {
    if (picture->kind == kind && !picture->file.empty()) field += http_form(picture->record_url) + "|";
  }
  return field;
}

Text item_record(Work& work) {
  const RecordSettings& wishes = work.settings().store.records;
  const Site& site = work.site;
  if (site.record) return site.record(work);
  const bool whole = site.records == Records::item_and_batch;
  Text record;
  if (wishes.title_and_link)
    record = work.title + "\r\n" + http_form(work.link) + work.record_note + (whole ? "" : "\r\n\r\n");
  if (wishes.main_pictures) record += block_of(work, Kind::main, "主图：", whole);
  if (wishes.colours && (whole || site.sku_pictures))
    record += block_of(work, Kind::sku, whole ? "SKU属性图：" : "属性图：", whole);
  if (!wishes.descriptions || !whole) return record;
  record += "\r\n\r\n细节图【远程】：\r\n";
  for (const SavedPicture& picture : work.saved)
    if (picture.kind == Kind::description) record += "\r\n" + http_form(picture.record_url);
  return record;
}

}  // namespace

void write_records(Work& work) {
  if (work.site.records == Records::none) return;
  work.take_settings();
  constexpr View name = "下图记录.txt";
  if (work.left_as_it_was)
    if (const Path earlier = work.folder() / to_path(name);
        file_exists(earlier) && work.files.still_hold(read_text(earlier)))
      return;
  if (const Text record = item_record(work); !record.empty()) work.write(work.folder(), name, record);

  if (work.site.records != Records::item_and_batch || !work.settings().store.records.tables) return;
  std::vector<Text> fields{work.shop_name,
                           work.record_title,
                           http_form(work.link),
                           address_field(work.saved, Kind::main),
                           address_field(work.saved, Kind::sku),
                           work.price,
                           work.article_number};
  fields.insert(fields.end(), work.more_columns.begin(), work.more_columns.end());
  work.add_rows("下图记录.xls", "店铺名称\t商品标题\t宝贝地址\t主图\t属性图\t价格\t货号", table_row(fields));
}
