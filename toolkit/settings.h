#pragma once
// Everything that the user can set, as plain values. The keys in the settings file are the fields' names.
#include <map>
#include <vector>

#include "platform/settings_file.h"
#include "toolkit/watermark_settings.h"

struct FolderNamingSettings {
  Text 文件夹标题, 文件夹标题前,
      文件夹标题后;       // template of an item folder's name, what stands before and after
  bool 位置编号 = false;  // the link's number in front
  bool xx19 = false;      // no sub-folder for each kind
  bool xx25 = false;      // the folder's name also in the pictures' names
  bool xx28 = false;      // description pictures named by plain numbers
  bool xx41 = false;      // colour pictures without a number
  Text 主图标题 = "主图", 属性图标题 = "属性图", 细节图标题 = "细节图";
  Text 其他图标题 = "其他图片", 评论图标题 = "评论图片", 手机图标题 = "手机详情页";
  bool tt1a = false, tt1b = false, tt1c = false, tt1d = false,
       tt1e = false;  // picture names: id, title, folder, kind, nothing
  Text tt2 = "b";     // number on the left "a", on the right "b"
  int tt3 = 1;        // first number
  Text tt4 = "a";     // upwards "a", downwards "b"
  int tt5 = 1;        // step
  Text tt6 = "a";     // each kind counts on its own "a"
};

struct PictureFilterSettings {
  bool xx16 = false;                // only the first main picture
  bool xx18 = false;                // no description pictures with links
  bool xx32 = false, xx33 = false;  // no gif, no png in descriptions and other pictures
  bool xx26 = false, xx29 = false, xx30 = false,
       xx31 = false;  // width limits: description, main, colour, mobile
  int nl26 = 750, nl29 = 800, nl30 = 800, nl31 = 620;
  bool xx34 = false, xx35 = false;  // drop description pictures narrower or lower than
  int nl34 = 5, nl35 = 5;
};

struct RecordSettings {
  bool xx8 = false;  // JD: no pictures of linked colours
  bool xx9 = false, xx10 = false, xx11 = false,
       xx21 = false;                // record title and link, main, colour, description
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

// Calls visit(key, field) for every key of the section "Kolvane" that the store holds, so that reading and
// writing can't drift apart.
template <class Store, class Visit>
void each_setting(Store& s, Visit&& visit) {
  auto& n = s.naming;
  visit("文件夹标题", n.文件夹标题), visit("文件夹标题前", n.文件夹标题前),
      visit("文件夹标题后", n.文件夹标题后);
  visit("位置编号", n.位置编号), visit("xx19", n.xx19), visit("xx25", n.xx25), visit("xx28", n.xx28);
  visit("xx41", n.xx41), visit("主图标题", n.主图标题), visit("属性图标题", n.属性图标题);
  visit("细节图标题", n.细节图标题), visit("其他图标题", n.其他图标题), visit("评论图标题", n.评论图标题);
  visit("手机图标题", n.手机图标题), visit("tt1a", n.tt1a), visit("tt1b", n.tt1b), visit("tt1c", n.tt1c);
  visit("tt1d", n.tt1d), visit("tt1e", n.tt1e), visit("tt2", n.tt2), visit("tt3", n.tt3), visit("tt4", n.tt4),
      visit("tt5", n.tt5);
  visit("tt6", n.tt6);
  auto& p = s.pictures;
  visit("xx16", p.xx16), visit("xx18", p.xx18), visit("xx32", p.xx32), visit("xx33", p.xx33);
  visit("xx26", p.xx26), visit("xx29", p.xx29), visit("xx30", p.xx30), visit("xx31", p.xx31);
  visit("nl26", p.nl26), visit("nl29", p.nl29), visit("nl30", p.nl30), visit("nl31", p.nl31);
  visit("xx34", p.xx34), visit("xx35", p.xx35), visit("nl34", p.nl34), visit("nl35", p.nl35);
  auto& r = s.records;
  visit("xx8", r.xx8), visit("xx9", r.xx9), visit("xx10", r.xx10), visit("xx11", r.xx11),
      visit("xx21", r.xx21);
  visit("xx14", r.xx14), visit("xx17", r.xx17), visit("xx23", r.xx23), visit("xx24", r.xx24);
  auto& b = s.batch;
  visit("xx12", b.xx12), visit("xx13", b.xx13), visit("xx15", b.xx15), visit("xx22", b.xx22);
  visit("xx27", b.xx27), visit("xx36", b.xx36), visit("xx37", b.xx37), visit("xx38", b.xx38);
  visit("xx39", b.xx39), visit("dd1", b.dd1), visit("dd2", b.dd2), visit("dd10", b.dd10), visit("dd3", b.dd3);
  visit("dd4", b.dd4), visit("dd5", b.dd5), visit("关闭方式", b.关闭方式);
  auto& c = s.comments;
  visit("评论开始页", c.评论开始页), visit("评论结束页", c.评论结束页), visit("所有评论", c.所有评论);
  visit("评论长度", c.评论长度), visit("过滤评论长度", c.过滤评论长度), visit("过滤重复评论", c.过滤重复评论);
  visit("对应编号", c.对应编号), visit("是否显示评论时间", c.是否显示评论时间);
  visit("是否显示SKU", c.是否显示SKU), visit("是否显示买家", c.是否显示买家);
}

// Names, limits and page numbers that nothing could be done with take their defaults.
void keep_usable(SettingsStore&);
SettingsStore load_settings(const SettingsFile&, const Path& exclude_words_file);
void store_settings(const SettingsStore&, SettingsFile&);  // in memory; the caller saves
Options load_options(const SettingsFile&);
void store_options(const Options&, SettingsFile&);
std::map<Text, Text> load_services(const SettingsFile&);
