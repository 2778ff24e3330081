#pragma once
// Names of files and folders. safe_name is the last guard before a path is built.
#include "toolkit/text.h"

Text title_to_file_name(View title);
Text strip_file_name_characters(View text);  // drops what Windows forbids, and what nobody sees
// The name without control characters, characters that Windows forbids, and dots and blanks at its ends. When
// nothing is left of it, the fallback is taken.
Text safe_name(View name, View fallback);
Text picture_extension_from_url(View url);  // that of a picture or video, else ".jpg"
Text video_extension_from_url(View url);    // that of a video, else ".mp4"
