#pragma once
#include <functional>

#include "platform/files.h"
#include "platform/http.h"

// Fetches a large file in parts over several connections, or in one piece from a server that knows no parts.
// `progress` gets the percentage, on the caller's thread. The file appears only when it is whole.
bool multi_connection_download(Http&, const Text& url, const Path& file,
                               const std::function<void(int percent)>& progress, std::stop_token);
