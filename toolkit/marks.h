#pragma once
// The watermarks that the user wants on pictures of one kind.
#include "toolkit/picture.h"
#include "toolkit/watermark_settings.h"

// What may stand in the middle of the text mark: the user chooses the title, the line's number or nothing.
struct MarkWords {
  Text title{};
  int number = 0;
};
bool wants_marks(const WatermarkSettings&, PictureKind);
// What to tell the user before pictures are marked with a logo whose file can't be read; "" when all is well.
Text missing_logo(const WatermarkSettings&);
// A text that is the same for all pictures that get the same marks, whatever their number; "": they get none.
Text marks_digest(WatermarkSettings, PictureKind, const MarkWords&);
// The text mark is drawn first, then the picture is reduced to the width `widest`, then the logo is drawn. 0:
// the picture keeps its width.
void apply_marks(Picture&, const WatermarkSettings&, PictureKind, const MarkWords&, int widest = 0);
struct Marked {
  Bytes bytes;  // unchanged, if no mark is wanted
  bool left_undone = false;
};
Marked marked(Bytes picture, const WatermarkSettings&, PictureKind, const MarkWords&);
