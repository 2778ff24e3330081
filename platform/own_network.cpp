#include "platform/own_network.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace {

struct Network {
  std::uint32_t address;
  int bits;
};
constexpr Network own_networks[] = {
    {0x00000000, 8},   // 0.0.0.0: this machine
    {0x0A000000, 8},   // 10.0.0.0
    {0x64400000, 10},  // 100.64.0.0: of a provider whose customers share an address
    {0x7F000000, 8},   // 127.0.0.0: this machine
    {0xA9FE0000, 16},  // 169.254.0.0: without a router
    {0xAC100000, 12},  // 172.16.0.0
    {0xC0A80000, 16},  // 192.168.0.0
};

bool is_own(std::uint32_t address) {
  return std::ranges::any_of(own_networks, [&](const Network& network) {
    return (address ^ network.address) >> (32 - network.bits) == 0;
  });
}

// fc00::/8 is nobody's: some proxies hand it out for hosts of the internet.
bool is_own(const in6_addr& address) {
  const std::uint8_t* bytes = address.s6_addr;
  const bool holds_ipv4 = std::all_of(bytes, bytes + 10, [](int byte) { return byte == 0; }) &&
                          bytes[10] == bytes[11] && (bytes[10] == 0 || bytes[10] == 0xFF);
  if (!holds_ipv4) return bytes[0] == 0xFD || (bytes[0] == 0xFE && bytes[1] >> 6 == 2);
  std::uint32_t four = 0;
  std::memcpy(&four, bytes + 12, sizeof four);
  return is_own(ntohl(four));
}

}  // namespace

bool in_own_network(View host) {
  if (host.ends_with('.')) host.remove_suffix(1);  // the same host
  if (host.starts_with('[')) host = host.substr(1, host.find_first_of("]%") - 1);
  const Text address(host);
  in_addr four{};
  in6_addr six{};
  if (::inet_pton(AF_INET, address.c_str(), &four) == 1) return is_own(ntohl(four.s_addr));
  if (::inet_pton(AF_INET6, address.c_str(), &six) == 1) return is_own(six);
  return address == "localhost" || address.ends_with(".localhost");
}
