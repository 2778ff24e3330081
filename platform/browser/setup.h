#pragma once
// The browser's engine reads its switches only once, so this is called before the QApplication is made.
void prepare_browser();
