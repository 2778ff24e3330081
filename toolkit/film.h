#pragma once
#include "platform/files.h"

// Whether the end of a film is missing, as the lengths of its parts tell. False for a file that is neither
// MP4 nor FLV.
bool film_broken_off(const Path&);
