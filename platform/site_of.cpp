#include "platform/site_of.h"

#include <libpsl.h>

Text site_of(View host) {
  if (host.starts_with('.')) host.remove_prefix(1);
  if (host.ends_with('.')) host.remove_suffix(1);
  const View last = host.substr(host.rfind('.') + 1);
  const bool is_number = last.find_first_of("0123456789") == 0 || last.find(':') != View::npos;
  const Text name(host);
  const char* site = is_number ? nullptr : psl_registrable_domain(psl_builtin(), name.c_str());
  return site ? site : name;
}
