#pragma once
// What one shop does differently, as data and a few cuts. The engine does everything else.
#include <chrono>

#include "sites/common/item.h"

struct Rewrite {
  Text from, to{};
  Case letters = Case::exact;
};
Text rewritten(Text text, const std::vector<Rewrite>&);

// How a block of a page or an answer lists pictures.
struct PictureCuts {
  // The text in front of each address. "//" at its end belongs to the address, with any scheme, and the page
  // may write it as "\/\/". Behind a text like `"url":"` the address is read as a JSON string.
  Text each = "//";
  Text end = "\"";                  // The text behind each address; "": the address ends with the block.
  Text prefix{};                    // It is put in front of each address.
  std::vector<Rewrite> rewrites{};  // They turn the address of a small picture into that of the large one.
  std::vector<Text> cut_at{};       // The address ends before the first of these texts.
  bool without_size = false;        // "a.jpg_60x60.jpg" becomes "a.jpg", which is the large picture.
  struct Name {
    Text begin{}, end = "\"";
    enum class Where {
      same,     // The name stands behind the picture's address …
      before,   // … or in front of it.
      nearest,  // As before; of several names the last one counts.
      beside    // As before, when a name stands in front of the block's first address, else as same.
    } where = Where::same;
  } name{};
};
std::vector<RemotePicture> pictures(View block, const PictureCuts& = {});
std::vector<RemotePicture> pictures_at(const std::vector<Text>& addresses);
// The picture of each <img> tag. The tag's alt text becomes its name.
std::vector<RemotePicture> tagged_pictures(View html);
// The colours, or other choices, that have a picture. They stand in each list of the JSON that is called
// `list`, as in {"values":[{"name":"Black","image":"//…"}]}.
std::vector<RemotePicture> choices(View json, View list, View picture, View name);
// A description made of pictures: one <img src="…"> for each.
Text picture_lines(const std::vector<RemotePicture>&);

struct Review {
  Text time{}, content{}, sku{}, buyer{}, later_label{}, later{};
  Text sku_in_names{};  // The colour as the names of files have it; "": as in `sku`.
  std::vector<Text> pictures{}, videos{};
  bool operator==(const Review&) const = default;
};

enum class Folder {
  by_template,  // As the user's template says; without a template the id, else the title, and "_Kolvane".
  template_or_title,  // As the user's template says; without a template the title.
  title,              // The title.
  title_in_names,     // The title, which also stands in the names of pictures, if the user wants that.
  title_kolvane       // The title and "_Kolvane".
};
// 下图记录.txt lists where the item's pictures came from. `item`: main pictures and colours, these by their
// names. `item_and_batch`: the description's pictures, too, and a row in the batch's table 下图记录.xls.
enum class Records { none, item, item_and_batch };
enum class Names {
  simple,    // Pictures are called 1, 2, 3 …, colours by their names.
  numbered,  // Names follow the user's settings tt1a to tt6.
  taobao     // As numbered, but pictures of descriptions are called A0 to A9, B0 …
};

// How the item's page is fetched. The client asks for it; what a shop gives only to browsers, or to who signs
// in or passes a check, comes through the built-in browser.
struct PageFetch {
  // The request for the page; null: the link itself. When it has no address, nothing is fetched. The browser
  // opens it only if it says that it is a page for people, or where `browser` tells how.
  Request (*request)(Item&) = nullptr;
  // An answer is the item's page when main_pictures finds some in it. Only where these come from another
  // answer, or the shop has none, it needs one of these texts. Take one that the page's data begin with: the
  // shop's name stands in its logins and checks, too.
  Marks marks{};
  bool (*is_there)(const Item&) = nullptr;  // Tells the page where neither main pictures nor such a text can.
  View if_missing = "商品页打开失败，链接已保留！";  // The last status where it doesn't come.
  // How the browser opens the page, where its address alone is not enough.
  PageRequest (*browser)(Item&) = nullptr;
  PageRequest (*login)(Item&) = nullptr;  // Where the user signs in, if the browser's page offers no login.
  // The user may have named a relay server. It is then asked where the site gave nothing, also for what ask()
  // wants.
  bool relay = false;
};

struct MainRules {
  bool limit_width = true, always_jpg = false;
  bool keep_repeats = false;  // An address that comes again is a picture of its own.
};
struct SkuRules {
  bool limit_width = true;  // The user's greatest width holds; many older shops leave colour pictures alone.
  bool always_jpg = false;
  bool logo_last = false;  // The width is limited after the text mark and before the logo.
  // An address that comes again with a new name is always a colour of its own. With this it is one without
  // any name, too.
  bool keep_repeats = false;
  // A number beside the colour's name, as in "3_红色", unless the user wants none. `by_side`: on the side
  // that he chose.
  enum class Number { none, front, by_side } number = Number::none;
  // The pictures of colour_gallery lie as 红色/红色_1.jpg. With this they lie beside 3_红色.jpg, as
  // 3_红色/001红色.jpg.
  bool galleries_beside_pictures = false;
};

// For shops whose saved descriptions have lines in place of paragraphs.
std::vector<Rewrite> paragraphs_as_lines();

// How the description's pictures are found and saved, and what the two saved pages show.
struct DescriptionRules {
  Text late_attribute{};  // The attribute that the shop's scripts turn into src; "": it is guessed.
  std::vector<Rewrite> rewrites{};
  std::vector<Text> cut_at{};  // Addresses of pictures end before the first of these texts.
  enum class Pages {
    html,                 // Both pages show the shop's HTML.
    picture_lines,        // Both pages show one picture in each line.
    remote_picture_lines  // The page with remote pictures shows lines, the other one the shop's HTML.
  } pages = Pages::html;
  bool own_schemes = false;  // Addresses in the pages keep their https; else all become http.
  int digits = 3;            // The names of pictures have at least as many digits.
  bool always_jpg = false;
  bool size_filter_alone = false;     // The user's least size holds without the duplicate filter, too.
  bool each_once = false;             // An address that comes again shows the file that it has already.
  bool repeats_main_pictures = true;  // The duplicate filter keeps pictures that equal a main picture.
};

struct ReviewRules {
  int (*pages)(Item&) = nullptr;  // How many pages there are; null: the list ends with empty pages.
  std::vector<Review> (*page)(Item&, int number) = nullptr;  // It reads an answer of ask().
  int empty_pages = 1;                                       // So many empty pages end the list.
  std::chrono::milliseconds pause{0};
  Text video_mark{};           // It stands behind the names of videos.
  bool later_columns = false;  // The table has the columns 追评时间 and 追评内容.
  bool later_apart = false;    // What a buyer adds later is written like a review of its own.
};

// The hooks run roughly in this order, reviews last. A null hook leaves its step out.
struct Site {
  const char* key = "";  // It names the shop, also in the user's section 网址设置.
  // The last status where the user has ticked nothing that the shop has.
  View if_unticked = "这个商店不支持下载您勾选的图片，请勾选主图等，链接已保留！";
  void (*prepare)(Item&) = nullptr;  // It reads ids from the link, before the page is fetched.
  PageFetch page{};
  // It sets the item's title, id, article number, item code, shop and price.
  void (*read_page)(Item&) = nullptr;
  Folder folder = Folder::by_template;
  Text (*folder_name)(Item&) = nullptr;    // It names the folder in place of `folder`.
  Text (*shortcut_name)(Item&) = nullptr;  // null: the shortcut is called like the item.
  bool shortcut = true;
  bool article = false;  // An article is saved whatever the user ticked, without folders for each kind.
  // The item has no folder of its own, unless the user wants one for each kind of pictures. Main pictures are
  // then called as in their addresses.
  bool beside_others = false;
  // Pictures that show no goods, on any host. A text is a part of their file names; with "/" in front it is
  // the beginning.
  std::vector<Text> placeholders{};
  // Servers that the shop's pages name, for descriptions, say, and that may want a login or show a check.
  std::vector<Text> login_hosts{};
  Names names = Names::simple;
  std::vector<Video> (*main_videos)(Item&) = nullptr;
  std::vector<RemotePicture> (*main_pictures)(Item&) = nullptr;
  MainRules main{};
  std::vector<RemotePicture> (*sku_pictures)(Item&) = nullptr;
  SkuRules sku{};
  // The pictures of a colour's own page. It is called for each colour that names such a page.
  std::vector<RemotePicture> (*colour_gallery)(Item&, const RemotePicture& colour) = nullptr;
  std::vector<Video> (*mobile_videos)(Item&) = nullptr;
  std::vector<RemotePicture> (*mobile_pictures)(Item&) = nullptr;
  std::vector<Video> (*description_videos)(Item&) = nullptr;
  Text (*description)(Item&) = nullptr;  // The HTML of the whole description; "": there is none.
  DescriptionRules description_rules{};
  std::vector<RemotePicture> (*other_pictures)(Item&) = nullptr;  // Often pictures_anywhere.
  // Other pictures lie in the folder 其他图片 and are called 1, 2, 3 …, whatever the user set. Else his
  // filters leave out gif and png pictures, and what equals another picture of the item.
  bool plain_other_pictures = false;
  ReviewRules reviews{};
  void (*extra)(Item&) = nullptr;  // It saves files that only this shop has.
  Records records = Records::none;
  Text (*record)(Item&) = nullptr;  // The text of 下图记录.txt, where the shop has a form of its own.
  void (*picture_saved)(Item&, const SavedPicture&) = nullptr;  // It is called after each picture.
};

// Every picture address in a whole page: posters, banners, other items.
std::vector<RemotePicture> pictures_anywhere(View page);
// Every address in a page or style sheet, without its query.
std::vector<RemotePicture> addresses_anywhere(View text);
// The address of the large picture. Alibaba's servers call a smaller one "a.jpg_60x60q90.jpg_.webp" or
// "a.64x64.jpg".
Text full_size(View address);
// The address of a video on the server that Alibaba's shops share.
Text alibaba_video(const Item&, View role, View id);
// The article number for shops that tell none: "NA" and the end of the id.
Text na(View id, std::size_t last = 6);

Outcome run_item(const Site&, const ItemRun&);
