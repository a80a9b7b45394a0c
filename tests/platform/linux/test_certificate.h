/*
 * Owns a key and its certificate and lends out both, so the pointers last only as long as the
 * object. Save writes the certificate without the key.
 */
#pragma once

#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <memory>
#include <string>

namespace quorli {

// A certificate for 127.0.0.1 that signed itself.
class TestCertificate {
 public:
  TestCertificate();

  X509* certificate() const { return certificate_.get(); }
  EVP_PKEY* key() const { return key_.get(); }
  void Save(const std::string& path) const;

 private:
  std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key_;
  std::unique_ptr<X509, decltype(&X509_free)> certificate_;
};

}  // namespace quorli
