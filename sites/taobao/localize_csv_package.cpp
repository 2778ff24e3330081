// Makes a data package local: each of its items gets a folder of pictures, and a new package shows them.
#include <algorithm>

#include "sites/common/csv_package.h"
#include "sites/common/work.h"
#include "sites/sites.h"
#include "toolkit/digest.h"
#include "toolkit/html.h"
#include "visit/ahead.h"

namespace {

namespace fs = std::filesystem;
constexpr std::size_t npos = View::npos;

// One picture, and the files that are made of it.
struct Wanted {
  struct Copy {
    Path folder{};
    Text name{};
    Kind marks{};
    int number = 0;
    std::optional<Kind> kind{};  // none: the copy lies in the package's folder
    OwnFile* known = nullptr;
    Path place{};  // empty: the file isn't there
  };
  Text address{};  // "": the picture comes from this computer
  Path source{};
  std::vector<Copy> copies{};  // the copy in the item's folder comes last

  const Path& file() const { return copies.back().place; }
  Text package_name() const { return to_text(copies.front().place.stem()); }
  bool is_there() const { return std::ranges::none_of(copies, &Path::empty, &Copy::place); }
};

// Where an address stands in a text.
struct Span {
  std::size_t begin, end;
  View in(View text) const { return text.substr(begin, end - begin); }
};

// A place in a column whose text changes once the picture is there.
struct Change {
  Span span;
  std::size_t picture;
  std::function<Bytes(const Wanted&)> text;
};

// The ".tbi" files that all items share, and which picture each name stands for.
struct PackagePictures {
  Path folder{};
  std::map<Text, Text> addresses{};

  // The wanted name, or a new one when it stands for another picture already.
  Text name_for(const Text& wanted, const Text& address) {
    for (int number = 0;; ++number) {
      const Text hash = package_picture_name(address);
      const Text name = number == 0 ? wanted : number == 1 ? hash : hash + "_" + std::to_string(number);
      if (!name.empty() && addresses.emplace(name, http_form(address)).first->second == http_form(address))
        return name;
    }
  }
};

struct Row {
  Work& work;
  const CsvFile& package;
  CsvRecord& record;
  PackagePictures& package_pictures;
  int number;  // from 1
  Text key{};  // it stays the same when other items come in front of this one
  Text title{};
  Path folder{};
  OwnFiles files{work.outcome, OwnFiles::Names::renewed};
  Bytes missing_column{};

  Bytes& text(View column) {
    const std::optional<std::size_t> at = package.column(column);
    return at && *at < record.values.size() ? record.values[*at].text : missing_column;
  }
  Path folder_of(Kind kind) const { return folder / to_path(kind_title(work.settings(), kind)); }
};

Bytes path_of_picture(const Wanted& picture) {
  return path_in_gbk(picture.file());
}

Path path_told(View column) {
  return column.starts_with("file:") ? path_from_text(column) : Path(column);
}

Bytes changed(View text, const std::vector<Change>& changes, const std::vector<Wanted>& pictures) {
  Bytes result;
  std::size_t done = 0;
  for (const auto& [span, picture, told] : changes) {
    if (!pictures[picture].is_there()) continue;
    result.append(text.substr(done, span.begin - done)).append(told(pictures[picture]));
    done = span.end;
  }
  return result += text.substr(done);
}

Text noted_address(const Wanted& picture) {
  return picture.address.empty() ? file_address(picture.source) : picture.address;
}

// Finds the files that an earlier run has saved, or that came along with the package.
void find_known(Row& row, Wanted& picture) {
  OwnFiles& package = row.work.package;
  for (Wanted::Copy& copy : picture.copies) {
    OwnFile* there = copy.kind ? nullptr : package.at(copy.folder / to_path(copy.name));
    copy.known = copy.kind                          ? row.files.find(copy.kind, noted_address(picture))
                 : there && there->url == copy.name ? there
                                                    : package.find({}, noted_address(picture), true);
  }
}

void keep(Row& row, const Wanted& picture, Wanted::Copy& copy, View bytes) {
  OwnFiles& files = copy.kind ? row.files : row.work.package;
  const Path wanted = row.work.place(copy.folder, copy.name);
  if (!copy.known) {
    copy.place =
        files.save(wanted, {.kind = copy.kind, .url = noted_address(picture)}, {.bytes = bytes}).file;
  } else if (files.rename(*copy.known, wanted)) {
    copy.place = copy.known->file;
  }
}

// Saves up to four pictures at a time. Files that are there already are not fetched again.
void save_pictures(Row& row, std::vector<Wanted>& pictures) {
  struct Made {
    Answer answer{.status = 200};
    std::vector<Marked> copies{};
  };
  Work& work = row.work;
  for (Wanted& picture : pictures) find_known(row, picture);
  const auto is_known = [](const Wanted& picture) {
    return std::ranges::all_of(picture.copies, [](const Wanted::Copy& copy) { return copy.known; });
  };
  const auto make = [&](std::size_t i) {
    const Wanted& picture = pictures[i];
    Made made;
    if (is_known(picture)) return made;
    if (!picture.address.empty()) {
      made.answer = work.fetch_file(picture.address);
    } else if (std::optional<Bytes> bytes = read_file(picture.source)) {
      made.answer.body = std::move(*bytes);
    } else {
      made.answer.status = 404;
    }
    for (const Wanted::Copy& copy : picture.copies)
      if (made.answer.ok())
        made.copies.push_back(
            marked(made.answer.body, work.settings().watermark, copy.marks, {row.title, copy.number}));
    return made;
  };
  work_ahead(pictures.size(), files_at_once, make, [&](std::size_t i, const Made& made) {
    Wanted& picture = pictures[i];
    for (std::size_t k = 0; k < picture.copies.size(); ++k)
      if (made.answer.ok())
        keep(row, picture, picture.copies[k], made.copies.empty() ? Bytes{} : made.copies[k].bytes);
    work.outcome.left_undone += !made.copies.empty() && made.copies.back().left_undone;
    if (!made.copies.empty()) work.count_new_file();
    // An address that only looked like a picture's may lead to a page. This is no failure.
    if (!made.answer.ok() && made.answer.end != Answer::End::no_media) {
      const Path place = picture.copies.back().folder / to_path(picture.copies.back().name);
      work.missed(made.answer, Lacking::holds, to_text(place.lexically_relative(row.folder.parent_path())));
    }
    return work.going();
  });
}

void write_page(Row& row, Kind kind, View name, View html) {
  if (!row.work.settings().store.records.local_page || html.empty()) return;
  const Text file = Text(name) + std::to_string(row.number) + ".html";
  row.files.save(row.folder_of(kind) / to_path(file), {.url = Text(name)},
                 {.bytes = file_bytes(saved_page(html))});
}

void localize_description(Row& row) {
  Bytes& html = row.text("description");
  std::vector<Wanted> pictures;
  std::vector<Change> changes;
  std::map<Text, std::size_t> known;
  for (const ShownPicture& shown : shown_pictures(html)) {
    const Text address = complete_address("http:", shown.address);
    if (address.empty() || is_placeholder(address)) continue;
    const auto [picture, is_new] = known.emplace(http_form(address), pictures.size());
    if (is_new) {
      const Text name = padded(std::ssize(pictures) + 1, 4) + picture_extension_from_url(address);
      pictures.push_back({.address = address,
                          .copies = {{row.folder_of(Kind::description), name, Kind::description,
                                      row.work.run.batch.items_done, Kind::description}}});
    }
    changes.push_back({{shown.begin, shown.end},
                       picture->second,
                       [front = shown.front, back = shown.back](const Wanted& saved) {
                         return front + file_address(saved.file()) + back;
                       }});
  }
  save_pictures(row, pictures);
  html = changed(html, changes, pictures);
  write_page(row, Kind::description, "详情", clean_text(html));
}

// A picture in the description for phones: <img>address</img>, where the first tag may also tell the size.
struct MobilePicture {
  Span whole, source;
};

std::vector<MobilePicture> mobile_pictures(View text) {
  std::vector<MobilePicture> found;
  for (std::size_t at = 0; (at = text.find("<img", at)) != npos;) {
    const std::size_t begin = text.find('>', at);
    const std::size_t end = text.find("</", std::min(begin, text.size()));
    if (end == npos) break;
    const std::size_t behind = std::min(text.find('>', end), text.size() - 1) + 1;
    found.push_back({{at, behind}, {begin + 1, end}});
    at = behind;
  }
  return found;
}

Bytes mobile_page(View column) {
  Bytes html;
  std::size_t done = 0;
  for (const auto& [whole, source] : mobile_pictures(column)) {
    const Path file = path_told(source.in(column));
    html += column.substr(done, whole.begin - done);
    html += "<img src=\"" + (file.is_absolute() ? file_address(file) : file.native()) + "\">";
    done = whole.end;
  }
  html += column.substr(done);
  return rewritten(clean_text(html), {{"<wapDesc>"}, {"</wapDesc>"}, {"txt>", "p>"}});
}

void localize_mobile_description(Row& row) {
  Bytes& column = row.text("wireless_desc");
  std::vector<Wanted> pictures;
  std::vector<Change> changes;
  for (const auto& [whole, source] : mobile_pictures(column)) {
    const View told = source.in(column);
    Text name = clean_text(told.substr(told.find_last_of("/\\") + 1));
    // A stranger's package may call a program "x.jpg.exe", so the name gets a picture's ending.
    if (const Text ending = picture_extension_from_url(name); !name.ends_with(ending)) name += ending;
    const Text address = complete_address("http://", told);
    // Among the files on this computer, a package may name only pictures, whatever a link calls them.
    std::error_code error;
    const Path on_disk = address.empty() ? fs::weakly_canonical(path_told(told), error) : Path();
    if (!names_picture(address.empty() ? to_text(on_disk.extension()) : address)) continue;
    changes.push_back({source, pictures.size(), path_of_picture});
    pictures.push_back(
        {.address = address,
         .source = on_disk,
         .copies = {{row.folder_of(Kind::mobile), padded(std::ssize(pictures) + 1, 4) + "_" + name,
                     Kind::description, row.work.run.batch.items_done, Kind::mobile}}});
  }
  save_pictures(row, pictures);
  column = changed(column, changes, pictures);
  write_page(row, Kind::mobile, "手机详情", mobile_page(column));
}

// The column has "NAME:1:0:|address;" for a main picture and "NAME:2:0:pid:vid|address;" for a colour. A
// picture without an address lies in the package's folder.
void localize_pictures(Row& row) {
  Bytes& column = row.text("picture");
  std::vector<Wanted> pictures;
  std::vector<Change> changes;
  std::map<Kind, int> numbers;
  for (std::size_t begin = 0, end = 0; begin < column.size(); begin = end + 1) {
    end = std::min(column.find(';', begin), column.size());
    const View entry = View(column).substr(begin, end - begin);
    const std::size_t web = std::min(entry.find("http"), entry.size());
    const Text address = complete_address("http://", entry.substr(web));
    const View told_name = entry.substr(0, entry.find(':'));
    const bool has_name = !told_name.empty() && safe_name(told_name, "") == told_name;
    if (address.empty() ? !has_name : told_name.size() >= web) continue;

    const Text told = has_name ? Text(told_name) : Text{};
    const Text name = address.empty() ? told : row.package_pictures.name_for(told, address);
    const bool is_main = entry.substr(told_name.size()).starts_with(":1:");
    const Kind kind = is_main ? Kind::main : Kind::sku;
    const int number = ++numbers[kind];
    const Text file = std::to_string(number) + picture_extension_from_url(address);
    const Path& package = row.package_pictures.folder;
    Wanted picture{.address = address,
                   .source = package / (name + ".tbi"),
                   .copies = {{row.folder_of(kind), file, kind, number, kind}}};
    if (!address.empty()) {
      picture.copies.insert(picture.copies.begin(), {package, name + ".tbi", Kind::main, number});
      changes.push_back({{begin, begin + told_name.size()}, pictures.size(), &Wanted::package_name});
      changes.push_back({{begin + web, end}, pictures.size(), path_of_picture});
    }
    pictures.push_back(std::move(picture));
  }
  save_pictures(row, pictures);
  column = changed(column, changes, pictures);
}

// The item's folder. Its name lets the same row of the same package find it again.
Path item_folder(Row& row, const Path& output, const Text& link) {
  const BatchRunState& batch = row.work.run.batch;
  const Settings& settings = row.work.settings();
  const Text code = trim(clean_text(row.text("outer_id")));
  const bool is_told = row.package.column("outer_id").has_value();
  const NameValues values{.title = row.title,
                          .article_number = is_told ? code : "NA" + padded(row.number, 5),
                          .item_code = !is_told              ? "无编码"
                                       : contains(code, " ") ? piece(code, " ", " ")
                                                             : code,
                          .position = padded(batch.position_number, batch.position_width),
                          .front_number = std::to_string(row.number)};
  const auto name_of = [&](const NameValues& names) {
    const Text plain = name_without_title(names);
    return safe_name(
        settings.options.show_title ? build_item_folder_name(settings.store.naming, true, names) : plain,
        plain);
  };
  const Text owner = link + "#" + row.key;
  return row.work.run.folders.claim(output / to_path(lasting_name(row.work, output, owner, values, name_of)),
                                    owner);
}

void localize(Row& row, const Path& output, const Text& link) {
  row.title = title_to_file_name(clean_text(row.text("title")));
  row.folder = item_folder(row, output, link);
  row.work.outcome.disk_full |= row.folder.empty();
  if (row.folder.empty()) return;
  row.files.open(row.work.run.folders.notes(row.folder), row.folder);
  for (const Kind kind : {Kind::main, Kind::description, Kind::mobile, Kind::sku})
    make_folders(row.folder_of(kind));
  localize_description(row);
  localize_mobile_description(row);
  localize_pictures(row);
  // A path may hold a separator, which a value without quotes must not.
  for (CsvValue& value : row.record.values) value.quoted |= value.text.find(row.package.separator) != npos;
}

// Copies the files that came along with the package. Links are left out, because they could lead to any file
// of the user.
void copy_pictures(Work& work, const Path& from, const Path& to) {
  std::error_code error;
  if (fs::is_symlink(from, error)) return;
  for (fs::recursive_directory_iterator entry(from, error), end; !error && entry != end && work.going();
       entry.increment(error)) {
    const Path copy = to / entry->path().lexically_relative(from);
    const bool is_file = entry->is_regular_file() && !entry->is_symlink();
    OwnFile* earlier = work.package.at(copy);
    if (!is_file || (file_exists(copy) && !earlier)) continue;
    if (const std::optional<Bytes> bytes = read_file(entry->path()))
      work.package.save(copy, {.url = to_text(copy.filename())}, {.bytes = *bytes}, earlier);
  }
}

// The items of the package. A line that can't be read stays as it is, and counts as missing.
std::vector<std::size_t> items_of(const CsvFile& package, Work& work) {
  std::vector<std::size_t> items;
  for (std::size_t i = 3; i < package.records.size(); ++i) {
    if (std::ranges::all_of(package.records[i].values, &Bytes::empty, &CsvValue::text)) continue;
    if (package.is_item(i)) {
      items.push_back(i);
    } else {
      work.count_missing("数据包第" + std::to_string(i + 1) + "行");
    }
  }
  return items;
}

void localize_package(Work& work) {
  work.not_found = "数据包打开失败，链接已保留！";
  work.begin_step("正在下载，请稍等……");
  const Path place = path_from_text(replace(work.link, "http://", ""));
  CsvFile package = read_csv_file(place.is_absolute() ? read_file(place).value_or("") : "");
  const std::vector<std::size_t> items = items_of(package, work);
  work.outcome.page_found = !items.empty() && (package.column("description") || package.column("picture"));
  if (!work.outcome.page_found) return;

  Path name = place.stem();
  name += to_path("_CSV文件下图");
  const Path folder = work.run.batch.items_folder(work.settings().options.save_folder) / name;
  const Path output = work.run.folders.claim(folder, work.link);
  if (output.empty()) {
    work.outcome.disk_full = true;
    return work.give_up();
  }
  const Path new_package = open_package(work, output / to_path("CSV数据包.csv"));
  PackagePictures pictures{output / new_package.stem()};
  copy_pictures(work, place.parent_path() / place.stem(), pictures.folder);
  std::map<Text, int> alike;
  for (std::size_t i = 0; i < items.size() && work.going(); ++i) {
    work.take_settings();
    Row row{work, package, package.records[items[i]], pictures, static_cast<int>(i) + 1};
    const Bytes& code = row.text("outer_id");
    const Text known_by = md5(code.empty() ? row.text("title") : code);
    row.key = known_by + "_" + std::to_string(++alike[known_by]);
    localize(row, output, work.link);
    work.run.host.progress(static_cast<int>(100 * i / items.size()));
  }
  work.package.save(new_package, {.url = to_text(new_package.filename())}, {.bytes = package.bytes()});
}

}  // namespace

Outcome localize_csv_package(const ItemRun& run) {
  static const Site package{.key = "package", .sku = {.limit_width = false}};
  return run_worker(package, run, localize_package);
}
