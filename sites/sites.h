#pragma once
// Every shop that is built. The dispatch table in routes.cpp says which links it takes.
#include "sites/common/site.h"
