#include "toolkit/digest.h"

#include <openssl/evp.h>

#include <array>

Text md5_hex(View bytes) {
  std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
  unsigned size = 0;
  EVP_Digest(bytes.data(), bytes.size(), digest.data(), &size, EVP_md5(), nullptr);
  Text text;
  for (unsigned i = 0; i < size; ++i) {
    text += "0123456789ABCDEF"[digest[i] >> 4];
    text += "0123456789ABCDEF"[digest[i] & 0xF];
  }
  return text;
}
