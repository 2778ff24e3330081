#include "sites/common/item_package.h"

#include "sites/common/work.h"
#include "toolkit/clock.h"
#include "toolkit/digest.h"
#include "toolkit/html.h"
#include "visit/ahead.h"

namespace {

// An item is only ever made as one.
Work& work_of(Item& item) {
  return static_cast<Work&>(item);
}

// A "?" in the place of a character would lead nowhere.
Text place_in_package(const Path& file) {
  const Text path = path_in_gbk(file);
  return in_gbk(path, percent_encode) == path ? path : in_gbk(file_address(file), percent_encode);
}

Text mobile_description(Item& item) {
  Text entries;
  for (const SavedPicture& picture : item.saved()) {
    if (picture.kind != Kind::mobile) continue;
    entries += picture.name;
    if (!picture.file.empty())
      entries += "<img size=" + std::to_string(picture.width) + "x" + std::to_string(picture.height) + ">" +
                 place_in_package(picture.file) + "</img>";
  }
  entries += item.mobile_end;
  return entries.empty() ? Text{} : "<wapDesc>" + entries + "</wapDesc>";
}

// A main or colour picture that the item has already, with the marks that pictures of packages get.
const SavedPicture* saved_alike(Work& work, const Text& address, const Text& made) {
  for (const SavedPicture& picture : work.saved) {
    const bool shows_goods = picture.kind == Kind::main || picture.kind == Kind::sku;
    if (!shows_goods || picture.file.empty() || http_form(picture.url) != http_form(address)) continue;
    const OwnFile* file = work.files.at(picture.file);
    if (file && (file->made == made || file->made == made + Text(made_jpeg))) return &picture;
  }
  return nullptr;
}

Answer package_picture(Work& work, const Text& address, const Text& made) {
  if (const SavedPicture* saved = saved_alike(work, address, made))
    if (std::optional<Bytes> bytes = read_file(saved->file))
      return {.status = 200, .body = std::move(*bytes)};
  Answer answer = work.fetch_file(address);
  if (answer.ok())
    answer.body =
        marked(std::move(answer.body), work.settings().watermark, Kind::main, work.mark_words()).bytes;
  return answer;
}

// "NAME:1:0:|;" for a main picture, "NAME:2:0:1627207:28341|;" for a colour.
void list_pictures(PackageRow& row, const std::vector<PackagePicture>& pictures) {
  int main = 0, colours = 0;
  for (const PackagePicture& picture : pictures) {
    if (picture.name.empty()) continue;
    const Text kind = picture.colour.empty() ? ":1:" + std::to_string(main) + ":" : ":2:0:" + picture.colour;
    row["picture"].text += picture.name + kind + "|;";
    ++(picture.colour.empty() ? main : colours);
  }
  for (int i = 0; i < main + colours; ++i) row["picture_status"].text += colours > 0 ? "2;" : "1;";
}

}  // namespace

bool begin_package(Item& item) {
  Work& work = work_of(item);
  work.take_settings();
  if (!work.outcome.page_found || !work.settings().options.csv_package) return false;
  work.begin_step("正在导出CSV数据包中……");
  return true;
}

Path open_package(Work& work, const Path& wanted) {
  for (int number = 1;; ++number) {
    const Path package = numbered(wanted, number), notes = work.run.folders.notes(package / "");
    // The version before kept them under the item's link, which may have told something else besides.
    if (file_exists(package) && !file_exists(notes))
      move_file(work.run.folders.notes_written_with(package), notes);
    work.package.open(notes, package.parent_path());
    if (!file_exists(package) || work.package.at(package)) return package;
  }
}

Path package_file(Item& item) {
  const Options& options = item.settings().options;
  Work& work = work_of(item);
  const BatchRunState& batch = work.run.batch;
  if (options.independent_package)
    return open_package(work, item.folder() / to_path("KolvaneCSV独立数据包.csv"));
  const bool alone = batch.batch_subfolder.empty() && !batch.compound_package_suffix.empty();
  const Text name = "KolvaneCSV复合数据包" + (alone ? "_" + batch.compound_package_suffix : Text{}) + ".csv";
  return open_package(work, batch.folder(options.save_folder) / to_path(name));
}

PackageRow package_row(Item& item) {
  const auto& [options, store, marks, services] = item.settings();
  const Text now = datetime_to_text();
  const Text& description = options.remote_description ? item.remote_description() : item.local_description();
  PackageRow row;
  row["title"].text = store.records.raw_titles ? item.record_title : item.title;
  row["list_time"].text = row["modified"].text = now;
  row["description"].text =
      options.remove_description_links ? remove_description_links(description) : description;
  row["outer_id"].text = item.id;
  row["wireless_desc"].text = mobile_description(item);
  return row;
}

void add_package_pictures(Item& item, const Path& package, PackageRow& row,
                          std::vector<PackagePicture> pictures) {
  Work& work = work_of(item);
  const Path folder = package.parent_path() / package.stem();
  const Text made = work.marks_noted(work.settings().watermark, Kind::main);
  std::map<Text, Text> names;  // by address; "" for those that did not come
  std::vector<PackagePicture> missing;
  for (PackagePicture& picture : pictures) {
    picture.url = complete_address(item.page_address, picture.url);
    if (picture.url.empty() || !names.try_emplace(picture.url).second) continue;
    const OwnFile* earlier = work.package.find(Kind::main, picture.url, true);
    if (earlier) names[picture.url] = to_text(earlier->file.stem());
    if (!earlier || earlier->made != made) missing.push_back(picture);
  }

  std::set<Text> told;  // names of pictures that failed: several servers of a shop may hold the same one
  for (const SavedPicture& picture : work.saved)
    if (picture.file.empty()) told.emplace(last_part(picture.url));
  work_ahead(
      missing.size(), files_at_once,
      [&](std::size_t i) { return package_picture(work, missing[i].url, made); },
      [&](std::size_t i, const Answer& answer) {
        const auto& [url, name, colour] = missing[i];
        if (!answer.ok()) {
          work.outcome.try_again |= answer.try_later();
          if (told.emplace(last_part(url)).second) work.missed(answer);
          return work.going();
        }
        const Path wanted = folder / (name + ".tbi");
        OwnFile* known = work.package.find(Kind::main, url, true);
        OwnFile* there = known ? nullptr : work.package.at(wanted);
        if (there && there->written == md5(answer.body)) known = there;  // it came from another server
        const OwnFile picture{.kind = Kind::main, .url = url, .made = made};
        const Path file = work.package.save(wanted, picture, {.bytes = answer.body}, known).file;
        if (!file.empty()) names[url] = to_text(file.stem());
        return work.going();
      });
  for (PackagePicture& picture : pictures) picture.name = names[picture.url];
  list_pictures(row, pictures);
}

void write_package_row(Item& item, const Path& package, const PackageRow& row) {
  const Bytes file = read_file(package).value_or("");
  const Bytes id = gbk_bytes(row["outer_id"].text);
  Work& work = work_of(item);
  const auto names_files_there = [&] {
    return work.files.still_hold(decode_numeric_entities(text_from_file(file)));
  };
  if (work.left_as_it_was && has_row(file, id) && names_files_there()) return;
  Bytes rows = package_of(row);
  if (!item.settings().options.independent_package)
    for (const View other : other_rows(file, id)) rows += other;
  work.package.save(package, {.url = to_text(package.filename())}, {.bytes = rows});
}
