#include "toolkit/settings.h"

#include <algorithm>
#include <type_traits>

#include "toolkit/encoding.h"
#include "toolkit/links.h"
#include "toolkit/names.h"

namespace {
constexpr View kSection = "Kolvane";
constexpr View kServices = "网址设置";
constexpr View kFileAddress = "file://";

// 位置编号 has always been stored as 真 or 假, all others as 是 or 否.
View yes(View key) {
  return key == View("位置编号") ? "真" : "是";
}
View no(View key) {
  return key == View("位置编号") ? "假" : "否";
}

void read_value(const SettingsFile& file, View key, Text& value) {
  value = file.read(kSection, key, value);
}
void read_value(const SettingsFile& file, View key, bool& value) {
  value = file.read(kSection, key, value ? yes(key) : no(key)) == yes(key);
}
void read_value(const SettingsFile& file, View key, int& value) {
  value = static_cast<int>(std::clamp(number(file.read(kSection, key, std::to_string(value))), -1e9, 1e9));
}
void read_value(const SettingsFile& file, View key, double& value) {
  value = number(file.read(kSection, key, number_text(value)));
}

void write_value(SettingsFile& file, View key, const Text& value) {
  file.write(kSection, key, value);
}
void write_value(SettingsFile& file, View key, bool value) {
  file.write(kSection, key, value ? yes(key) : no(key));
}
void write_value(SettingsFile& file, View key, int value) {
  file.write(kSection, key, std::to_string(value));
}
void write_value(SettingsFile& file, View key, double value) {
  file.write(kSection, key, number_text(value));
}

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

// The file is GBK: a folder that has other letters is kept as a file address.
Text stored_path(const Path& path) {
  const Text text = to_text(path);
  return gbk_to_utf8(text) == path.native() && !text.starts_with(kFileAddress) ? text : file_address(path);
}

Path path_from(View stored) {
  const Bytes path = gbk_to_utf8(stored);
  return stored.starts_with(kFileAddress) ? url_decode(View(path).substr(kFileAddress.size())) : path;
}

// A sub-folder's name is never empty and never leaves the item's folder.
void keep_names_usable(FolderNamingSettings& naming) {
  const FolderNamingSettings standard;
  for (auto name : {&FolderNamingSettings::主图标题, &FolderNamingSettings::属性图标题,
                    &FolderNamingSettings::细节图标题, &FolderNamingSettings::其他图标题,
                    &FolderNamingSettings::评论图标题, &FolderNamingSettings::手机图标题})
    naming.*name = safe_name(naming.*name, standard.*name);
}

void keep_limits_positive(PictureFilterSettings& pictures) {
  const PictureFilterSettings standard;
  for (auto limit :
       {&PictureFilterSettings::nl26, &PictureFilterSettings::nl29, &PictureFilterSettings::nl30,
        &PictureFilterSettings::nl31, &PictureFilterSettings::nl34, &PictureFilterSettings::nl35})
    if (pictures.*limit < 1) pictures.*limit = standard.*limit;
}
}  // namespace

void keep_usable(SettingsStore& store) {
  keep_names_usable(store.naming);
  keep_limits_positive(store.pictures);
  CommentSettings& comments = store.comments;
  comments.评论开始页 = std::max(comments.评论开始页, 1);
  comments.评论结束页 = std::max(comments.评论结束页, comments.评论开始页);
  if (comments.评论长度 < 0) comments.评论长度 = CommentSettings().评论长度;
}

SettingsStore load_settings(const SettingsFile& file, const Path& exclude_words_file) {
  SettingsStore store;
  each_setting(store, [&](View key, auto& value) { read_value(file, key, value); });
  keep_usable(store);
  store.batch.old_aliexpress_mode = file.read("速卖通", "下载模式", "a") == "a";
  store.exclude_words = read_file(exclude_words_file).value_or(Bytes{});
  return store;
}

void store_settings(const SettingsStore& store, SettingsFile& file) {
  each_setting(store, [&](View key, const auto& value) { write_value(file, key, value); });
  file.write("速卖通", "下载模式", store.batch.old_aliexpress_mode ? "a" : "b");
}

Options load_options(const SettingsFile& file) {
  Options options;
  each_option(options, [&](View key, auto& value) { read_value(file, key, value); });
  options.pause = std::clamp(options.pause, 1, 10000);
  options.save_folder = path_from(file.read(kSection, "保存位置"));
  return options;
}

void store_options(const Options& options, SettingsFile& file) {
  each_option(options, [&](View key, const auto& value) { write_value(file, key, value); });
  file.write(kSection, "保存位置", stored_path(options.save_folder));
}

std::map<Text, Text> load_services(const SettingsFile& file) {
  return file.section(kServices);
}
