/*
 * Asks whether an IPv6 address lies in a network of this machine, with the machine's interfaces
 * made up by the test. The program's call of getifaddrs ends in the function below, which builds
 * its list from a global that each case fills first.
 */
#include "platform/own_network.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <ifaddrs.h>
#include <net/if.h>

#include <list>
#include <utility>
#include <vector>

namespace {

struct Interface {
  const char *address, *mask;
  unsigned flags = 0;
};
std::vector<Interface> interfaces;  // of this machine, as the program sees them

sockaddr_in6 socket_address(const char* text) {
  sockaddr_in6 address{};
  address.sin6_family = AF_INET6;
  ::inet_pton(AF_INET6, text, &address.sin6_addr);
  return address;
}

// Owns what the listed ifaddrs points to, so its pointers are set when the entry has its final
// place in the list.
struct Entry {
  explicit Entry(const Interface& one)
      : address(socket_address(one.address)), mask(socket_address(one.mask)), flags(one.flags) {}
  sockaddr_in6 address, mask;
  unsigned flags;
  ifaddrs listed{};
};
std::list<Entry> entries;

}  // namespace

// In place of the C library's.
extern "C" int getifaddrs(ifaddrs** list) noexcept {
  *list = nullptr;
  // Replaces the entries of the last call, whose pointers end here.
  for (Entry& entry : entries = {interfaces.begin(), interfaces.end()}) {
    // Puts each entry in front of the earlier ones; the first keeps the null that ends the list.
    entry.listed.ifa_next = std::exchange(*list, &entry.listed);
    entry.listed.ifa_flags = entry.flags;
    entry.listed.ifa_addr = reinterpret_cast<sockaddr*>(&entry.address);
    entry.listed.ifa_netmask = reinterpret_cast<sockaddr*>(&entry.mask);
  }
  return 0;
}
// Nothing to free: the entries belong to the list above, not to the C library's heap.
extern "C" void freeifaddrs(ifaddrs*) noexcept {}

// What begins as the address of one of its interfaces, and these come and go.
TEST(OwnNetwork, HasAddressesOfTheInternet) {
  constexpr const char* network = "ffff:ffff:ffff:ffff::";
  constexpr const char* alone = "ffff:ffff:ffff:ffff:ffff:ffff:ffff:ffff";
  // With a mask of 64 bits 2001:db8:5:1::99 covers the router alone, with 48 bits the neighbour
  // too.
  const struct {
    std::vector<Interface> interfaces;
    bool router, neighbour;  // 2001:db8:5:1::1, 2001:db8:5:2::1
  } cases[] = {
      {{}, false, false},
      {{{"fe80::1", network}, {"2001:db8:5:1::99", network}}, true, false},
      {{{"2001:db8:5:1::99", alone}}, true, false},
      {{{"2001:db8:5::99", "ffff:ffff:ffff::"}}, true, true},
      {{{"2001:db8:5:1::99", network, IFF_POINTOPOINT}}, false, false},
      {{{"2001:db8:5:1::99", network, IFF_LOOPBACK}}, false, false},
      {{{"fc00::99", network}}, false, false},
  };
  for (const auto& [now, router, neighbour] : cases) {
    // Changes between questions, so an answer kept from an earlier case would show.
    interfaces = now;
    EXPECT_EQ(in_own_network("[2001:db8:5:1::1]"), router);
    EXPECT_EQ(in_own_network("[2001:db8:5:2::1]"), neighbour);
    EXPECT_FALSE(in_own_network("[fc00::1]"));
  }
}
