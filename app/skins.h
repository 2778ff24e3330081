#pragma once
// The looks of the windows. They have the numbers that stand in the settings file.
#include <QPalette>

constexpr int skin_count = 6, standard_skin = 2;
void apply_skin(int number);  // An unknown number gives the standard look.
