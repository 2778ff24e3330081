#pragma once
#include "platform/files.h"

// The text of a launcher file as desktops read it, in UTF-8.
Bytes launcher(View name, View comment, const Path& program, const Path& icon);
// Puts the launcher of the running program on the user's desktop and into his menu of programs.
bool make_shortcuts(View name, View comment, const Path& icon);
