#include "platform/own_network.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <memory>
#include <ranges>

#include "platform/release.h"

namespace {

struct Network {
  std::uint32_t address;
  int bits;
};
constexpr Network own_networks[] = {
    {0x00000000, 8},   // 0.0.0.0: this machine
    {0x0A000000, 8},   // 10.0.0.0
    {0x64400000, 10},  // 100.64.0.0: a provider's network, whose customers share an address
    {0x7F000000, 8},   // 127.0.0.0: this machine
    {0xA9FE0000, 16},  // 169.254.0.0: a network without a router
    {0xAC100000, 12},  // 172.16.0.0
    {0xC0A80000, 16},  // 192.168.0.0
};

bool is_own(std::uint32_t address) {
  return std::ranges::any_of(own_networks, [&](const Network& network) {
    return (address ^ network.address) >> (32 - network.bits) == 0;
  });
}

const std::uint8_t* bytes_of(const sockaddr* address) {
  return reinterpret_cast<const sockaddr_in6*>(address)->sin6_addr.s6_addr;
}

// Whether an IPv6 address begins as this machine's own: devices at home have addresses of the internet.
// Tunnels don't count, because they lead to proxies, which may hand out such addresses for hosts of the
// internet.
bool is_neighbour(const std::uint8_t* address) {
  ifaddrs* all = nullptr;
  if (::getifaddrs(&all) != 0) return false;
  const std::unique_ptr<ifaddrs, Release<::freeifaddrs>> owner(all);
  for (const ifaddrs* one = all; one; one = one->ifa_next) {
    const bool leads_away = one->ifa_flags & (IFF_LOOPBACK | IFF_POINTOPOINT);
    if (leads_away || !one->ifa_addr || !one->ifa_netmask || one->ifa_addr->sa_family != AF_INET6) continue;
    const std::uint8_t *own = bytes_of(one->ifa_addr), *mask = bytes_of(one->ifa_netmask);
    // In bytes: no network is smaller, even where a machine is told its own address alone.
    constexpr int largest_mask = 8;
    const auto differs = [&](int i) { return ((own[i] ^ address[i]) & mask[i]) != 0; };
    if (std::ranges::none_of(std::views::iota(0, largest_mask), differs)) return true;
  }
  return false;
}

// The range fc00::/8 isn't counted. It belongs to nobody, and some proxies hand it out for hosts of the
// internet.
bool is_own(const in6_addr& address) {
  const std::uint8_t* bytes = address.s6_addr;
  const bool holds_ipv4 = std::all_of(bytes, bytes + 10, [](int byte) { return byte == 0; }) &&
                          bytes[10] == bytes[11] && (bytes[10] == 0 || bytes[10] == 0xFF);
  if (!holds_ipv4)
    return bytes[0] == 0xFD || (bytes[0] == 0xFE && bytes[1] >> 6 == 2) ||
           (bytes[0] != 0xFC && is_neighbour(bytes));
  std::uint32_t four = 0;
  std::memcpy(&four, bytes + 12, sizeof four);
  return is_own(ntohl(four));
}

}  // namespace

bool in_own_network(View host) {
  if (host.ends_with('.')) host.remove_suffix(1);  // a dot at the end changes nothing
  if (host.starts_with('[')) host = host.substr(1, host.find_first_of("]%") - 1);
  const Text address(host);
  in_addr four{};
  in6_addr six{};
  if (::inet_pton(AF_INET, address.c_str(), &four) == 1) return is_own(ntohl(four.s_addr));
  if (::inet_pton(AF_INET6, address.c_str(), &six) == 1) return is_own(six);
  return address == "localhost" || address.ends_with(".localhost");
}
