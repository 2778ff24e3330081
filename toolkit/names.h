#pragma once
// Names of files and folders. safe_name is the last guard before a path is built.
#include "toolkit/text.h"

Text title_to_file_name(View title);
Text strip_file_name_characters(View text);
// Without what Windows forbids, control characters, outer dots and blanks; nothing, "." or ".." → fallback.
Text safe_name(View name, View fallback);
Text picture_extension_from_url(View url);  // picture and video kinds only, else ".jpg"
Text video_extension_from_url(View url);    // of a video, else ".mp4"
