#pragma once
#include "platform/files.h"

// A film's end is missing, as its own parts tell. False for what is no MP4 and no FLV.
bool film_broken_off(const Path&);
