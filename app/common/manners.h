#pragma once
// What holds for every window, wherever it is written: it opens as large as its content where the screen
// allows, and Enter does what it is for. On some desktops that key would press the box that has the focus
// instead.

void teach_manners();  // to all windows of the application
