#include "platform/memory.h"

#include <malloc.h>

void release_memory() {
  ::malloc_trim(0);
}
