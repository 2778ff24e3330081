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
  bool without_size = false;        // "a.jpg_60x60.jpg" is a.jpg in a smaller size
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
std::vector<RemotePicture> pictures_at(const std::vector<Text>& addresses);
std::vector<RemotePicture> tagged_pictures(View html);  // what each <img> shows, named by its alt
// Colours and the like that have a picture, from each list of this name in the JSON:
// {"values":[{"name":"Black","image":"//…"}]}
std::vector<RemotePicture> choices(View json, View list, View picture, View name);
// <img src="…"> for each: a description made of pictures.
Text picture_lines(const std::vector<RemotePicture>&);

struct Review {
  Text time{}, content{}, sku{}, buyer{}, later_label{}, later{};
  Text sku_in_names{};  // "": the same
  std::vector<Text> pictures{}, videos{};
  bool operator==(const Review&) const = default;
};

enum class Folder {
  by_template,  // as the user set it; without that its id, else its title, and "_Kolvane"
  template_or_title,
  title,           // the title alone
  title_in_names,  // the same, and in the names of pictures where the user wants the folder's name there
  title_kolvane    // the title and "_Kolvane"
};
// What the user's marks on pictures show as the title: of a few shops the id in its place.
enum class MarkTitle { own, own_or_id, none };
// 下图记录.txt: short, with colours by name and no description; or whole, with a row in the batch's
// 下图记录.xls.
enum class Records { none, item, item_and_batch };
enum class Names {
  simple,    // 1, 2 … and colours by name
  numbered,  // by the settings tt1a to tt6
  taobao     // the same, with the codes A0 to B9 for descriptions
};

struct PageFetch {
  Request (*request)(Item&) = nullptr;      // null: the link. Without an address nothing is fetched
  Text marker{};                            // "": any answer that is not empty will do
  Text newer_marker{};                      // that the shop's newer pages have in its place
  Text second_marker{};                     // from the second try on a page with this one counts, too
  PageRequest (*browser)(Item&) = nullptr;  // asked when the marker never came …
  bool browser_first = false;               // … or before any other request …
  bool (*wall)(View page) = nullptr;        // … or at once, when this says that a login or a check came
  PageRequest (*login)(Item&) = nullptr;    // where the user signs in, if the browser's page offers no login
  bool relay = false;  // asked before the browser, where the user has named one; also by ask()
};

struct MainRules {
  bool limit_width = true, always_jpg = false;
  bool keep_repeats = false;  // an address that comes again is a picture of its own
};
struct SkuRules {
  bool limit_width = true;  // as the user wants it; many older shops leave them as they are
  bool always_jpg = false;
  bool logo_last = false;  // the width limit comes between the text mark and the logo
  // An address that comes again with a new name is a colour of its own. This: also without any name.
  bool keep_repeats = false;
  // Beside the name, unless the user wants no numbers: "3_红色", or on the side that he chose.
  enum class Number { none, front, by_side } number = Number::none;
  // Those of colour_gallery lie as 红色/红色_1.jpg; or, beside 3_红色.jpg, as 3_红色/001红色.jpg.
  bool galleries_beside_pictures = false;
};

std::vector<Rewrite> paragraphs_as_lines();  // as older shops have them in the saved pages

// Of the pictures of the description, and of the two pages that show it.
struct DescriptionRules {
  Text late_attribute{};  // which the shop's scripts turn into src; "": it is guessed
  std::vector<Rewrite> rewrites{};
  std::vector<Text> cut_at{};  // pictures' addresses end before the first of these
  enum class Pages {
    html,                 // the shop's HTML
    picture_lines,        // one line for each picture
    remote_picture_lines  // only in the page with remote pictures
  } pages = Pages::html;
  bool own_schemes = false;  // they keep https where the shop has it; else all is http
  int digits = 3;            // of the pictures' names
  bool always_jpg = false;
  bool size_filter_alone = false;     // also without the duplicate filter
  bool each_once = false;             // an address that comes again shows the file that it has
  bool repeats_main_pictures = true;  // the duplicate filter leaves them in
};

struct OtherRules {
  // Always in the folder 其他图片, by plain numbers, without the user's filters. These leave out gif and png
  // pictures, and what equals any picture of the item.
  bool plain = false;
};

struct ReviewRules {
  int (*pages)(Item&) = nullptr;                             // how many there are; null: until some are empty
  std::vector<Review> (*page)(Item&, int number) = nullptr;  // from an answer of ask()
  int empty_pages = 1;                                       // that end the list
  std::chrono::milliseconds pause{0};
  Text video_mark{};           // behind the names of videos
  bool later_columns = false;  // 追评时间, 追评内容
  bool later_apart = false;    // what a buyer adds later is told like a review of its own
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
  bool shortcut = true;
  bool article = false;        // saved whatever is ticked, straight into the item folder
  bool beside_others = false;  // no item folder unless each kind has one; main pictures then keep the names
                               // of their addresses
  MarkTitle mark_title = MarkTitle::own;
  bool long_pause = false;  // ten times the user's pause before the next link
  // Pictures without worth, on any host: by a part of their file names, or with "/" by how these begin.
  std::vector<Text> placeholders{};
  // Servers of descriptions and the like that its pages name, and that may want a login or show a check.
  std::vector<Text> login_hosts{};
  Names names = Names::simple;
  std::vector<Video> (*main_videos)(Item&) = nullptr;
  std::vector<RemotePicture> (*main_pictures)(Item&) = nullptr;
  MainRules main{};
  std::vector<RemotePicture> (*sku_pictures)(Item&) = nullptr;
  SkuRules sku{};
  // The pictures of a colour's own page, asked for each colour that names one.
  std::vector<RemotePicture> (*colour_gallery)(Item&, const RemotePicture& colour) = nullptr;
  std::vector<Video> (*mobile_videos)(Item&) = nullptr;
  std::vector<RemotePicture> (*mobile_pictures)(Item&) = nullptr;
  std::vector<Video> (*description_videos)(Item&) = nullptr;
  Text (*description)(Item&) = nullptr;  // the HTML, of all sources; "" = none
  DescriptionRules description_rules{};
  std::vector<RemotePicture> (*other_pictures)(Item&) = nullptr;  // often pictures_anywhere
  OtherRules other{};
  ReviewRules reviews{};
  void (*extra)(Item&) = nullptr;  // files that only this shop has; before the reviews, which take longest
  Records records = Records::none;
  Text (*record)(Item&) = nullptr;                              // 下图记录.txt in the shop's own form
  void (*picture_saved)(Item&, const SavedPicture&) = nullptr;  // after each one
};

// Every picture address in a whole page: posters, banners, other items.
std::vector<RemotePicture> pictures_anywhere(View page);
// Every address in a page or style sheet, without its query.
std::vector<RemotePicture> addresses_anywhere(View text);
// Of a picture in a smaller size on Alibaba's servers, as "a.jpg_60x60q90.jpg_.webp" or "a.64x64.jpg".
Text full_size(View address);
// Of a video on the server that Alibaba's shops share.
Text alibaba_video(const Item&, View role, View id);
// "NA" and the end of the id: the article number of shops that tell none.
Text na(View id, std::size_t last = 6);

Outcome run_item(const Site&, const ItemRun&);
