#include "platform/site_of.h"

#include <curl/curl.h>
#include <libpsl.h>

#include <algorithm>
#include <memory>

#include "platform/release.h"

namespace {

Text part_of(View address, CURLUPart part) {
  if (address.starts_with("//")) address.remove_prefix(2);
  const std::size_t slashes = address.find("//"), first = address.find_first_of("/?#");
  const std::size_t host = slashes == first && first != View::npos ? slashes + 2 : 0;
  const Text place(address.substr(0, address.find_first_of("/?#", host)));
  const std::unique_ptr<CURLU, Release<curl_url_cleanup>> url(curl_url());
  constexpr unsigned any_scheme = CURLU_DEFAULT_SCHEME | CURLU_NON_SUPPORT_SCHEME;
  char* text = nullptr;
  if (curl_url_set(url.get(), CURLUPART_URL, place.c_str(), any_scheme) != CURLUE_OK ||
      curl_url_get(url.get(), part, &text, CURLU_DEFAULT_PORT) != CURLUE_OK) {
    return {};
  }
  const std::unique_ptr<char, Release<curl_free>> owner(text);
  return text;
}

}  // namespace

Text host_of(View address) {
  Text host = part_of(address, CURLUPART_HOST);
  std::ranges::transform(host, host.begin(), small_letter);
  return host;
}

Text port_of(View address) {
  return part_of(address, CURLUPART_PORT);
}

Text site_of(View host) {
  if (host.starts_with('.')) host.remove_prefix(1);
  if (host.ends_with('.')) host.remove_suffix(1);
  const View last = host.substr(host.rfind('.') + 1);
  const bool is_number = last.find_first_of("0123456789") == 0 || last.find(':') != View::npos;
  const Text name(host);
  const char* site = is_number ? nullptr : psl_registrable_domain(psl_builtin(), name.c_str());
  return site ? site : name;
}
