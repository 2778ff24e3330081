#pragma once
// The section "下图水印" of the settings file, as plain values.
#include "platform/settings_file.h"

enum class PictureKind { main, sku, description, mobile, other, review };

struct WatermarkSwitches {
  bool on = false, main = false, sku = false, description = false;
  bool on_for(PictureKind) const;
  bool on_for_any() const { return on && (main || sku || description); }
};

// Offsets from the left and the top edge are positions on a preview of 400 × 400 pixels, those from the right
// and the bottom edge are margins in pixels of the picture.
struct WatermarkPlace {
  int x = 0, y = 0;
  bool from_right = false, from_bottom = false;
};

struct WatermarkSettings {
  enum class Middle { title, line_number, nothing };
  enum class Blend { cover, darken, white_is_clear };

  WatermarkSwitches text{}, picture{};
  bool text_on(PictureKind kind) const { return text.on_for(kind); }
  bool picture_on(PictureKind kind) const { return picture.on_for(kind); }

  // Pictures that are narrower or lower than the least width or height get no marks.
  bool size_filter = false;
  int least_width = 500, least_height = 50;
  int quality = 75;

  Text text_left{}, text_right{};
  Middle text_middle = Middle::nothing;
  Text font{};
  int font_size = 36;  // in points at 96 dots per inch
  int colour = 0;      // red in the low byte, then green, then blue
  WatermarkPlace text_place{.x = 10, .y = 60};

  Path picture_file{};
  int picture_width = 0, picture_height = 0;  // 0: as large as the file's picture
  Blend blend = Blend::white_is_clear;
  WatermarkPlace picture_place{};
};

WatermarkSettings read_watermark_settings(const SettingsFile&);
Text in_one_text(WatermarkSettings);  // it differs when any setting does that shows
void store_watermark_settings(WatermarkSettings, SettingsFile&);  // in memory, until the file is saved
