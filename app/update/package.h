#pragma once
// The checks that make a downloaded file safe to use.
#include "platform/files.h"

// `digits` are hexadecimal, in any letter case. Returns false when the file can't be read.
bool has_sha256(const Path&, View digits);
// Checks an Ed25519 signature. Signature and key are written in base64.
bool signature_holds(View bytes, View signature, View public_key);
// Unpacks the package into a new folder: all of it, or nothing, as when an entry would lie outside.
bool unpack(const Path& package, const Path& folder);
