#include "toolkit/names.h"

#include <algorithm>
#include <array>

#include "toolkit/encoding.h"

namespace {

constexpr std::size_t npos = View::npos;

struct Change {
  View from, to = "";
  Case letters = Case::any;
};

// The order matters: a later entry sees what an earlier one left.
constexpr Change title_changes[] = {
    {"\\u0026", "&"},
    {"&x27;", "’"},
    {"&lt;", "《"},
    {"&gt;", "》"},
    {"&nbsp;", " "},
    {"&amp;"},
    {"&amp"},
    {"*", "X"},
    {"&quot;", "'", Case::exact},
    {"&42;", "X"},
    {"&deg;", "度"},
    // What shops add to their titles.
    {"-淘宝网"},
    {"-天猫Tmall.com"},
    {"- 顺丰优选sfbest.com"},
    {"海尔商城"},
    {" 报价 规格参数 评价"},
    {" 报价_参数_怎么样"},
    {"-九机网"},
    {"价格_品牌_图片_评论"},
    {"【品牌 价格 行情 评价 图片】"},
    {"【价格 图片 正品 报价】"},
    {"【价格 特卖 图片100%正品】"},
    {"【价格,正品,报价】"},
    {"【价格，正品，报价】"},
    {"【行情 报价 价格 评测】"},
    {"【图片 价格 品牌 报价】"},
    {"【图片 价格 品牌 报价 评测】"},
    {"【全球购】"},
    {"【报价 参数 功能 性能 图片 怎么样】"},
    {"-  -"},
    {" - "},
    {"虹领巾团购"},
    {"虹领巾"},
    {"，"},
    {"【价格 评价 图片】"},
    {"-天猫超市-天猫Tmall.com-上天猫，就购了-上天猫，就够了"},
    {"【天猫超市】"},
    {" - 美丽说"},
    {"尽在阿里巴巴"},
    {"尽在阿里巴"},
    {"尽在阿里"},
    {"- 阿里巴巴"},
    {"阿里巴巴"},
    {"亚马逊中国"},
    {"Amazon.co.jp: "},
    {":通販"},
    {" at Amazon Women’s Clothing store:"},
    {"alitrip"},
    {"-tmall.hk天猫国际"},
    {"-tmall.com天猫"},
    {"-京东"},
    {" - 京东"},
    {"Aliexpress.com : Buy"},
    {"| Alibaba Group"},
    // What a name may not hold, or should not.
    {"/", "-"},
    {"\\", "＼"},
    {"*", "X"},
    {"<"},
    {":"},
    {">"},
    {"?"},
    {"|"},
    {"_洋码头海外购物"},
    {"\r\n"},
    {"..."},
    {".."},
    {"Φ"},
    {"#"},
    {"(", " "},
    {")"},
    {"【图片 价格 品牌 报价】"},
    {"\""},
    {"%20", "_"},
    {"%"},
    {"："},
    {"\r"},
    {"　"},
    {","},
    {"'", "’"},
    {"\t"},
    {"\n"},
};

Text without_characters(View text, View unwanted) {
  Text result;
  while (!text.empty()) {
    const View c = first_character(text);
    if (c.size() == 2 || unwanted.find(c) == npos) result += c;
    text.remove_prefix(c.size());
  }
  return result;
}

// Names that mean a device on Windows, with any extension.
bool is_device(View name) {
  const Text stem = trim(before(name, "."));
  const bool numbered = stem.size() == 4 && stem[3] >= '0' && stem[3] <= '9';
  for (View device : {"con", "prn", "aux", "nul"})
    if (stem.size() == 3 && begins_with(stem, device)) return true;
  return numbered && (begins_with(stem, "com") || begins_with(stem, "lpt"));
}

View without_outer_dots(View name) {
  const std::size_t first = std::min(name.find_first_not_of(". "), name.size());
  return name.substr(first, name.find_last_not_of(". ") + 1 - first);
}

// File systems take names of 255 bytes, and a Chinese character has two bytes here but three there. The rest
// is left for numbers that are put behind the name.
Text short_enough(View name) {
  constexpr std::size_t most = 150, longest_extension = 5;
  if (name.size() <= most) return Text(name);
  const std::size_t dot = name.rfind('.');
  const View extension = dot != npos && name.size() - dot <= longest_extension ? name.substr(dot) : View{};
  return shorten(name, most - extension.size()).append(extension);
}

Text valid_name(View name) {
  // The conversion makes "?" of half a character. It could join the next byte, once a forbidden character
  // between them is gone.
  Text plain = strip_file_name_characters(utf8_to_gbk(gbk_to_utf8(name)));
  std::erase_if(plain, [](char c) { return static_cast<unsigned char>(c) < 0x20 || c == 0x7F; });
  const Text cut = short_enough(without_outer_dots(plain));
  const Text result(without_outer_dots(cut));  // the shorter name may end with a blank
  return is_device(result) ? "_" + result : result;
}

// What the address says about the kind of its file; "" when it says nothing.
Text extension_candidate(View url) {
  if (contains(url, ".jpeg&")) return "jpg";
  if (contains(url, ".gif&")) return "gif";
  if (contains(url, "/mmbiz_")) return text_between_markers(url, "/mmbiz_", "/");
  const Text plain = replace(url.substr(0, url.find_first_of("?#")), ".dpg", "", Case::any);
  const View name = View(plain).substr(plain.rfind('/') + 1);
  const std::size_t dot = name.rfind('.');
  return dot == npos ? Text{} : Text(name.substr(dot + 1));
}

}  // namespace

Text title_to_file_name(View title) {
  Text name = decode_numeric_entities(title);
  for (const Change& change : title_changes) name = replace(name, change.from, change.to, change.letters);
  return trim(shorten(strip_file_name_characters(trim(name)), 70));
}

Text strip_file_name_characters(View text) {
  return without_characters(text, "/\\\t*?:<>|\"");
}

Text safe_name(View name, View fallback) {
  const Text valid = valid_name(name), ending = "." + valid;
  // A name like ".jpg" has lost its dot, and is an ending without a name.
  const bool only_ending = name.ends_with(ending) && picture_extension_from_url(ending) == ending;
  if (!valid.empty() && !only_ending) return valid;
  Text other = valid_name(fallback);
  if (other.empty()) other = "_";
  return only_ending && !other.ends_with(ending) ? other + ending : other;
}

namespace {

// The file's extension with its dot; "": it is none of `kinds`.
template <std::size_t count>
Text extension_among(const std::array<View, count>& kinds, View url) {
  const Text candidate = extension_candidate(url);
  const bool known = std::any_of(kinds.begin(), kinds.end(), [&](View kind) {
    return kind.size() == candidate.size() && begins_with(candidate, kind);
  });
  return known ? "." + candidate : Text{};
}

constexpr std::array<View, 11> picture_kinds{"jpg", "jpeg", "png",  "gif",  "webp", "bmp",
                                             "tif", "tiff", "avif", "heic", "jfif"};
constexpr std::array<View, 12> video_kinds{"mp4",  "flv", "mov", "avi", "wmv",  "mkv",
                                           "webm", "m4v", "3gp", "mpg", "mpeg", "m3u8"};

}  // namespace

Text picture_extension_from_url(View url) {
  const Text picture = extension_among(picture_kinds, url), video = extension_among(video_kinds, url);
  return !picture.empty() ? picture : !video.empty() ? video : ".jpg";
}

Text video_extension_from_url(View url) {
  const Text video = extension_among(video_kinds, url);
  return video.empty() ? ".mp4" : video;
}
