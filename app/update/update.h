#pragma once
// Newer versions of the program. Their source is a folder on a server, set by the user: version.txt,
// changes.txt, kolvane.zip and kolvane.zip.sig.
#include "app/update/large_file.h"

struct UpdateSource {
  Text address{}, public_key{};
  bool is_set() const { return !address.empty() && !public_key.empty(); }
};

bool is_newer(View version, View than);  // part by part, as numbers: 2.10 is newer than 2.2
Text newest_version(Http&, const UpdateSource&, std::stop_token);  // "": it can't be told.
Text change_log(Http&, const UpdateSource&, std::stop_token);

// Where the program of a version lies once it was fetched.
Path program_of(View version, const Path& data_folder);
// Fetches and unpacks a version. Returns true when its signature holds and its program is there.
bool fetch_version(Http&, const UpdateSource&, View version, const Path& data_folder,
                   const std::function<void(int percent)>& progress, std::stop_token);
