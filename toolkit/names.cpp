#include "toolkit/names.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <array>
#include <cstdint>

#include "toolkit/encoding.h"

namespace {

constexpr std::size_t npos = View::npos;

struct Change {
  View from, to = "";
  Case letters = Case::any;
};

// These signs don't stand in names as HTML would show them.
constexpr Change entity_changes[] = {
    {"\\u0026", "&"}, {"&x27;", "’"},  {"&lt;", "《"},
    {"&gt;", "》"},   {"&nbsp;", " "}, {"&amp;"},
    {"&amp"},         {"*", "X"},      {"&quot;", "'", Case::exact},
    {"&42;", "X"},    {"&deg;", "度"},
};

// The order matters: a later entry sees what an earlier one left.
constexpr Change title_changes[] = {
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

// Spaces and marks that nobody sees would tell two equal names apart.
bool is_unseen(UChar32 c) {
  return c < 0 || u_isISOControl(c) || u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) ||
         (u_isUWhiteSpace(c) && c != U' ' && c != U'　');
}

// Emoji are joined to a family, and letters of some languages get their shape, by marks that nobody sees.
// Behind a character that GBK has they change nothing.
bool changes_another(UChar32 c) {
  const int kind = u_getIntPropertyValue(c, UCHAR_GRAPHEME_CLUSTER_BREAK);
  return kind == U_GCB_EXTEND || kind == U_GCB_ZWJ;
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

// The rest is left for numbers that are put behind the name: 150 in GBK are up to 225 of the 255 bytes that
// file systems take.
Text short_enough(View name) {
  constexpr std::size_t most = 150, longest_extension = 5;
  if (gbk_length(name) <= most) return Text(name);
  const View ending = name.substr(std::min(name.rfind('.'), name.size()));
  const View extension = gbk_length(ending) <= longest_extension ? ending : View{};
  return shorten(name, most - gbk_length(extension)).append(extension);
}

Text valid_name(View name) {
  const Text cut = short_enough(without_outer_dots(strip_file_name_characters(name)));
  const Text result(without_outer_dots(cut));  // the shorter name may end with a blank
  return is_device(result) ? "_" + result : result;
}

// What the address says about the kind of its file; "" when it says nothing.
Text extension_candidate(View url) {
  if (contains(url, ".jpeg&")) return "jpg";
  if (contains(url, ".gif&")) return "gif";
  if (contains(url, "mmbiz_")) return text_between_markers(url, "mmbiz_", "/");
  const Text plain = replace(url.substr(0, url.find_first_of("?#")), ".dpg", "", Case::any);
  const View name = View(plain).substr(plain.rfind('/') + 1);
  const std::size_t dot = name.rfind('.');
  return dot == npos ? Text{} : Text(name.substr(dot + 1));
}

}  // namespace

Text title_to_file_name(View title) {
  Text name = decode_numeric_entities(title);
  for (const Change& change : entity_changes) name = replace(name, change.from, change.to, change.letters);
  name = decode_entities(name);
  for (const Change& change : title_changes) name = replace(name, change.from, change.to, change.letters);
  return trim(shorten(strip_file_name_characters(trim(name)), 70));
}

Text strip_file_name_characters(View text) {
  Text result;
  View latest;  // of the characters that stay
  const auto size = static_cast<std::int32_t>(text.size());
  for (std::int32_t begin = 0, end = 0; begin < size; begin = end) {
    UChar32 c = 0;
    U8_NEXT(text.data(), end, size, c);
    const View character =
        text.substr(static_cast<std::size_t>(begin), static_cast<std::size_t>(end - begin));
    if (is_unseen(c) && !(changes_another(c) && !fits_gbk(latest))) continue;
    if (View("/\\*?:<>|\"").find(character) == npos) result += latest = character;
  }
  return result;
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
