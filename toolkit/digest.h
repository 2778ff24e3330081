#pragma once
#include "platform/text_codec.h"

Text md5_hex(View bytes);  // 32 digits, the letters as capitals
