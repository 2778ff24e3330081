#pragma once
// Files and folders. Local paths are always std::filesystem::path, never Text: a home folder may hold
// letters that GBK lacks.
#include <filesystem>
#include <optional>

#include "platform/text_codec.h"

using Path = std::filesystem::path;

Path to_path(View text);  // a name or relative path of the program's own texts
Text to_text(const Path&);

bool make_folders(const Path&);               // with parents; true when it is there afterwards
std::optional<Bytes> read_file(const Path&);  // nullopt: missing or unreadable
bool write_file(const Path&, View bytes);     // whole or not at all: temporary name, flush, rename
bool append_file(const Path&, View bytes);
bool remove_file(const Path&);
// What a crash left behind: files with the ending of temporary names.
void remove_temporary_files(const Path& folder);

Path config_folder();  // $XDG_CONFIG_HOME/kolvane
Path data_folder();    // $XDG_DATA_HOME/kolvane
