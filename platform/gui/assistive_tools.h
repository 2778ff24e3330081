#pragma once
// Lets screen readers and automated tests find the window, whether they start before the program or after it.

void welcome_assistive_tools();      // to be called before the QApplication is made
void start_accessibility_service();  // to be called when the QApplication is there
