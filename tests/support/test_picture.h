#pragma once
#include "platform/text_codec.h"

// A JPEG in one colour. Another name gives other bytes.
Bytes test_picture(int width, int height, View name = {});
// In printers' colours: cyan, magenta, yellow and black.
Bytes test_picture_in_red_ink(int width, int height);
