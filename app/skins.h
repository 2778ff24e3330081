#pragma once
// The looks of the windows, numbered as in the settings file.
#include <QPalette>

constexpr int skin_count = 6, standard_skin = 2;
void apply_skin(int number);  // another number: the standard look
