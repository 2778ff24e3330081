#pragma once
#include "platform/text_codec.h"

// Whether a host such as "192.168.1.1" or "[::1]" is this machine or in its network. Names aren't looked up:
// only "localhost" is known.
bool in_own_network(View host);
