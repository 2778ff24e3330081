#pragma once
// Gives every window of the program the same manners, wherever the window is written:
// - It opens as large as its content where the screen allows.
// - Enter presses the button that has the focus, else the window's default one.
// - The second click of a double click does nothing to what the first one has brought.
// - The wheel turns numbers, choices and sliders only after a click into them.
// - A typed number that is too large becomes the largest one.

void teach_manners();
