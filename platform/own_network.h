#pragma once
#include "platform/text_codec.h"

// Whether a host like "192.168.1.1" or "[::1]" is this machine or in its network. Of names only "localhost"
// tells it.
bool in_own_network(View host);
