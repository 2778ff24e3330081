#pragma once
#include "platform/text_codec.h"

// The readings of the Chinese characters, run together without tones: 风景 → fengjing. All else is left out.
Text text_to_pinyin(View text);
