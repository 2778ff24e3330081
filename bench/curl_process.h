/*
 * Writes a config file with one url and one numbered output per address, and runs curl on it once.
 */
#pragma once
// The yardstick: one curl process that fetches addresses in turn, with kept connections.
#include <cstdlib>
#include <vector>

#include "platform/files.h"
#include "platform/test_hosts.h"

inline bool fetch_with_curl(const std::vector<Text>& addresses, const Path& folder) {
  const TestHosts hosts = *test_hosts();
  // The empty host and port in connect-to match every address, so all requests reach the local
  // test server.
  Text lines = "silent\ncreate-dirs\nconnect-to = \"::127.0.0.1:" + hosts.http_port + "\"\ncacert = \"" +
               hosts.ca_file + "\"\n";
  for (std::size_t i = 0; i < addresses.size(); ++i)
    lines += "url = \"" + addresses[i] + "\"\noutput = " + std::to_string(i) + "\n";
  const Text list = folder.string() + ".list";
  const Text command = "curl --config " + list + " --output-dir " + folder.string();
  return write_file(list, lines) && std::system(command.c_str()) == 0;
}
