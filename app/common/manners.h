#pragma once
// Gives every window of the program the same manners, wherever the window is written. It opens as large as
// its content where the screen allows, and Enter presses its default button, where some desktops would press
// the box that has the focus.

void teach_manners();
