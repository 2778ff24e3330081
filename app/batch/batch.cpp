#include "app/batch/batch.h"
