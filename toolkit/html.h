#pragma once
#include "toolkit/text.h"

Text remove_description_links(View html);
Text rework_description_maps(View html);
Text remove_scripts(View html);
Text remove_attribute(View html, View name);
Text remove_parts(View html, View begin, View end);  // marks included, letters in any case
