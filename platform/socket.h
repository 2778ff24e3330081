#pragma once
// For a server that speaks no HTTP.
#include <stop_token>

#include "platform/text_codec.h"

// One text, and the connection is closed. False when nobody took it.
bool send_text(const Text& host, int port, View text, std::stop_token stop);
