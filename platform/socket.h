#pragma once
// Sends a text to a server that speaks no HTTP.
#include <stop_token>

#include "platform/text_codec.h"

// The connection is closed behind the text. False: nobody took it.
bool send_text(const Text& host, int port, View text, std::stop_token stop);
