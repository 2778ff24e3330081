#pragma once
// A picture is decoded once, changed, and encoded once, in memory. Several threads can work
// on pictures at once. Marks need a QGuiApplication, which knows the fonts.
#include <memory>
#include <optional>

#include "platform/files.h"

class QImage;
class QSize;

// The section "下图水印" of the settings.
struct WatermarkSettings;

bool broken_off(View file);  // its end is missing. False for what is no picture

class Picture {
 public:
  static std::optional<Picture> read(Bytes file);  // empty: no picture. Animated: measured, never changed
  Picture(Picture&&) noexcept;
  Picture& operator=(Picture&&) noexcept;
  ~Picture();
  int width() const;
  int height() const;
  void resize_to_width(int most);  // only when it is wider; 0: no limit
  void apply_text_watermark(const WatermarkSettings&, View middle);
  void apply_picture_watermark(const WatermarkSettings&);
  // To be shown or joined: stretched to this size, but never larger than it is. Null when it can't be read.
  QImage image(QSize wanted) const;
  Bytes bytes();  // in the kind it came in; the fetched bytes when nothing changed
  // Then: a change was asked and left undone, for the picture is too large or damaged.
  bool left_undone() const;

 private:
  struct Data;
  explicit Picture(std::unique_ptr<Data>);
  std::unique_ptr<Data> data_;
};
