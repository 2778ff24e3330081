#pragma once
// What makes a downloaded file safe to use.
#include "platform/files.h"

bool has_sha256(const Path&, View digits);  // hexadecimal, in any letter case; false when it can't be read
// Ed25519. Signature and key are written in base64.
bool signature_holds(View bytes, View signature, View public_key);
// Into a new folder: all of it, or nothing, as when an entry would lie outside.
bool unpack(const Path& package, const Path& folder);
