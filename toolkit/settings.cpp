/*
 * Moves the settings between plain structs and the keys of a settings file, in both directions.
 * each_setting and each_option pair keys with fields, and the type of a field picks the read_value
 * or write_value overload that converts it. Loading starts from default-constructed structs and
 * hands their values in as fallbacks, then repairs what can't be used. A few values go beside
 * these lists: the save folder, the mode in section "速卖通" and the excluded words.
 */
#include "toolkit/settings.h"

#include <algorithm>

#include "toolkit/links.h"
#include "toolkit/names.h"

namespace {

constexpr View section = "Kolvane";
constexpr View services_section = "网址设置";

// 位置编号 has always been stored as 真 or 假, all others as 是 or 否.
View yes(View key) {
  return key == View("位置编号") ? "真" : "是";
}
View no(View key) {
  return key == View("位置编号") ? "假" : "否";
}

void read_value(const SettingsFile& file, View key, Text& value) {
  value = file.read(section, key, value);
}
// Just the word from yes(key) counts as true. Other text gives false, even for a field whose
// default is true, so 位置编号 stored as 是 reads as false. The words here and in write_value must stay
// the same.
void read_value(const SettingsFile& file, View key, bool& value) {
  value = file.read(section, key, value ? yes(key) : no(key)) == yes(key);
}
// Text that isn't a number becomes 0, not the default. The limits come before the cast, as casting
// a double that an int can't hold is undefined: "2.9" gives 2 and "5000000000" gives 1000000000.
void read_value(const SettingsFile& file, View key, int& value) {
  value = static_cast<int>(std::clamp(number(file.read(section, key, std::to_string(value))), -1e9, 1e9));
}
void read_value(const SettingsFile& file, View key, double& value) {
  value = number(file.read(section, key, number_text(value)));
}

void write_value(SettingsFile& file, View key, const Text& value) {
  file.write(section, key, value);
}
void write_value(SettingsFile& file, View key, bool value) {
  file.write(section, key, value ? yes(key) : no(key));
}
void write_value(SettingsFile& file, View key, int value) {
  file.write(section, key, std::to_string(value));
}
void write_value(SettingsFile& file, View key, double value) {
  file.write(section, key, number_text(value));
}

// Calls visit(key, field) for every key of the section "Kolvane" that the store holds, so that reading and
// writing can't drift apart.
template <class Store, class Visit>
void each_setting(Store& s, Visit&& visit) {
  // The references take on the constness of the store: load_settings gets fields to fill,
  // store_settings gets const ones. A key that is renamed here no longer finds the value stored
  // under its former name.
  auto& n = s.naming;
  visit("文件夹标题", n.文件夹标题), visit("文件夹标题前", n.文件夹标题前);
  visit("文件夹标题后", n.文件夹标题后), visit("位置编号", n.位置编号);
  visit("xx19", n.kinds_together), visit("xx25", n.folder_name_in_pictures),
      visit("xx28", n.plain_description_numbers), visit("xx41", n.colours_without_number);
  visit("主图标题", n.主图标题), visit("属性图标题", n.属性图标题), visit("细节图标题", n.细节图标题);
  visit("其他图标题", n.其他图标题), visit("评论图标题", n.评论图标题), visit("手机图标题", n.手机图标题);
  visit("tt1a", n.named_by_id), visit("tt1b", n.named_by_title), visit("tt1c", n.named_by_folder),
      visit("tt1d", n.named_by_kind);
  visit("tt1e", n.named_by_nothing), visit("tt2", n.number_side), visit("tt3", n.first_number),
      visit("tt4", n.number_direction);
  visit("tt5", n.number_step), visit("tt6", n.numbered_by_kind);
  auto& p = s.pictures;
  visit("xx16", p.only_first_main), visit("xx18", p.no_linked_pictures), visit("xx32", p.no_gif),
      visit("xx33", p.no_png);
  visit("xx26", p.limits_description), visit("xx29", p.limits_main), visit("xx30", p.limits_colours),
      visit("xx31", p.limits_mobile);
  visit("nl26", p.description_width), visit("nl29", p.main_width), visit("nl30", p.colour_width),
      visit("nl31", p.mobile_width);
  visit("xx34", p.drops_narrow), visit("xx35", p.drops_low), visit("nl34", p.least_width),
      visit("nl35", p.least_height);
  auto& r = s.records;
  visit("xx8", r.no_linked_colours), visit("xx9", r.title_and_link), visit("xx10", r.main_pictures),
      visit("xx11", r.colours);
  visit("xx21", r.descriptions), visit("xx14", r.tables), visit("xx17", r.raw_titles),
      visit("xx23", r.local_page);
  visit("xx24", r.remote_page);
  auto& b = s.batch;
  visit("xx12", b.silent_end), visit("xx13", b.no_dated_folder), visit("xx15", b.keeps_cookies),
      visit("xx22", b.frees_memory);
  visit("xx27", b.skips_history), visit("xx36", b.adds_collected_links),
      visit("xx37", b.double_click_empties), visit("xx38", b.passes_over_checks);
  visit("xx39", b.line_number_in_folder), visit("dd1", b.plain_mode), visit("dd2", b.popup_mode),
      visit("dd10", b.listing_mode);
  visit("dd3", b.reminds_of_updates), visit("dd4", b.updates_at_start), visit("dd5", b.never_updates),
      visit("关闭方式", b.关闭方式);
  auto& c = s.comments;
  visit("评论开始页", c.评论开始页), visit("评论结束页", c.评论结束页), visit("所有评论", c.所有评论);
  visit("评论长度", c.评论长度), visit("过滤评论长度", c.过滤评论长度), visit("过滤重复评论", c.过滤重复评论);
  visit("对应编号", c.对应编号), visit("是否显示评论时间", c.是否显示评论时间);
  visit("是否显示SKU", c.是否显示SKU), visit("是否显示买家", c.是否显示买家);
}

// Works like each_setting. save_folder is not in this list, since a path needs conversions of its
// own; load_options and store_options handle it.
template <class O, class Visit>
void each_option(O& o, Visit&& visit) {
  visit("下载主图", o.main_pictures), visit("下载属性图", o.sku_pictures);
  visit("下载细节图", o.description_pictures), visit("下载手机详情", o.mobile_description);
  visit("下载评论图", o.review_pictures), visit("下载其他图", o.other_pictures), visit("下载视频", o.videos);
  visit("智能分类保存", o.folder_for_each_kind), visit("显示标题", o.show_title);
  visit("过滤重复", o.filter_duplicates), visit("自动删除超链接", o.remove_description_links);
  visit("删除已下载", o.remove_finished_links), visit("导出CSV数据包", o.csv_package);
  visit("独立包", o.independent_package), visit("复合包", o.compound_package);
  visit("销售属性", o.sale_properties), visit("类目属性", o.category_properties);
  visit("远程描述图", o.remote_description), visit("数据包价格运算", o.price_operation);
  visit("数据包价格", o.price_operand), visit("下载速度", o.pause);
}

Path path_from(View stored) {
  return stored.starts_with("file://") ? path_from_text(stored) : with_home(stored);
}

// A sub-folder's name is never empty and never leaves the item's folder.
void keep_names_usable(FolderNamingSettings& naming) {
  // The default names serve as the second argument of safe_name. A new sub-folder name has to join
  // this list of member pointers, or it stays as the user typed it.
  const FolderNamingSettings standard;
  for (auto name : {&FolderNamingSettings::主图标题, &FolderNamingSettings::属性图标题,
                    &FolderNamingSettings::细节图标题, &FolderNamingSettings::其他图标题,
                    &FolderNamingSettings::评论图标题, &FolderNamingSettings::手机图标题})
    naming.*name = safe_name(naming.*name, standard.*name);
}

// A limit below 1 goes back to its own default, not to 1: a main_width of 0 becomes 800. This also
// catches text that isn't a number, which read_value turns into 0.
void keep_limits_positive(PictureFilterSettings& pictures) {
  const PictureFilterSettings standard;
  for (auto limit : {&PictureFilterSettings::description_width, &PictureFilterSettings::main_width,
                     &PictureFilterSettings::colour_width, &PictureFilterSettings::mobile_width,
                     &PictureFilterSettings::least_width, &PictureFilterSettings::least_height})
    if (pictures.*limit < 1) pictures.*limit = standard.*limit;
}

}  // namespace

void keep_usable(SettingsStore& store) {
  keep_names_usable(store.naming);
  keep_limits_positive(store.pictures);
  CommentSettings& comments = store.comments;
  comments.评论开始页 = std::max(comments.评论开始页, 1);
  // The first page must be settled before this line, because the last page is raised to it: pages
  // 0 and -3 become 1 and 1, pages 5 and 2 become 5 and 5.
  comments.评论结束页 = std::max(comments.评论结束页, comments.评论开始页);
  // A length of 0 stays; a negative one becomes 5.
  if (comments.评论长度 < 0) comments.评论长度 = CommentSettings().评论长度;
}

SettingsStore load_settings(const SettingsFile& file, const Path& exclude_words_file) {
  SettingsStore store;
  each_setting(store, [&](View key, auto& value) { read_value(file, key, value); });
  keep_usable(store);
  store.batch.old_aliexpress_mode = file.read("速卖通", "下载模式", "a") == "a";
  store.exclude_words = text_from_edited_file(read_file(exclude_words_file).value_or(""));
  return store;
}

// Writes the values as they are, without keep_usable, and leaves the excluded words out.
void store_settings(const SettingsStore& store, SettingsFile& file) {
  each_setting(store, [&](View key, const auto& value) { write_value(file, key, value); });
  file.write("速卖通", "下载模式", store.batch.old_aliexpress_mode ? "a" : "b");
}

Options load_options(const SettingsFile& file) {
  Options options;
  each_option(options, [&](View key, auto& value) { read_value(file, key, value); });
  // A pause of 0, also the result of text that isn't a number, becomes 1, and 60000 becomes 10000.
  options.pause = std::clamp(options.pause, 1, 10000);
  options.save_folder = path_from(file.read(section, "保存位置"));
  return options;
}

void store_options(const Options& options, SettingsFile& file) {
  each_option(options, [&](View key, const auto& value) { write_value(file, key, value); });
  // path_from has to understand this form, because load_options reads it back that way.
  file.write(section, "保存位置", path_in_gbk(options.save_folder));
}

std::map<Text, Text> load_services(const SettingsFile& file) {
  return file.section(services_section);
}

// An entry that is there but empty counts as not set and gives way to `known`. The result is a
// copy, so it may outlive the map.
Text service(const std::map<Text, Text>& services, View name, View known) {
  const auto own = services.find(Text(name));
  return own != services.end() && !own->second.empty() ? own->second : Text(known);
}
