#pragma once
#include "platform/files.h"

// In hexadecimal digits, with small letters.
Text md5(View bytes);
Text md5_of_file(const Path&);  // "": it can't be read
Text sha256(View bytes);
