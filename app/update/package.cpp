/*
 * Checks a downloaded package and unpacks it. The two checks work on bytes alone, while unpack()
 * sends each zip entry through unpack_entry(), which finds its place, and write_entry(), which
 * copies it. A failure at one entry ends the walk, and unpack() then removes its unfinished
 * folder, so the final folder is replaced only after the last entry was written.
 */
#include "app/update/package.h"

#include <openssl/evp.h>
#include <unzip.h>

#include <algorithm>
#include <array>
#include <memory>

#include "platform/release.h"
#include "toolkit/digest.h"
#include "toolkit/text.h"

namespace {
using Digest = std::unique_ptr<EVP_MD_CTX, Release<EVP_MD_CTX_free>>;
using Key = std::unique_ptr<EVP_PKEY, Release<EVP_PKEY_free>>;
using Zip = std::unique_ptr<std::remove_pointer_t<unzFile>, Release<unzClose>>;

const unsigned char* octets(View bytes) {
  return reinterpret_cast<const unsigned char*>(bytes.data());
}

// Decodes exactly `size` bytes; "": the text has another length.
Bytes from_base64(View text, std::size_t size) {
  const auto end = text.find_last_not_of(" \r\n\t");
  text = text.substr(0, end == View::npos ? 0 : end + 1);
  Bytes bytes(text.size(), '\0');
  const int decoded = EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()), octets(text),
                                      static_cast<int>(text.size()));
  // EVP_DecodeBlock counts the padding as bytes: a key of 32 bytes has 44 characters and gives 33,
  // a signature of 64 has 88 and gives 66. So up to two more are accepted. A failure gives -1,
  // which is too small.
  if (decoded < static_cast<int>(size) || decoded > static_cast<int>(size) + 2) return {};
  return bytes.substr(0, size);  // The padding was decoded to zeros, which go.
}

// Where an entry of the package belongs. Its name may come from Windows, and may try to leave the folder.
std::optional<Path> place_of(Bytes name, const Path& folder) {
  // This has to come before the backslashes are replaced: in double-byte encodings such as GBK,
  // the byte of a backslash can be the second half of a character.
  if (!is_utf8(name)) name = text_from_file(name);
  std::replace(name.begin(), name.end(), '\\', '/');
  const Path entry(name);
  // One part ".." is enough to refuse a name, even if the path would end inside: "a\..\b" becomes
  // "a/../b" and is refused.
  const bool leaves = entry.is_absolute() || std::find(entry.begin(), entry.end(), "..") != entry.end();
  if (name.empty() || leaves) return std::nullopt;
  return folder / entry;
}

bool write_entry(unzFile zip, const Path& file) {
  if (unzOpenCurrentFile(zip) != UNZ_OK) return false;
  NewFile target(file);
  std::array<char, 1 << 16> buffer;
  int size = 0;
  // The loop ends with 0 only at the end of the entry. A read error leaves a negative size and a
  // failed write a positive one, so the return below can tell them apart.
  while ((size = unzReadCurrentFile(zip, buffer.data(), buffer.size())) > 0)
    if (!target.write({buffer.data(), static_cast<std::size_t>(size)})) break;
  const bool whole = unzCloseCurrentFile(zip) == UNZ_OK;  // This compares the checksum.
  return size == 0 && whole && target.finish();
}

bool unpack_entry(unzFile zip, const Path& folder) {
  unz_file_info64 info{};
  std::array<char, 4096> name{};
  // One byte less than the array is offered, so a zero still ends a name that fills it.
  if (unzGetCurrentFileInfo64(zip, &info, name.data(), name.size() - 1, nullptr, 0, nullptr, 0) != UNZ_OK)
    return false;
  const std::optional<Path> place = place_of(name.data(), folder);
  if (!place) return false;
  // A name that ends in a slash, such as "lib/", stands for a folder and has no content to write.
  if (!place->has_filename()) return make_folders(*place);
  if (!write_entry(zip, *place)) return false;
  constexpr unsigned runs = 0100;
  // The upper 16 bits hold the Unix mode. For 0755 the test gives 0100, so the owner may run the
  // file.
  if (info.external_fa >> 16 & runs)
    std::filesystem::permissions(*place, std::filesystem::perms::owner_exec,
                                 std::filesystem::perm_options::add);
  return true;
}

bool unpack_all(const Path& package, const Path& folder) {
  const Zip zip(unzOpen64(package.c_str()));
  int entry = zip ? unzGoToFirstFile(zip.get()) : UNZ_ERRNO;
  for (; entry == UNZ_OK; entry = unzGoToNextFile(zip.get()))
    if (!unpack_entry(zip.get(), folder)) return false;
  return entry == UNZ_END_OF_LIST_OF_FILE;
}
}  // namespace

bool has_sha256(const Path& file, View digits) {
  const std::optional<Bytes> bytes = read_file(file);
  // The length check makes begins_with() compare the whole text. Without it, a digest followed by
  // more characters would match too.
  return bytes && digits.size() == 64 && begins_with(digits, sha256(*bytes));
}

bool signature_holds(View bytes, View signature, View public_key) {
  constexpr std::size_t key_size = 32, signature_size = 64;
  const Bytes raw_key = from_base64(public_key, key_size), raw = from_base64(signature, signature_size);
  if (raw_key.empty() || raw.empty()) return false;
  const Key key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, octets(raw_key), raw_key.size()));
  const Digest digest(EVP_MD_CTX_new());
  // Ed25519 takes no separate digest, hence the null arguments. Only 1 means success: errors can
  // be negative, which would count as true.
  return key && digest && EVP_DigestVerifyInit(digest.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
         EVP_DigestVerify(digest.get(), octets(raw), raw.size(), octets(bytes), bytes.size()) == 1;
}

bool unpack(const Path& package, const Path& folder) {
  const Path unfinished = folder.string() + ".new";
  std::error_code failed;
  // Leftovers of an interrupted run would otherwise mix with the new files.
  std::filesystem::remove_all(unfinished, failed);
  if (!make_folders(unfinished) || !unpack_all(package, unfinished)) {
    std::filesystem::remove_all(unfinished, failed);
    return false;
  }
  std::filesystem::remove_all(folder, failed);
  // A folder can't be renamed onto one that still has files, so the old one goes first. This call
  // sets `failed` anew, so it alone decides the result.
  std::filesystem::rename(unfinished, folder, failed);
  return !failed;
}
