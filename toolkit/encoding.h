#pragma once
// Turns what servers and pages send into texts, and codes texts for addresses.
#include "toolkit/text.h"

// `charset` is a name, or the whole media type as the server sent it. Without one the bytes are read as
// UTF-8, unless many characters would be broken, else in the charset that the page itself names, else as GBK.
// Each broken character becomes "?".
Text page_bytes_to_text(View body, View charset = {});
Text script_unescape(View text);          // reads the escapes of scripts: \", \/, \n, \uXXXX, %uXXXX, %XX
Text numeric_entity(View character);      // "&#20013;" for "中"
Text decode_numeric_entities(View text);  // reads &#20013; and &#x4E2D;
Text decode_entities(View text);          // reads numeric entities and names like &eacute;
Text strip_html_to_text(View html);       // drops tags and Windows' line breaks, keeps other ones
Text url_encode(View text);               // codes all but letters, digits and "._-"
Text percent_encode(View text);           // codes every byte
Bytes percent_decode(View text);
Text url_decode(View text);  // whatever charset was coded
