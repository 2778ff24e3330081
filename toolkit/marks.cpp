#include "toolkit/marks.h"

Text middle_words(const WatermarkSettings& settings, const MarkWords& words) {
  const bool by_number = settings.text_middle == WatermarkSettings::Middle::line_number;
  return by_number ? std::to_string(words.number) : words.title;
}

bool wants_marks(const WatermarkSettings& settings, PictureKind kind) {
  return settings.text_on(kind) || settings.picture_on(kind);
}

void apply_marks(Picture& picture, const WatermarkSettings& settings, PictureKind kind,
                 const MarkWords& words, int widest) {
  if (settings.text_on(kind)) picture.apply_text_watermark(settings, middle_words(settings, words));
  picture.resize_to_width(widest);
  if (settings.picture_on(kind)) picture.apply_picture_watermark(settings);
}

Marked marked(Bytes bytes, const WatermarkSettings& settings, PictureKind kind, const MarkWords& words) {
  if (!wants_marks(settings, kind)) return {std::move(bytes)};
  std::optional<Picture> picture = Picture::read(bytes);
  if (!picture) return {std::move(bytes)};
  apply_marks(*picture, settings, kind, words);
  return {picture->bytes(), picture->too_large()};
}
