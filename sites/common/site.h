#pragma once
// What one shop does differently, as data and a few cuts. The engine does everything else.
#include <chrono>
#include <functional>
#include <optional>

#include "sites/common/item.h"
#include "sites/common/page_profiles.h"

struct Rewrite {
  Text from, to{};
  bool any_case = false;
};
Text rewritten(Text text, const std::vector<Rewrite>&);

// An address may come as "//x", "http:", "https:" or relative: the engine completes it.
struct RemotePicture {
  Text url, name{};   // name: colour pictures only
  Text record_url{};  // when the record shows another address
};

// How addresses stand in a block of a page.
struct PictureCuts {
  Text each = "//";  // in front of each address; a mark that ends in "//" belongs to it
  Text end = "\"";
  Text prefix{};                    // put in front of what was cut
  std::vector<Rewrite> rewrites{};  // to the large picture
  std::vector<Text> cut_at{};       // the address ends before the first of these
  struct Name {
    Text begin{}, end = "\"";
    enum class Where { same, before, after } where = Where::same;  // the piece that holds it
  } name{};
};
std::vector<RemotePicture> pictures(View block, const PictureCuts& = {});

struct Video {
  Text url, name{};  // name: without ".mp4"; "" = the step's own
};

struct Review {
  Text time{}, content{}, sku{}, buyer{}, later_label{}, later{};
  std::vector<Text> pictures{}, videos{};
};

enum class Charset { detect, gbk };
enum class Folder { by_template, title, title_kolvane, own };
enum class Refs { http, src };  // every http address, or every src value of the description
enum class Accept { picture_or_img, picture, any };
enum class Records { none, item, item_and_batch };
enum class Names { simple, numbered };  // numbered: by the settings tt1a to tt6

struct PageFetch {
  Text (*address)(Item&) = nullptr;  // null: the link
  Text marker{};                     // "": any answer that is not empty will do
  int tries = 5;
  std::chrono::milliseconds first_pause{500}, pause{0};
  Charset charset = Charset::detect;
  Text headers{};
  const PageProfile* browser = nullptr;  // asked when the marker never came
};

// keep_repeats: main, no address counts as taken; colours, only address and name together do.
struct MainRules {
  bool limit_width = true, keep_repeats = false, always_jpg = false;
  std::vector<Text> skip{};  // placeholder pictures, by file name
};
struct SkuRules {
  bool limit_width = false, always_jpg = false, keep_repeats = false, number_prefix = false;
};

std::vector<Rewrite> standard_rewrites();

struct DescriptionRules {
  std::vector<Rewrite> rewrites = standard_rewrites();
  Refs refs = Refs::http;
  Accept accept = Accept::picture_or_img;
  Text accept_also{};
  bool picture_list = false;       // pages made of one picture line each, not of the shop's HTML
  bool size_filter_alone = false;  // also without the duplicate filter
  bool rework_maps = false;        // obeys 不下载详情页中带链接的图片
  bool always_jpg = false;
};

struct ReviewRules {
  std::optional<std::vector<Review>> (*page)(Item&, int number) = nullptr;  // nullopt: no answer
  int empty_pages_to_end = 1;
  std::chrono::milliseconds pause{0};
  bool later_columns = false;  // 追评时间, 追评内容
};

struct Site {  // a null hook leaves its step out
  const char* key = "";
  void (*prepare)(Item&) = nullptr;  // ids from the link, before the page is fetched
  PageFetch page{};
  void (*read_page)(Item&) = nullptr;  // title, id, article number, item code, shop, price
  Folder folder = Folder::by_template;
  Text (*folder_name)(Item&) = nullptr;    // for Folder::own
  Text (*shortcut_name)(Item&) = nullptr;  // null: the title
  Names names = Names::simple;
  bool flat_without_kinds = false;  // no item folder unless each kind has a folder
  std::vector<Video> (*main_videos)(Item&) = nullptr;
  std::vector<RemotePicture> (*main_pictures)(Item&) = nullptr;
  MainRules main{};
  std::vector<RemotePicture> (*sku_pictures)(Item&) = nullptr;
  SkuRules sku{};
  Text (*mobile_description)(Item&) = nullptr;
  std::vector<Video> (*description_videos)(Item&) = nullptr;
  Text (*description)(Item&) = nullptr;  // the HTML; "" = none
  DescriptionRules html{};
  bool other_pictures = false;
  ReviewRules reviews{};
  Records records = Records::none;
  void (*extra)(Item&) = nullptr;  // files that only this shop has
};

Outcome run_item(const Site&, const ItemRun&);
