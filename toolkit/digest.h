#pragma once
#include "platform/text_codec.h"

Text md5(View bytes);  // 32 hexadecimal digits in small letters
