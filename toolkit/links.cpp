#include "toolkit/links.h"

Text http_form(View link) {
  return replace(link, "https://", "http://", Case::any);
}
