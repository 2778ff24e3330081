#include "platform/cookies.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace {

constexpr View http_only_mark = "#HttpOnly_";

}  // namespace

Bytes cookie_line(const Cookie& cookie) {
  const auto truth = [](bool value) { return value ? "\tTRUE\t" : "\tFALSE\t"; };
  return Text(cookie.http_only ? http_only_mark : "") + cookie.domain +
         truth(cookie.domain.starts_with('.')) + cookie.path + truth(cookie.secure) +
         std::to_string(cookie.expires) + "\t" + cookie.name + "\t" + cookie.value;
}

Cookie read_cookie_line(View line) {
  std::array<View, 7> fields;
  for (View& field : fields) {
    field = line.substr(0, line.find('\t'));
    line.remove_prefix(std::min(field.size() + 1, line.size()));
  }
  const bool http_only = fields[0].starts_with(http_only_mark);
  if (http_only) fields[0].remove_prefix(http_only_mark.size());
  Cookie cookie{.domain = Text(fields[0]),
                .path = Text(fields[2]),
                .name = Text(fields[5]),
                .value = Bytes(fields[6]),
                .secure = fields[3] == "TRUE",
                .http_only = http_only};
  std::from_chars(fields[4].data(), fields[4].data() + fields[4].size(), cookie.expires);
  return cookie;
}
