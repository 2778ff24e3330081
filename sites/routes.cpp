#include "sites/routes.h"
