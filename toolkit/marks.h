#pragma once
// The watermarks that the user wants on pictures of one kind.
#include "toolkit/picture.h"
#include "toolkit/watermark_settings.h"

struct MarkWords {  // the user chose one of them for the middle of the text
  Text title{};
  int number = 0;
};
Text middle_words(const WatermarkSettings&, const MarkWords&);
bool wants_marks(const WatermarkSettings&, PictureKind);
// What to tell the user before pictures are marked with a logo whose file can't be read; "" when all is well.
Text missing_logo(const WatermarkSettings&);
// The same for pictures that are marked alike, whatever running number they bear; "" without marks.
Text marks_digest(WatermarkSettings, PictureKind, const MarkWords&);
// With a width, the picture is made smaller between the text and the logo.
void apply_marks(Picture&, const WatermarkSettings&, PictureKind, const MarkWords&, int widest = 0);
struct Marked {
  Bytes bytes;  // as they came, if no mark is wanted
  bool left_undone = false;
};
Marked marked(Bytes picture, const WatermarkSettings&, PictureKind, const MarkWords&);
