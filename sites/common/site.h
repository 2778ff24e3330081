#pragma once
// What one shop does differently, as data and a few cuts. The engine does everything else.
#include <chrono>
#include <optional>

#include "sites/common/item.h"

struct Rewrite {
  Text from, to{};
  Case letters = Case::exact;
};
Text rewritten(Text text, const std::vector<Rewrite>&);

// How the pictures of a block stand in it. Behind a mark like `"url":"` a JSON string is read.
struct PictureCuts {
  // In front of each address. "//" at its end belongs to the address, with any scheme, and may stand as
  // "\/\/".
  Text each = "//";
  Text end = "\"";                  // "": the address ends with the piece
  Text prefix{};                    // put in front of what was cut
  std::vector<Rewrite> rewrites{};  // to the large picture
  std::vector<Text> cut_at{};       // the address ends before the first of these
  struct Name {
    Text begin{}, end = "\"";
    enum class Where {
      same,   // behind its address
      after,  // behind the next one
      before,
      nearest,  // before, the last one of several
      beside    // before, when one stands in front of the first address, else same
    } where = Where::same;
  } name{};
};
std::vector<RemotePicture> pictures(View block, const PictureCuts& = {});
// <img src="…"> for each: a description made of pictures.
Text picture_lines(const std::vector<RemotePicture>&);

struct Review {
  Text time{}, content{}, sku{}, buyer{}, later_label{}, later{};
  Text sku_in_names{};  // "": the same
  std::vector<Text> pictures{}, videos{};
};

enum class Folder {
  by_template,  // as the user set it; without that its id, else its title, and "_Kolvane"
  template_or_title,
  title,         // the title alone
  title_kolvane  // the title and "_Kolvane"
};
enum class Refs { http, src };  // every http address, or every src value of the description
enum class Accept {             // which of them are pictures, by their address
  picture_or_img,               // .jpg without .htm, .png, .gif, .jpeg, or "img" anywhere
  picture,                      // the same without "img"
  any                           // all but pages, scripts and style sheets
};
// 下图记录.txt: short, with colours by name and no description; or whole, with a row in the batch's
// 下图记录.xls.
enum class Records { none, item, item_and_batch };
enum class Names { simple, numbered };  // numbered: by the settings tt1a to tt6

struct PageFetch {
  Request (*request)(Item&) = nullptr;  // null: the link. Without an address nothing is fetched
  Text marker{};                        // "": any answer that is not empty will do
  Text will_do{};                       // after the last try a page with this mark counts, too
  int tries = 5;
  std::chrono::milliseconds first_pause{500}, pause{0};  // after the first try; after each one
  PageRequest (*browser)(Item&) = nullptr;               // asked when the marker never came …
  bool browser_first = false;                            // … or before any other request
};

struct MainRules {
  bool limit_width = true, always_jpg = false;
  bool keep_repeats = false;  // an address that comes again is a picture of its own
  std::vector<Text> skip{};   // placeholder pictures, by file name, on any host
};
struct SkuRules {
  bool limit_width = false, always_jpg = false;
  bool keep_repeats = false;   // only address and name together make a repeat
  bool number_prefix = false;  // "3_红色", unless the user wants no numbers
};

std::vector<Rewrite> attribute_rewrites();   // quotes and the real addresses of pictures that load late
std::vector<Rewrite> standard_rewrites();    // these, and lines in place of paragraphs
std::vector<Rewrite> background_rewrites();  // where pictures stand in styles, too: as backgrounds

// Both saved pages come from the shop's HTML after the rewrites. These leave schemes alone: pictures are
// fetched with the one that they have.
struct DescriptionRules {
  std::vector<Text> placeholders{};  // ends of addresses, on any host: such a src gives way to the real one
  std::vector<Rewrite> rewrites = standard_rewrites();
  std::vector<Rewrite> local_rewrites{};  // of the page with local pictures only
  bool keep_backslashes = false;          // else they go before all of these
  bool own_schemes = false;               // saved pages keep https where the shop has it; else all is http
  Refs refs = Refs::http;
  Accept accept = Accept::picture_or_img;
  Text accept_also{};              // an address that holds this is one, too
  bool picture_list = false;       // pages made of one picture line each, not of the shop's HTML
  bool size_filter_alone = false;  // also without the duplicate filter
  bool rework_maps = false;        // obeys 不下载详情页中带链接的图片
  bool each_once = false;          // an address that comes again shows the file that it has
};

bool is_picture(View address, const DescriptionRules&);   // or may be one
bool is_unwanted(const Settings&, View picture_address);  // a gif or png that the user leaves out

struct OtherRules {
  // Always in the folder 其他图片, by plain numbers, without the user's filters. These leave out gif and png
  // pictures, and what equals any picture of the item.
  bool plain = false;
};

struct ReviewRules {
  std::optional<int> (*pages)(Item&) = nullptr;  // how many there are; null: until one is empty
  std::optional<std::vector<Review>> (*page)(Item&, int number) = nullptr;  // nullopt: no answer
  std::chrono::milliseconds pause{0};
  Text video_ending = ".mp4";
  bool later_columns = false;     // 追评时间, 追评内容
  bool parts_repeat = false;      // a text that stands inside an earlier one is a repeat, too
  bool files_once = false;        // an address that comes again in another review is passed over
  std::size_t least_picture = 0;  // bytes; smaller ones are no pictures of buyers
};

// The hooks run in this order. A null hook leaves its step out.
struct Site {
  const char* key = "";              // also names the shop in the section 网址设置
  void (*prepare)(Item&) = nullptr;  // ids from the link, before the page is fetched
  PageFetch page{};
  void (*read_page)(Item&) = nullptr;  // title, id, article number, item code, shop, price
  Folder folder = Folder::by_template;
  Text (*folder_name)(Item&) = nullptr;    // wins over `folder`
  Text (*shortcut_name)(Item&) = nullptr;  // null: the title
  bool id_as_title = false;                // an empty title becomes the id once the folder has its name
  bool flat_without_kinds = false;         // no item folder unless each kind has one; main pictures then keep
                                           // the names of their addresses
  bool resumes = false;                    // what an earlier run saved is not fetched again
  Names names = Names::simple;
  std::vector<Video> (*main_videos)(Item&) = nullptr;
  std::vector<RemotePicture> (*main_pictures)(Item&) = nullptr;  // may be asked twice, so it only reads
  MainRules main{};
  std::vector<RemotePicture> (*sku_pictures)(Item&) = nullptr;
  SkuRules sku{};
  std::vector<Video> (*mobile_videos)(Item&) = nullptr;
  std::vector<RemotePicture> (*mobile_pictures)(Item&) = nullptr;
  std::vector<Video> (*description_videos)(Item&) = nullptr;
  Text (*description)(Item&) = nullptr;  // the HTML, of all sources; "" = none
  DescriptionRules html{};
  std::vector<RemotePicture> (*other_pictures)(Item&) = nullptr;  // often pictures_anywhere
  OtherRules other{};
  ReviewRules reviews{};
  Records records = Records::none;
  void (*kept)(Item&, const SavedPicture&) = nullptr;  // after each picture
  void (*extra)(Item&) = nullptr;                      // files that only this shop has
};

// Every picture address in a whole page: posters, banners, other items.
std::vector<RemotePicture> pictures_anywhere(View page);

Outcome run_item(const Site&, const ItemRun&);
