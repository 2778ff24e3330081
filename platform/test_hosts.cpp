#include "platform/test_hosts.h"

#include <cstdlib>

std::optional<TestHosts> test_hosts() {
  const char* variable = std::getenv("KOLVANE_TEST_SHOP");
  const std::string text = variable ? variable : "";
  const auto first = text.find(':'), second = text.find(':', first + 1);
  if (first == std::string::npos || second == std::string::npos) return std::nullopt;
  return TestHosts{text.substr(0, first), text.substr(first + 1, second - first - 1),
                   text.substr(second + 1)};
}
