#include "toolkit/watermark_settings.h"

#include <algorithm>

#include "toolkit/text.h"

namespace {

constexpr int most = 1'000'000;  // no picture is larger, and sums of such numbers stay in range

class Section {
 public:
  explicit Section(const SettingsFile& file) : file_(file) {}
  Text text(View key, View when_missing = {}) const { return file_.read("下图水印", key, when_missing); }
  bool yes(View key) const { return text(key) == "是"; }
  int whole(View key, View when_missing = {}) const {
    return static_cast<int>(std::clamp<double>(number(text(key, when_missing)), -most, most));
  }

 private:
  const SettingsFile& file_;
};

WatermarkSettings::Middle middle(View value) {
  if (value.empty() || value == "c") return WatermarkSettings::Middle::nothing;
  return value == "b" ? WatermarkSettings::Middle::line_number : WatermarkSettings::Middle::title;
}

WatermarkSettings::Blend blend(View value) {
  if (value == "a") return WatermarkSettings::Blend::cover;
  return value == "b" ? WatermarkSettings::Blend::darken : WatermarkSettings::Blend::white_is_clear;
}

int at_least_one(int value, int otherwise) {
  return value < 1 ? otherwise : value;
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
  const Section section(file);
  return {
      .text = {section.yes("开启文字水印"), section.yes("文字主图水印"), section.yes("文字属性图水印"),
               section.yes("文字详情图水印")},
      .picture = {section.yes("开启图片水印"), section.yes("主图水印"), section.yes("属性图水印"),
                  section.yes("详情图水印")},
      .size_filter = section.yes("启动水印图过滤"),
      .least_width = section.whole("过滤水印宽", "500"),
      .least_height = section.whole("过滤水印高", "50"),
      .quality = std::min(at_least_one(section.whole("图片品质"), 75), 100),
      .text_left = section.text("文字水印内容左"),
      .text_right = section.text("文字水印内容右"),
      .text_middle = middle(section.text("文字水印内容中")),
      .font = section.text("字体"),
      .font_size = at_least_one(section.whole("字号"), 36),
      .colour = static_cast<int>(std::clamp<double>(number(section.text("颜色")), 0, 0xFFFFFF)),
      .text_place = {section.whole("文字左边", "10"), section.whole("文字顶边", "60"),
                     section.text("文字左右", "左边") != "左边", section.text("文字上下", "顶边") != "顶边"},
      .picture_file = to_path(section.text("水印文件")),
      .picture_width = section.whole("水印宽度"),
      .picture_height = section.whole("水印高度"),
      .blend = blend(section.text("水印模式")),
      .picture_place = {section.whole("左边"), section.whole("顶边"),
                        section.text("图片左右", "左边") != "左边",
                        section.text("图片上下", "顶边") != "顶边"},
  };
}
