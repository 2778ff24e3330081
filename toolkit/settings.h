#pragma once
// Everything that the user can set, as plain values. The keys in the settings file are the fields' names.
#include <map>

#include "platform/settings_file.h"
#include "toolkit/watermark_settings.h"

struct FolderNamingSettings {
  Text 文件夹标题;                  // template of an item folder's name
  Text 文件夹标题前, 文件夹标题后;  // what stands before and behind it
  bool 位置编号 = false;            // the link's number in front
  bool xx19 = false;                // no sub-folder for each kind
  bool xx25 = false;                // the folder's name also in the pictures' names
  bool xx28 = false;                // description pictures named by plain numbers
  bool xx41 = false;                // colour pictures without a number
  Text 主图标题 = "主图", 属性图标题 = "属性图", 细节图标题 = "细节图";
  Text 其他图标题 = "其他图片", 评论图标题 = "评论图片", 手机图标题 = "手机详情页";
  // Picture names: id, title, folder, kind, nothing.
  bool tt1a = false, tt1b = false, tt1c = false, tt1d = false, tt1e = false;
  Text tt2 = "b";  // number on the left "a", on the right "b"
  int tt3 = 1;     // first number
  Text tt4 = "a";  // upwards "a", downwards "b"
  int tt5 = 1;     // step
  Text tt6 = "a";  // each kind counts on its own "a"
};

struct PictureFilterSettings {
  bool xx16 = false;                // only the first main picture
  bool xx18 = false;                // no description pictures with links
  bool xx32 = false, xx33 = false;  // no gif, no png in descriptions and other pictures
  // Width limits: description, main, colour, mobile.
  bool xx26 = false, xx29 = false, xx30 = false, xx31 = false;
  int nl26 = 750, nl29 = 800, nl30 = 800, nl31 = 620;
  bool xx34 = false, xx35 = false;  // drop description pictures narrower or lower than
  int nl34 = 5, nl35 = 5;
};

struct RecordSettings {
  bool xx8 = false;  // JD: no pictures of linked colours
  // Record title and link, main, colour, description.
  bool xx9 = false, xx10 = false, xx11 = false, xx21 = false;
  bool xx14 = false;                // tables for spreadsheets
  bool xx17 = false;                // titles of data packages as they come
  bool xx23 = false, xx24 = false;  // description page with local, with remote pictures
};

struct BatchBehaviourSettings {
  bool xx12 = false;                            // no sound at the end
  bool xx13 = false;                            // no dated folder for each batch
  bool xx15 = false;                            // cookies and cache stay between links
  bool xx22 = true;                             // free memory between links
  bool xx27 = false;                            // leave out what the history holds
  bool xx36 = false;                            // collected links are added to the list
  bool xx37 = false;                            // a double click empties the list
  bool xx38 = false;                            // pass over verification pages
  bool xx39 = false;                            // line number in the folder's name
  bool dd1 = false, dd2 = false, dd10 = false;  // plain mode, pop-up mode, listing mode
  bool dd3 = false, dd4 = false, dd5 = false;   // updates: remind, at start, never
  Text 关闭方式;                                // remembered answer of the close prompt
  bool old_aliexpress_mode = true;              // section "速卖通", 下载模式 "a"
};

struct CommentSettings {
  int 评论开始页 = 1, 评论结束页 = 99;
  bool 所有评论 = false;
  int 评论长度 = 5;
  bool 过滤评论长度 = false, 过滤重复评论 = false;
  bool 对应编号 = true, 是否显示评论时间 = true, 是否显示SKU = true, 是否显示买家 = true;
};

struct SettingsStore {
  FolderNamingSettings naming;
  PictureFilterSettings pictures;
  RecordSettings records;
  BatchBehaviourSettings batch;
  CommentSettings comments;
  Text exclude_words;  // Exclude.txt
};

// The option boxes of the main window.
struct Options {
  bool main_pictures = true, sku_pictures = true, description_pictures = true, mobile_description = true;
  bool review_pictures = false, other_pictures = false, videos = false;
  bool folder_for_each_kind = true, show_title = true;
  bool filter_duplicates = false, remove_description_links = true, remove_finished_links = false;
  bool csv_package = true, independent_package = false, compound_package = true;
  bool sale_properties = true, category_properties = true, remote_description = false;
  Text price_operation = "加";  // 加 减 乘 除
  double price_operand = 0;
  int pause = 1;  // before the next link, in ms
  Path save_folder;
};

// What a worker reads: a copy, taken when a step begins.
struct Settings {
  Options options;
  SettingsStore store;
  WatermarkSettings watermark;
  // Section "网址设置": hosts, keys and signatures of the shops' services that differ from the known ones.
  std::map<Text, Text> services;
};

// Names, limits and page numbers that nothing could be done with take their defaults.
void keep_usable(SettingsStore&);
SettingsStore load_settings(const SettingsFile&, const Path& exclude_words_file);
void store_settings(const SettingsStore&, SettingsFile&);  // in memory; the caller saves
Options load_options(const SettingsFile&);
void store_options(const Options&, SettingsFile&);
std::map<Text, Text> load_services(const SettingsFile&);
// What stands there under a name, else the known value.
Text service(const std::map<Text, Text>& services, View name, View known = {});
