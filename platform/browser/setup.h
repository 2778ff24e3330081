#pragma once
// The browser engine reads its switches once: call this before the QApplication is made.
void prepare_browser();
