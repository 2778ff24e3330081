#pragma once
// What comes from outside becomes a GBK text here, and goes out again coded.
#include "toolkit/text.h"

// `charset`: a name, or the whole media type as the server sent it. Without one: UTF-8 when the bytes are
// that but for a few broken characters, else what the page itself declares, else GBK. Only what is broken
// becomes "?".
Text page_bytes_to_text(View body, View charset = {});
Text script_unescape(View text);          // an escaped script string: \", \/, \n, \uXXXX, %uXXXX, %XX
Text decode_numeric_entities(View text);  // &#20013; and &#x4E2D;
Text decode_entities(View text);          // these and the usual names, as &amp;
Text strip_html_to_text(View html);       // lines stay lines, but for the line breaks of Windows
Text url_encode(View text);               // all but letters, digits and "._-"
Text percent_encode(View text);           // every byte
Text url_decode(View text);
