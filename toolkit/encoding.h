#pragma once
// What comes from outside becomes a GBK text here, and goes out again coded.
#include "toolkit/text.h"

// A declared charset, else UTF-8 when the bytes are valid UTF-8, else GBK.
Text page_bytes_to_text(const Bytes& body, View charset = {});
Text script_unescape(View text);  // an escaped script string: \", \/, \n, \uXXXX, %uXXXX, %XX
Text json_string(View text);  // the value of a JSON string whose first byte is text[0], up to its end quote
Text decode_numeric_entities(View text);
Text strip_html_to_text(View html);
Text url_encode(View text);
Text percent_encode(View text);
Text url_decode(View text);
