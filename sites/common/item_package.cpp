#include "sites/common/item_package.h"

#include <algorithm>

#include "sites/common/work.h"
#include "toolkit/clock.h"
#include "toolkit/html.h"
#include "visit/ahead.h"

namespace {

Text mobile_description(Item& item) {
  Text entries;
  for (const SavedPicture& picture : item.saved()) {
    if (picture.kind != Kind::mobile) continue;
    entries += picture.name;
    if (!picture.file.empty())
      entries += "<img size=" + std::to_string(picture.width) + "x" + std::to_string(picture.height) + ">" +
                 path_in_text(picture.file) + "</img>";
  }
  entries += item.mobile_end;
  return entries.empty() ? Text{} : "<wapDesc>" + entries + "</wapDesc>";
}

// Pictures of the item look the same in the package unless they were made smaller or marked by rules of
// their own.
const SavedPicture* saved_alike(const Work& work, const Text& address) {
  const auto& [options, store, marks, services] = work.settings();
  for (const SavedPicture& picture : work.saved) {
    const bool limited = picture.kind == Kind::main ? store.pictures.xx29 : store.pictures.xx30;
    const bool marked_alike = marks.text_on(picture.kind) == marks.text_on(Kind::main) &&
                              marks.picture_on(picture.kind) == marks.picture_on(Kind::main);
    if ((picture.kind == Kind::main || picture.kind == Kind::sku) && !limited && marked_alike &&
        !picture.file.empty() && http_form(picture.url) == http_form(address))
      return &picture;
  }
  return nullptr;
}

Answer package_picture(Work& work, const Text& address) {
  if (const SavedPicture* saved = saved_alike(work, address))
    if (std::optional<Bytes> bytes = read_file(saved->file))
      return {.status = 200, .body = std::move(*bytes)};
  Answer answer = work.fetch_file(address);
  if (answer.ok())
    answer.body =
        marked(std::move(answer.body), work.settings().watermark, Kind::main, work.mark_words()).bytes;
  return answer;
}

// "NAME:1:0:|;" for a main picture, "NAME:2:0:1627207:28341|;" for a colour.
void list_pictures(PackageRow& row, const std::vector<PackagePicture>& pictures,
                   const std::function<bool(const PackagePicture&)>& is_there) {
  int main = 0, colours = 0;
  for (const PackagePicture& picture : pictures) {
    if (!is_there(picture)) continue;
    const Text place = picture.colour.empty() ? ":1:" + std::to_string(main) + ":" : ":2:0:" + picture.colour;
    row["picture"].text += picture.name + place + "|;";
    ++(picture.colour.empty() ? main : colours);
  }
  for (int i = 0; i < main + colours; ++i) row["picture_status"].text += colours > 0 ? "2;" : "1;";
}

}  // namespace

bool begin_package(Item& item) {
  Work& work = item.work();
  work.take_settings();
  if (!work.outcome.page_found || !work.settings().options.csv_package) return false;
  work.begin_step("正在导出CSV数据包中……");
  return true;
}

Path package_file(Item& item) {
  const Options& options = item.settings().options;
  if (options.independent_package) return item.place(item.folder(), "KolvaneCSV独立数据包.csv");
  const BatchRunState& batch = item.work().run.batch;
  const bool alone = batch.batch_subfolder.empty() && !batch.compound_package_suffix.empty();
  const Text name = "KolvaneCSV复合数据包" + (alone ? "_" + batch.compound_package_suffix : Text{}) + ".csv";
  return batch.folder(options.save_folder) / to_path(name);
}

PackageRow package_row(Item& item) {
  const auto& [options, store, marks, services] = item.settings();
  const Text now = datetime_to_text();
  const Text& description = options.remote_description ? item.remote_description() : item.local_description();
  PackageRow row;
  row["title"].text = store.records.xx17 ? item.record_title : item.title;
  row["list_time"].text = row["modified"].text = now;
  row["description"].text =
      options.remove_description_links ? remove_description_links(description) : description;
  row["outer_id"].text = item.id;
  row["wireless_desc"].text = mobile_description(item);
  return row;
}

void add_package_pictures(Item& item, const Path& package, PackageRow& row,
                          const std::vector<PackagePicture>& pictures) {
  Work& work = item.work();
  const Path folder = package.parent_path() / package.stem();
  const auto place = [&](const PackagePicture& picture) { return folder / (picture.name + ".tbi"); };
  const auto is_there = [&](const PackagePicture& picture) {
    return !picture.url.empty() && std::filesystem::exists(place(picture));
  };
  std::vector<PackagePicture> missing;
  std::set<Text> names;
  for (const PackagePicture& picture : pictures)
    if (!picture.url.empty() && !is_there(picture) && names.insert(picture.name).second)
      missing.push_back(picture);

  work_ahead(
      missing.size(), files_at_once,
      [&](std::size_t i) {
        return package_picture(work, complete_address(item.page_address, missing[i].url));
      },
      [&](std::size_t i, const Answer& answer) {
        if (!answer.ok()) work.missed(answer);
        if (answer.ok()) work.write(place(missing[i]), answer.body);
        return work.going();
      });
  list_pictures(row, pictures, is_there);
}

void write_package_row(Item& item, const Path& package, const PackageRow& row) {
  Work& work = item.work();
  if (work.settings().options.independent_package) {
    work.write(package, package_of(row));
    return;
  }
  const std::optional<Bytes> file = read_file(package);
  if (file || !std::filesystem::exists(package)) {
    const Text newest = package_of(row) + "\r\n";
    std::vector<View> parts = other_rows(file ? View(*file) : View{}, row["outer_id"].text);
    parts.insert(parts.begin(), newest);
    work.write(package, parts);
  } else {  // rows that can't be read now are not given up
    work.outcome.try_again = true;
    ++work.outcome.failed;
  }
}
