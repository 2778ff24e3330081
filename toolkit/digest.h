#pragma once
#include "platform/text_codec.h"

// In hexadecimal digits, with small letters.
Text md5(View bytes);
Text sha256(View bytes);
