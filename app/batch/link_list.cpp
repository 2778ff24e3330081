#include "app/batch/link_list.h"
