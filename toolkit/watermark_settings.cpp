#include "toolkit/watermark_settings.h"

#include <algorithm>

#include "toolkit/links.h"
#include "toolkit/text.h"

namespace {

constexpr View section = "下图水印";
constexpr int most = 0xFFFFFF;  // the largest colour; no picture is larger, and sums stay in range

using Blend = WatermarkSettings::Blend;
using Middle = WatermarkSettings::Middle;

// The edge from which a mark's distance counts.
struct Edge {
  bool& far;
  View near_name, far_name;
};
Edge left_or_right(bool& from_right) {
  return {from_right, "左边", "右边"};
}
Edge top_or_bottom(bool& from_bottom) {
  return {from_bottom, "顶边", "底边"};
}

Middle middle(View value) {
  if (value.empty() || value == "c") return Middle::nothing;
  return value == "b" ? Middle::line_number : Middle::title;
}
Blend blend(View value) {
  if (value == "a") return Blend::cover;
  return value == "b" ? Blend::darken : Blend::white_is_clear;
}

void take(View value, bool& field) {
  field = value == "是";
}
void take(View value, int& field) {
  field = static_cast<int>(std::clamp<double>(number(value), -most, most));
}
void take(View value, Text& field) {
  field = value;
}
void take(View value, Path& field) {
  field = path_from_text(value);
}
void take(View value, Blend& field) {
  field = blend(value);
}
void take(View value, Middle& field) {
  field = middle(value);
}
void take(View value, const Edge& edge) {
  edge.far = value != edge.near_name;
}

Text stored(bool field) {
  return field ? "是" : "否";
}
Text stored(int field) {
  return std::to_string(field);
}
Text stored(const Text& field) {
  return field;
}
Text stored(const Path& field) {
  return path_in_gbk(field);
}
template <class Choice>
requires std::is_enum_v<Choice> Text stored(Choice field) {
  return Text(1, static_cast<char>('a' + static_cast<int>(field)));
}
Text stored(const Edge& edge) {
  return Text(edge.far ? edge.far_name : edge.near_name);
}

// Calls visit(key, field) for every key, so that reading and writing can't drift apart.
template <class Visit>
void each_value(WatermarkSettings& s, Visit&& visit) {
  visit("左边", s.picture_place.x), visit("顶边", s.picture_place.y);
  visit("图片左右", left_or_right(s.picture_place.from_right));
  visit("图片上下", top_or_bottom(s.picture_place.from_bottom));
  visit("文字左右", left_or_right(s.text_place.from_right));
  visit("文字上下", top_or_bottom(s.text_place.from_bottom));
  visit("主图水印", s.picture.main), visit("属性图水印", s.picture.sku);
  visit("详情图水印", s.picture.description), visit("开启图片水印", s.picture.on);
  visit("水印文件", s.picture_file), visit("水印宽度", s.picture_width), visit("水印高度", s.picture_height);
  visit("图片品质", s.quality), visit("水印模式", s.blend);
  visit("开启文字水印", s.text.on), visit("文字主图水印", s.text.main);
  visit("文字属性图水印", s.text.sku), visit("文字详情图水印", s.text.description);
  visit("文字水印内容左", s.text_left), visit("文字水印内容右", s.text_right);
  visit("文字水印内容中", s.text_middle);
  visit("文字左边", s.text_place.x), visit("文字顶边", s.text_place.y);
  visit("字体", s.font), visit("字号", s.font_size), visit("颜色", s.colour);
  visit("启动水印图过滤", s.size_filter);
  visit("过滤水印宽", s.least_width), visit("过滤水印高", s.least_height);
}

}  // namespace

bool WatermarkSwitches::on_for(PictureKind kind) const {
  switch (kind) {
    case PictureKind::main:
      return on && main;
    case PictureKind::sku:
      return on && sku;
    case PictureKind::description:
      return on && description;
    default:
      return false;
  }
}

WatermarkSettings read_watermark_settings(const SettingsFile& file) {
  WatermarkSettings settings;
  each_value(settings, [&](View key, auto&& field) { take(file.read(section, key, stored(field)), field); });
  if (settings.quality < 1) settings.quality = WatermarkSettings().quality;
  if (settings.font_size < 1) settings.font_size = WatermarkSettings().font_size;
  settings.quality = std::min(settings.quality, 100);
  settings.colour = std::clamp(settings.colour, 0, 0xFFFFFF);
  return settings;
}

void store_watermark_settings(WatermarkSettings settings, SettingsFile& file) {
  each_value(settings, [&](View key, auto&& field) { file.write(section, key, stored(field)); });
}

Text in_one_text(WatermarkSettings settings) {
  // Earlier versions cut colours here. Pictures without a text look as they did, and aren't fetched again.
  if (!settings.text.on) settings.colour = std::min(settings.colour, 1'000'000);
  Text text;
  each_value(settings, [&](View, auto&& field) { text += stored(field) + "\n"; });
  return text;
}
