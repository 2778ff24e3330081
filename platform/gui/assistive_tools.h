#pragma once
// Screen readers and automated tests find the window, no matter which of the two started first.

void welcome_assistive_tools();      // before the application object is made
void start_accessibility_service();  // after that
