#pragma once
// A certificate authority of this process, and certificates for whatever host is asked for.
#include <openssl/ssl.h>

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "platform/release.h"
#include "tests/support/temporary_folder.h"

class TestCertificates {
 public:
  static TestCertificates& instance();
  std::string authority_file() const { return (folder_ / "test-ca.pem").string(); }
  void use(SSL*, const std::string& host);  // makes the certificate when it is the first time

 private:
  using Certificate = std::unique_ptr<X509, Release<X509_free>>;

  TestCertificates();
  Certificate make(const std::string& name, const char* extension, const std::string& value) const;

  TemporaryFolder folder_;
  std::unique_ptr<EVP_PKEY, Release<EVP_PKEY_free>> key_;
  Certificate authority_;
  std::mutex mutex_;
  std::map<std::string, Certificate> hosts_;
};
