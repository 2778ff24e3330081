#pragma once
// For tests only. KOLVANE_TEST_SHOP=<http port>:<https port>:<CA file> makes the HTTP client and the built-in
// browser ask a server on this machine in place of every host. Addresses and checks of certificates stay as
// they are.
#include <optional>

#include "platform/text_codec.h"

struct TestHosts {
  std::string http_port, https_port, ca_file;
};
std::optional<TestHosts> test_hosts();
