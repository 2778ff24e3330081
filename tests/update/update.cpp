#include "app/update/update.h"

#include <gtest/gtest.h>
#include <openssl/evp.h>
#include <zip.h>

#include <algorithm>
#include <cctype>

#include "app/update/package.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_shop.h"

namespace {
constexpr std::size_t piece = 1'048'576;

Bytes zip_with(const std::vector<Text>& names, const Path& file) {
  const zipFile zip = zipOpen64(file.c_str(), APPEND_STATUS_CREATE);
  for (const Text& name : names) {
    zipOpenNewFileInZip(zip, name.c_str(), nullptr, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED, 6);
    zipWriteInFileInZip(zip, "new", 3);
    zipCloseFileInZip(zip);
  }
  zipClose(zip, nullptr);
  return read_file(file).value_or(Bytes{});
}

Text base64(const unsigned char* bytes, std::size_t size) {
  Text text(4 * ((size + 2) / 3) + 1, '\0');
  text.resize(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), bytes, static_cast<int>(size)));
  return text;
}

class Signer {
 public:
  Text public_key() const {
    unsigned char key[32];
    std::size_t size = sizeof key;
    EVP_PKEY_get_raw_public_key(key_.get(), key, &size);
    return base64(key, size);
  }
  Text sign(const Bytes& bytes) const {
    const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    unsigned char signature[64];
    std::size_t size = sizeof signature;
    EVP_DigestSignInit(digest.get(), nullptr, nullptr, nullptr, key_.get());
    EVP_DigestSign(digest.get(), signature, &size, reinterpret_cast<const unsigned char*>(bytes.data()),
                   bytes.size());
    return base64(signature, size);
  }

 private:
  std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)> key_{EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"),
                                                      EVP_PKEY_free};
};

TEST(Package, ChecksumsMayBeWrittenInAnyCase) {
  const TemporaryFolder folder;
  write_file(folder / "a", "abc");
  const Text small = "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad";
  Text large = small;
  std::ranges::transform(large, large.begin(), [](unsigned char c) { return std::toupper(c); });
  EXPECT_TRUE(has_sha256(folder / "a", small) && has_sha256(folder / "a", large));
  for (const View other : {View(small).substr(1), View()}) EXPECT_FALSE(has_sha256(folder / "a", other));
  EXPECT_FALSE(has_sha256(folder / "missing", small));
}

TEST(LargeFile, ComesInPartsOrInOnePiece) {
  const struct {
    std::size_t size;
    bool parts;
    int requests;
  } cases[] = {{piece, true, 1}, {piece + 1, true, 2}, {7 * piece + 5, true, 8}, {2 * piece, false, 1}};
  for (const auto& [size, parts, requests] : cases) {
    TestShop shop("example");
    const auto http = make_http();
    const TemporaryFolder folder;
    Bytes body(size, '\0');
    for (std::size_t i = 0; i < size; ++i) body[i] = static_cast<char>(i * 7 + i / piece);
    shop.answer("files.example.com/setup.exe",
                {.body = body, .type = "application/x-program", .parts = parts});
    int last = 0;
    const auto progress = [&](int percent) { last = percent; };
    EXPECT_TRUE(multi_connection_download(*http, "https://files.example.com/setup.exe", folder / "a.exe",
                                          progress, {}));
    EXPECT_TRUE(read_file(folder / "a.exe") == body) << size;
    EXPECT_EQ(shop.requests_for("files.example.com/setup.exe"), requests);
    EXPECT_EQ(last, parts ? 100 : 0);
  }
}

TEST(LargeFile, IsNotThereWhenAPartFails) {
  TestShop shop("example");
  const auto http = make_http();
  const TemporaryFolder folder;
  shop.answer("files.example.com/setup.exe", {.body = Bytes(3 * piece, 'x'), .type = "x/y", .parts = true});
  for (int i = 0; i < 4; ++i) shop.once("files.example.com/setup.exe", {.status = 503});
  EXPECT_FALSE(multi_connection_download(*http, "http://files.example.com/setup.exe", folder / "a.exe",
                                         [](int) {}, {}));
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

TEST(Package, NothingLeavesItsFolder) {
  const struct {
    Text name;
    bool taken;
  } cases[] = {{"a/b.txt", true},    {"a..b/c.txt", true},    {"../b.txt", false},
               {"a/../../b", false}, {"a\\..\\..\\b", false}, {"/tmp/kolvane-slip", false}};
  for (const auto& [name, taken] : cases) {
    const TemporaryFolder folder;
    zip_with({"first.txt", name}, folder / "a.zip");
    EXPECT_EQ(unpack(folder / "a.zip", folder / "updates/new"), taken) << name;
    EXPECT_EQ(read_file(folder / "updates/new/first.txt").has_value(), taken) << name;
    EXPECT_FALSE(std::filesystem::exists(folder / "updates/b") || std::filesystem::exists(folder / "b.txt"));
  }
}

TEST(Version, IsComparedByNumbers) {
  EXPECT_TRUE(is_newer("9.0.2.10", "9.0.2.2"));
  EXPECT_TRUE(is_newer("9.1", "9.0.2.2"));
  EXPECT_FALSE(is_newer("9.0.2.2", "9.0.2.2"));
  EXPECT_FALSE(is_newer("8.9.9.9", "9.0"));
}

TEST(Version, IsTakenOnlyWhenItsMakerSignedIt) {
  const Text program = "Kolvanev9.1正式版";
  const Signer maker, stranger;
  const struct {
    const char* what;
    Text version, name;
    const Signer& signer;
    bool taken;
  } cases[] = {{"genuine", "9.1", program, maker, true},
               {"signed by somebody else", "9.1", program, stranger, false},
               {"an old package that is called new", "9.2", program, maker, false}};
  for (const auto& [what, version, name, signer, taken] : cases) {
    TestShop shop("example");
    const auto http = make_http();
    const TemporaryFolder folder;
    const Bytes package = zip_with({name, "readme.txt"}, folder / "made.zip");
    shop.answer("example.com/kolvane/version.txt", {.body = version + "\r\n"});
    shop.answer("example.com/kolvane/kolvane.zip",
                {.body = package, .type = "application/zip", .parts = true});
    shop.answer("example.com/kolvane/kolvane.zip.sig", {.body = signer.sign(package)});
    const UpdateSource source{"https://example.com/kolvane", maker.public_key()};

    const Text newest = newest_version(*http, source, {});
    EXPECT_EQ(newest, version);
    EXPECT_EQ(fetch_version(*http, source, newest, folder.path(), [](int) {}, {}), taken) << what;
    EXPECT_EQ(read_file(program_of(newest, folder.path())).has_value(), taken) << what;
  }
}
}  // namespace
