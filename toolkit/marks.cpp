/*
 * Decides which watermarks a kind of picture gets and puts them on. marked() takes a file's bytes
 * through reading, apply_marks and packing again, and hands them back unchanged when no mark is
 * wanted or they can't be read. marks_digest boils the same settings down to a text for comparing.
 */
#include "toolkit/marks.h"

#include "toolkit/digest.h"

static Text middle_words(const WatermarkSettings& settings, const MarkWords& words) {
  const bool by_number = settings.text_middle == WatermarkSettings::Middle::line_number;
  return by_number ? std::to_string(words.number) : words.title;
}

bool wants_marks(const WatermarkSettings& settings, PictureKind kind) {
  return settings.text_on(kind) || settings.picture_on(kind);
}

Text missing_logo(const WatermarkSettings& settings) {
  const Path& file = settings.picture_file;
  const bool is_there = file.empty() || Picture::read(read_file(file).value_or(""));
  return is_there || !settings.picture.on_for_any() ? Text() : "找不到水印文件：" + to_text(file);
}

Text marks_digest(WatermarkSettings settings, PictureKind kind, const MarkWords& words) {
  if (!wants_marks(settings, kind)) return {};
  // Only whether the mark is on for this kind is kept, so kinds with equal marks can share a
  // digest.
  settings.text = {.on = settings.text_on(kind)};
  settings.picture = {.on = settings.picture_on(kind)};
  settings.picture_file = md5_of_file(settings.picture_file);  // another logo may have the old one's name
  const bool with_title = settings.text_middle == WatermarkSettings::Middle::title;
  return md5_of_text(in_one_text(settings) + (with_title ? words.title : Text{}));
}

// Each mark is placed by the size at its turn. With 2000 pixels reduced to 800, the text is laid
// out for 2000 and drawn at 0.4, while the logo and its size filter go by 800.
void apply_marks(Picture& picture, const WatermarkSettings& settings, PictureKind kind,
                 const MarkWords& words, int widest) {
  if (settings.text_on(kind)) picture.apply_text_watermark(settings, middle_words(settings, words));
  picture.resize_to_width(widest);
  if (settings.picture_on(kind)) picture.apply_picture_watermark(settings);
}

Marked marked(Bytes bytes, const WatermarkSettings& settings, PictureKind kind, const MarkWords& words) {
  if (!wants_marks(settings, kind)) return {std::move(bytes)};
  std::optional<Picture> picture = Picture::read(bytes);
  if (!picture) return {std::move(bytes), true};
  apply_marks(*picture, settings, kind, words);
  // Braces evaluate from left to right, and bytes() must come first, because it may still set
  // left_undone.
  return {picture->bytes(), picture->left_undone()};
}
