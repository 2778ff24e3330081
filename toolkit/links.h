#pragma once
#include "toolkit/text.h"

// The same address with http and with https is one: this form is compared, recorded and put into shortcuts.
Text http_form(View link);
