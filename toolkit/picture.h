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

Text picture_extension(View file);  // by its first bytes; "": it is no picture
bool broken_off(View file);         // whether a picture's end is missing; false for any other file

class Picture {
 public:
  // Nullopt: the file is no picture. An animated picture can be measured, but is never changed.
  static std::optional<Picture> read(Bytes file);
  Picture(Picture&&) noexcept;
  Picture& operator=(Picture&&) noexcept;
  ~Picture();
  int width() const;
  int height() const;
  void resize_to_width(int most);  // makes a wider picture smaller; 0: no limit
  void turn_into_jpeg();           // clear parts become white
  void apply_text_watermark(const WatermarkSettings&, View middle);
  void apply_picture_watermark(const WatermarkSettings&);
  // The picture in this size, but never larger than it is, to be shown or joined with others. Null when it
  // can't be read.
  QImage image(QSize wanted) const;
  Bytes bytes();  // in the file's own format, unless another is wanted; the file itself when nothing changed
  // Whether a change was asked for, but could not be made, as with pictures that are too large or damaged. It
  // is known for sure after bytes().
  bool left_undone() const;

 private:
  struct Data;
  explicit Picture(std::unique_ptr<Data>);
  std::unique_ptr<Data> data_;
};
