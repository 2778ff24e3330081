#pragma once
// For tests only: KOLVANE_TEST_SHOP=<http port>:<https port>:<CA file> sends every host, of the HTTP client
// and of the built-in browser, to a server on this machine. Addresses and certificate checks stay as they
// are.
#include <optional>

#include "platform/text_codec.h"

struct TestHosts {
  std::string http_port, https_port, ca_file;
};
std::optional<TestHosts> test_hosts();
