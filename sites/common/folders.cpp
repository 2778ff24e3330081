// Where the files of an item go.
#include <algorithm>

#include "sites/common/work.h"
#include "toolkit/digest.h"
#include "toolkit/encoding.h"
#include "toolkit/item_links.h"

namespace {

struct KindFolder {
  Kind kind;
  Text FolderNamingSettings::*title;
  View usual_title;
  bool always = false;  // has a folder of its own even where the user sorts nothing into folders
};
// kind_title and Item::folder use the row they find without a check, so every kind passed to them
// needs a row here.
constexpr KindFolder kind_folders[] = {
    {Kind::main, &FolderNamingSettings::主图标题, "主图"},
    {Kind::sku, &FolderNamingSettings::属性图标题, "属性图"},
    {Kind::description, &FolderNamingSettings::细节图标题, "细节图"},
    {Kind::mobile, &FolderNamingSettings::手机图标题, "手机详情页", true},
    {Kind::other, &FolderNamingSettings::其他图标题, "其他图片", true},
    {Kind::review, &FolderNamingSettings::评论图标题, "评论图片", true},
};

// The site's own function wins over its folder rule. Only by_template leaves the switch and has
// the name built from the user's naming settings alone.
Text folder_name(Work& work, const NameValues& values) {
  const auto& [options, store, marks, services] = work.settings();
  if (work.site.folder_name) return work.site.folder_name(work);
  switch (work.site.folder) {
    case Folder::template_or_title:
      return options.show_title ? name_by_template(store.naming, values, work.title) : work.title;
    case Folder::title:
    case Folder::title_in_names:
      return work.title;
    case Folder::title_kolvane:
      return work.title.empty() ? Text{} : work.title + "_Kolvane";
    case Folder::by_template:
      break;
  }
  return build_item_folder_name(store.naming, options.show_title, values);
}

// "Dress" for the folder "Dress_2", which lies beside that of another item: the number is no part of the
// name.
Text without_number(const Text& folder, View pattern) {
  // Without a "_" rfind gives npos, and substr then returns the whole name.
  const Text name = folder.substr(0, folder.rfind('_'));
  // The shorter name counts only if it fits the pattern. Otherwise a title such as "Red_Dress"
  // would lose its last word.
  return is_name_of_any_run(pattern, decode_entities(name)) ? name : folder;
}

// An item without an id has the date in its files' names. Later runs keep the first one.
void keep_date(Work& work) {
  if (!work.names.id.empty()) return;
  // The date is noted like a file, with "date" in place of an address and the date itself in
  // "came".
  const OwnFile* noted = work.files.find({}, "date");
  if (noted) work.names.date = noted->came;
  if (!noted) work.files.note({.url = "date", .came = work.names.date});
}

}  // namespace

Text kind_title(const Settings& settings, Kind kind) {
  const KindFolder& folder = *std::ranges::find(kind_folders, kind, &KindFolder::kind);
  return safe_name(settings.store.naming.*folder.title, folder.usual_title);
}

// Looks for a folder that an earlier run made for this link, so that a name with changing parts
// doesn't lead to a new folder each time. A match is returned as it is on the disk, not decoded;
// only without one is a name built from today's values.
Text lasting_name(Work& work, const Path& parent, View link, const NameValues& values,
                  const std::function<Text(const NameValues&)>& name_of) {
  const Text pattern = name_of(of_any_run(values));
  for (const Path& folder : work.run.folders.all_below(parent, link)) {
    const Text name = to_text(folder.lexically_relative(parent));
    // Earlier versions kept some signs as HTML names them.
    if (is_name_of_any_run(pattern, decode_entities(name))) return name;
  }
  return name_of(values);
}

// Names the item's folder, claims it and opens its notes. The files are named and noted with what
// is set here, so it must run before anything is saved. A failure gives up the work, which callers
// see from going().
void open_folder(Work& work) {
  const BatchRunState& batch = work.run.batch;
  const auto& [options, store, marks, services] = work.settings();
  work.names = {.id = title_to_file_name(work.id),
                .title = work.title,
                .article_number = work.article_number,
                .item_code = work.item_code,
                .position = padded(batch.position_number, batch.position_width),
                .front_number = std::to_string(work.site.names != Names::simple ? batch.links_started
                                                                                : batch.position_number)};
  work.serial = store.naming.first_number;

  // Links that people share may tell the item only by the page to which they lead.
  const Text& link =
      is_item_link(work.link) || !is_item_link(work.page_address) ? work.link : work.page_address;
  // For now this is the parent folder of the items. It becomes the item's own folder below, unless
  // the items lie beside each other.
  work.item_folder = batch.items_folder(options.save_folder);
  const auto name_of = [&](const NameValues& names) {
    return safe_name(folder_name(work, names), name_without_title(names));
  };
  const Text folder = lasting_name(work, work.item_folder, link, work.names, name_of);
  // The folder on the disk keeps its number, while the names of pictures and the noted marks use
  // the name without it.
  work.folder_name = without_number(folder, name_of(of_any_run(work.names)));
  const bool named_by_user = !work.site.folder_name && (work.site.folder == Folder::by_template ||
                                                        work.site.folder == Folder::template_or_title);
  const bool in_names = work.site.folder == Folder::title_in_names || (named_by_user && options.show_title);
  // For the folder "Dress" the suffix is "Dress" with the taobao names and "_Dress" with the
  // others.
  if (in_names && store.naming.folder_name_in_pictures)
    work.name_suffix = (work.site.names == Names::taobao ? "" : "_") + work.folder_name;
  // Taken before the id stands in for a missing title, so that the id isn't drawn as a title. The
  // folder's name, too, was built before that.
  work.mark_title = work.title;
  if (work.title.empty()) work.title = work.names.title = work.names.id;

  work.beside_others = work.site.beside_others && !options.folder_for_each_kind;
  if (!work.beside_others) {
    // The claimed path may differ from the wanted one, so only the result may be used from here
    // on. An empty one ends the run as a full disk.
    work.item_folder = work.run.folders.claim(work.item_folder / to_path(folder), link);
    if (work.item_folder.empty()) {
      work.outcome.disk_full = true;
      return work.give_up();
    }
    // Done only in a folder of the item's own, since a shared one may hold unfinished files of
    // other items.
    remove_temporary_files(work.item_folder);
  }
  if (!make_folders(work.item_folder)) {
    work.not_found = "文件夹无法创建，请更换保存位置！";
    return work.give_up();
  }
  work.files.open(work.beside_others ? work.run.folders.notes_beside_others(work.item_folder, link)
                                     : work.run.folders.notes(work.item_folder),
                  work.item_folder);
  // Needs the opened notes, and must come before the first file gets its name.
  keep_date(work);
}

// Makes the folder at each call. A site's plain other pictures go into a fixed folder whatever the
// user has set. Otherwise an article, or kinds_together, keeps all in the item's folder, even the
// kinds marked "always".
Path Item::folder(Kind kind) const {
  const Settings& settings = this->settings();
  const Site& site = work().site;
  const bool always = std::ranges::find(kind_folders, kind, &KindFolder::kind)->always;
  Path folder = work().item_folder;
  if (kind == Kind::other && site.plain_other_pictures) {
    folder /= to_path("其他图片");
  } else if (!site.article && !settings.store.naming.kinds_together &&
             (always || settings.options.folder_for_each_kind)) {
    folder /= to_path(kind_title(settings, kind));
  }
  make_folders(folder);
  return folder;
}

Path Work::place(const Path& folder, View name) const {
  return folder / to_path(safe_name(name, name_without_title(names)));
}

Path Item::write(const Path& folder, View name, View text) {
  return copy(folder, name, file_bytes(text));
}

Path Item::copy(const Path& folder, View name, const Bytes& file) {
  const Path wanted = work().place(folder, name);
  // Such a file has no address, so its name serves as one in the notes, with the digest of its
  // bytes beside it. The returned path is the one the notes give and may differ from the wanted
  // one.
  return work()
      .files.save(wanted, {.url = to_text(wanted.filename()), .came = md5(file)}, {.bytes = file})
      .file;
}
