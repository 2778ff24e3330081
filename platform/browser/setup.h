#pragma once
#include "platform/text_codec.h"

// The browser's engine reads its switches only once, so this is called before the QApplication is made.
void prepare_browser();
// How the browser introduces itself. It doesn't start for this.
Text browser_name();
