#pragma once
#include "platform/files.h"

// Digests are written in hexadecimal digits with small letters.
Text md5(View bytes);
Text md5_of_text(View text);    // as a file would hold it: earlier versions noted such digests
Text md5_of_file(const Path&);  // "": the file can't be read
Text sha256(View bytes);
