/*
 * Makes one authority when first asked, writes it to a file for clients to read, then signs a
 * certificate for each new host and keeps it. One key serves the authority and all hosts, so make
 * can sign with it in both cases.
 */
#include "tests/support/test_certificates.h"

#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <cctype>
#include <cstdio>
#include <random>

TestCertificates& TestCertificates::instance() {
  static TestCertificates certificates;
  return certificates;
}

TestCertificates::TestCertificates() : key_(EVP_EC_gen("P-256")) {
  authority_ = make("Kolvane test authority", "basicConstraints", "critical,CA:TRUE");
  const std::unique_ptr<FILE, Release<std::fclose>> file(std::fopen(authority_file().c_str(), "w"));
  PEM_write_X509(file.get(), authority_.get());
}

TestCertificates::Certificate TestCertificates::make(const std::string& name, const char* extension,
                                                     const std::string& value) const {
  Certificate certificate(X509_new());
  X509* x = certificate.get();
  X509_set_version(x, X509_VERSION_3);
  ASN1_INTEGER_set_uint64(X509_get_serialNumber(x), std::random_device()());
  // Valid from an hour ago, so a clock slightly behind still accepts it.
  X509_gmtime_adj(X509_getm_notBefore(x), -3600);
  X509_gmtime_adj(X509_getm_notAfter(x), 30 * 24 * 3600);
  // A common name may have at most 64 characters. The extension holds the host in full.
  X509_NAME_add_entry_by_txt(X509_get_subject_name(x), "CN", MBSTRING_UTF8,
                             reinterpret_cast<const unsigned char*>(name.substr(0, 64).c_str()), -1, -1, 0);
  // The first call comes before authority_ is set, so that certificate names itself as issuer.
  X509_set_issuer_name(x, X509_get_subject_name(authority_ ? authority_.get() : x));
  X509_set_pubkey(x, key_.get());
  const std::unique_ptr<X509_EXTENSION, Release<X509_EXTENSION_free>> more(
      X509V3_EXT_conf(nullptr, nullptr, extension, value.c_str()));
  X509_add_ext(x, more.get(), -1);
  X509_sign(x, key_.get(), EVP_sha256());
  return certificate;
}

// Connections call this from their own threads, and the lock guards the map.
void TestCertificates::use(SSL* tls, const std::string& host) {
  const std::lock_guard lock(mutex_);
  Certificate& certificate = hosts_[host];
  const bool number = !host.empty() && std::isdigit(static_cast<unsigned char>(host.back()));
  if (!certificate) certificate = make(host, "subjectAltName", (number ? "IP:" : "DNS:") + host);
  SSL_use_certificate(tls, certificate.get());
  SSL_use_PrivateKey(tls, key_.get());
  SSL_add1_chain_cert(tls, authority_.get());
}
