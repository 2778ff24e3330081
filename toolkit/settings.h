#pragma once
// Everything that the user can set, as plain values. A setting that has no key in settings.cpp is lost when
// the program ends.
#include <map>

#include "platform/settings_file.h"
#include "toolkit/watermark_settings.h"

struct FolderNamingSettings {
  Text 文件夹标题;                         // template of an item folder's name
  Text 文件夹标题前, 文件夹标题后;         // texts in front of that name and behind it
  bool 位置编号 = false;                   // the link's number stands in front of the name
  bool kinds_together = false;             // no sub-folder for each kind
  bool folder_name_in_pictures = false;    // the folder's name also in the pictures' names
  bool plain_description_numbers = false;  // description pictures named by plain numbers
  bool colours_without_number = false;     // colour pictures without a number
  Text 主图标题 = "主图", 属性图标题 = "属性图", 细节图标题 = "细节图";
  Text 其他图标题 = "其他图片", 评论图标题 = "评论图片", 手机图标题 = "手机详情页";
  // What stands in pictures' names beside the number: the item's id, its title, its folder's name, the
  // pictures' kind, or nothing.
  bool named_by_id = false, named_by_title = false, named_by_folder = false, named_by_kind = false,
       named_by_nothing = false;
  Text number_side = "b";  // the number stands on the left: "a", or on the right: "b"
  int first_number = 1;
  Text number_direction = "a";  // numbers count upwards: "a", or downwards: "b"
  int number_step = 1;
  Text numbered_by_kind = "a";  // "a": each kind of pictures has its own numbers
};

struct PictureFilterSettings {
  bool only_first_main = false;
  bool no_linked_pictures = false;      // no description pictures with links
  bool no_gif = false, no_png = false;  // in descriptions and other pictures
  // Wider pictures of these kinds are made smaller.
  bool limits_description = false, limits_main = false, limits_colours = false, limits_mobile = false;
  int description_width = 750, main_width = 800, colour_width = 800, mobile_width = 620;
  // Description pictures that are narrower or lower than the least width or height are left out.
  bool drops_narrow = false, drops_low = false;
  int least_width = 5, least_height = 5;
};

struct RecordSettings {
  bool no_linked_colours = false;  // JD: no pictures of linked colours
  // What 下图记录.txt tells of an item. The title and link are also saved as a shortcut.
  bool title_and_link = false, main_pictures = false, colours = false, descriptions = false;
  bool tables = false;                           // tables for spreadsheets
  bool raw_titles = false;                       // data packages show titles as the shop writes them
  bool local_page = false, remote_page = false;  // saved descriptions, with local or remote pictures
};

struct BatchBehaviourSettings {
  bool silent_end = false;
  bool no_dated_folder = false;  // no dated folder for each batch
  bool keeps_cookies = false;    // cookies and cache stay between links
  bool frees_memory = true;
  bool skips_history = false;         // links in the history are left out
  bool adds_collected_links = false;  // collected links are added to the list
  bool double_click_empties = false;
  bool passes_over_checks = false;  // checks in front of reviews are not shown
  bool line_number_in_folder = false;
  bool plain_mode = false, popup_mode = false, listing_mode = false;
  bool reminds_of_updates = false, updates_at_start = false, never_updates = false;
  Text 关闭方式;                    // the answer that the prompt at closing remembers
  bool old_aliexpress_mode = true;  // section "速卖通", 下载模式 "a"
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

// The settings as a worker reads them: a copy that is taken when a step begins.
struct Settings {
  Options options;
  SettingsStore store;
  WatermarkSettings watermark;
  // Section "网址设置": hosts, keys and signatures of the shops' services that differ from the known ones.
  std::map<Text, Text> services;
};

// Gives names, limits and page numbers that can't be used their default values.
void keep_usable(SettingsStore&);
SettingsStore load_settings(const SettingsFile&, const Path& exclude_words_file);
void store_settings(const SettingsStore&, SettingsFile&);  // in memory; the caller saves the file
Options load_options(const SettingsFile&);
void store_options(const Options&, SettingsFile&);
std::map<Text, Text> load_services(const SettingsFile&);
// The value that the user set under this name, else the known one.
Text service(const std::map<Text, Text>& services, View name, View known = {});
