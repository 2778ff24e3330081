#pragma once
#include "tests/support/test_shop.h"

// One for the whole program: the browser learns only once where the hosts are.
TestShop& shop();
