#pragma once
#include "platform/text_codec.h"

// The readings of the Chinese characters, run together without tones: 风景 → fengjing. Other characters are
// left out.
Text text_to_pinyin(View text);
